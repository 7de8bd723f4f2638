#include "base/parallel.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <exception>
#include <mutex>
#include <system_error>
#include <thread>
#include <utility>

#include "base/loop_share.h"

namespace stage {
namespace {

using Body = std::function<void(size_t, size_t)>;

// A loop lives on its caller's stack; the caller returns only when no helper is working on it any more.
struct Loop {
    const Body& body;
    const size_t count, pieces;
    std::atomic<size_t> next_piece = 0;
    // Guarded by the pool.
    size_t wanted = 0;  // helpers that may still join
    size_t active = 0;  // helpers at work
    std::atomic_flag failed = {};
    std::exception_ptr failure = {};  // the first one

    void work() {
        const size_t size = count / pieces, larger = count % pieces;
        try {
            for (size_t i; (i = next_piece.fetch_add(1, std::memory_order_relaxed)) < pieces;) {
                size_t begin = i * size + std::min(i, larger);
                body(begin, begin + size + (i < larger));
            }
        } catch (...) {
            next_piece = pieces;
            if (!failed.test_and_set()) failure = std::current_exception();
        }
    }
};

// Each caller works on its own loop and waits only for helpers that are inside it. Helpers never wait for
// loops that they didn't start themselves, so nested loops can't block each other.
class Pool {
  public:
    void run(Loop& loop, size_t helpers) {
        {
            std::lock_guard lock(mutex_);
            while (threads_ < helpers && start_thread()) ++threads_;
            loop.wanted = helpers;
            open_.push_back(&loop);
        }
        // Waking is slow: the caller wakes one helper, and each helper two more.
        arrived_.notify_one();
        loop.work();

        std::unique_lock lock(mutex_);
        std::erase(open_, &loop);
        left_.wait(lock, [&] { return loop.active == 0; });
        if (loop.failure) std::rethrow_exception(loop.failure);
    }

  private:
    // The system may refuse more threads; the caller can do all the work alone.
    bool start_thread() {
        try {
            std::thread([this] { serve(); }).detach();
            return true;
        } catch (const std::system_error&) {
            return false;
        }
    }

    void serve() {
        std::unique_lock lock(mutex_);
        for (;;) {
            arrived_.wait(lock, [&] { return !open_.empty(); });
            Loop& loop = *open_.back();  // the newest is the innermost: others wait for it
            ++loop.active;
            if (--loop.wanted == 0) open_.pop_back();
            bool more = !open_.empty();
            lock.unlock();
            for (int i = 0; more && i < 2; ++i) arrived_.notify_one();
            loop.work();
            lock.lock();
            if (--loop.active == 0) left_.notify_all();
        }
    }

    std::mutex mutex_;
    std::condition_variable arrived_, left_;
    std::vector<Loop*> open_;  // loops that could use more helpers
    size_t threads_ = 0;
};

Pool& pool() {
    static Pool& pool = *new Pool;  // never destroyed: its threads live as long as the process
    return pool;
}

std::atomic<size_t> thread_limit = 0;
thread_local size_t loop_share = 0;  // see LoopShare; 0 if none is set
// With a share set, a loop must be this many times larger before it takes a second thread.
constexpr size_t share_grain = 8;

void run(size_t count, size_t pieces, size_t threads, const Body& body) {
    Loop loop{body, count, pieces};
    pool().run(loop, std::min(threads, pieces) - 1);
}

}  // namespace

size_t parallel_threads() {
    static const size_t cores = std::max(1u, std::thread::hardware_concurrency());
    size_t limit = thread_limit;
    size_t threads = limit ? limit : cores;
    return loop_share ? std::min(loop_share, threads) : threads;
}

LoopShare::LoopShare(size_t threads) : before_(std::exchange(loop_share, threads)) {}
LoopShare::~LoopShare() {
    loop_share = before_;
}

void set_parallel_threads(size_t threads) {
    thread_limit = threads;
}

void parallel_for(size_t count, const std::function<void(size_t)>& body) {
    size_t threads = parallel_threads();
    auto range = [&body](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) body(i);
    };
    if (count < 2 || threads == 1) return range(0, count);
    // Many small pieces, so that nobody waits long for a slow one at the end.
    run(count, std::min(count, threads * 16), threads, range);
}

void parallel_ranges(size_t count, size_t grain, const std::function<void(size_t, size_t)>& body) {
    if (count == 0) return;
    size_t threads = parallel_threads();
    if (loop_share) grain = std::max<size_t>(grain, 1) * share_grain;
    size_t pieces = std::min(count / std::max<size_t>(grain, 1), threads * 4);
    if (pieces < 2 || threads == 1) return body(0, count);
    run(count, pieces, threads, body);
}

}  // namespace stage
