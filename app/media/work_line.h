// Queues work so that it never takes more than a given number of the program's workers.
#pragma once

#include <deque>
#include <functional>
#include <mutex>

#include "system/workers.h"

namespace app {

// Must exist as long as the program runs.
class WorkLine {
  public:
    explicit WorkLine(size_t workers) : free_(workers) {}
    void add(std::function<void()> work) {
        std::lock_guard guard(lock_);
        waiting_.push_back(std::move(work));
        if (free_ == 0) return;
        --free_;
        run_on_worker([this] { work_off(); });
    }

  private:
    void work_off() {
        std::unique_lock guard(lock_);
        while (!waiting_.empty()) {
            const std::function<void()> work = std::move(waiting_.front());
            waiting_.pop_front();
            guard.unlock();
            work();
            guard.lock();
        }
        ++free_;
    }

    std::mutex lock_;
    std::deque<std::function<void()>> waiting_;
    size_t free_;
};

}  // namespace app
