// Limits how many threads a loop uses.
#pragma once

#include <cstddef>

namespace stage {

// During its lifetime, loops in this thread use at most `threads` threads. Small loops use only this one,
// since waking others costs as much as the loop itself. Meant for threads that work side by side.
class LoopShare {
  public:
    explicit LoopShare(size_t threads);
    ~LoopShare();
    LoopShare(const LoopShare&) = delete;

  private:
    size_t before_;
};

}  // namespace stage
