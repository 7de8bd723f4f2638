// For threads that work side by side with others of their kind.
#pragma once

#include <cstddef>

namespace stage {

// While it lives, loops of this thread take at most so many threads, and only large ones take more than this
// one: waking others costs as much as a small loop.
class LoopShare {
  public:
    explicit LoopShare(size_t threads);
    ~LoopShare();
    LoopShare(const LoopShare&) = delete;

  private:
    size_t before_;
};

}  // namespace stage
