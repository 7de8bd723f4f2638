// Threads for work that may wait: commands, answers of agents, the ends of exports. Loops over data have
// their own pool (base/parallel.h).
#pragma once

#include <functional>

namespace app {

// Runs `work` soon on a thread of its own. The pool grows while all its threads wait, up to `max_workers`;
// what comes then stands in line.
void run_on_worker(std::function<void()> work);

inline constexpr size_t max_workers = 256;  // each page may have a few dozen calls waiting

}  // namespace app
