// Threads for work that may have to wait: commands, agents' answers, finishing exports. Loops over data have
// their own pool (base/parallel.h).
#pragma once

#include <functional>

namespace app {

// Runs `work` soon on one of the pool's threads. The pool grows up to `max_workers` while all of them are
// busy; further work waits in a queue.
void run_on_worker(std::function<void()> work);

inline constexpr size_t max_workers = 256;  // each page may have a few dozen waiting calls

}  // namespace app
