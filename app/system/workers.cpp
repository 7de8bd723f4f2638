#include "system/workers.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

namespace app {
namespace {

using namespace std::chrono_literals;

struct Pool {
    std::mutex lock;
    std::condition_variable wake;
    std::deque<std::function<void()>> waiting;
    size_t threads = 0, idle = 0;
};
// Never destroyed, since threads may outlive main.
Pool& pool = *new Pool;

void work_until_idle() {
    std::unique_lock guard(pool.lock);
    for (;;) {
        ++pool.idle;
        const bool woken = pool.wake.wait_for(guard, 30s, [] { return !pool.waiting.empty(); });
        --pool.idle;
        if (!woken) break;
        std::function<void()> work = std::move(pool.waiting.front());
        pool.waiting.pop_front();
        guard.unlock();
        work();
        work = nullptr;  // destroying it may take time or even need a worker
        guard.lock();
    }
    --pool.threads;
}

}  // namespace

void run_on_worker(std::function<void()> work) {
    std::lock_guard guard(pool.lock);
    pool.waiting.push_back(std::move(work));
    if (pool.waiting.size() <= pool.idle || pool.threads == max_workers) return pool.wake.notify_one();
    try {
        std::thread(work_until_idle).detach();
        ++pool.threads;
    } catch (const std::system_error&) {  // no more threads; a running one will take the work later
    }
}

}  // namespace app
