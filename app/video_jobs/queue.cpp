/*
 * Grants one holder at a time access to a job and runs queued work on workers, up to a limit for
 * each kind. Work enters a line with its place, and each worker that ends starts the next in its
 * line. The taken ids have a lock of their own, which may be taken while the queue's lock is held,
 * but not the other way round.
 */
#include "video_jobs/queue.h"

#include <algorithm>
#include <exception>

#include "system/workers.h"

namespace app {

namespace {

constexpr int most_running = 3;  // of each kind

}  // namespace

// ---- Exclusive access

struct JobPlace::Taken {
    mutable std::mutex lock;
    std::condition_variable changed;
    std::set<std::string, std::less<>> ids;
    bool is_closed = false;
};

// Moving the pointer out makes a second call do nothing, as when the destructor follows an
// explicit release. The ids are shared, so a place may outlive the queue.
void JobPlace::release() {
    const std::shared_ptr<Taken> taken = std::move(taken_);
    if (!taken) return;
    {
        const std::lock_guard guard(taken->lock);
        taken->ids.erase(id_);
    }
    // Waiters want different ids, so waking just one could wake the wrong one.
    taken->changed.notify_all();
}

std::optional<JobPlace> VideoQueue::try_take(const std::string& id) {
    const std::lock_guard guard(taken_->lock);
    if (taken_->is_closed || !taken_->ids.insert(id).second) return std::nullopt;
    return JobPlace(taken_, id);
}

std::optional<JobPlace> VideoQueue::take(const std::string& id) {
    std::unique_lock guard(taken_->lock);
    taken_->changed.wait(guard, [&] { return taken_->is_closed || !taken_->ids.contains(id); });
    if (taken_->is_closed) return std::nullopt;
    taken_->ids.insert(id);
    return JobPlace(taken_, id);
}

bool VideoQueue::is_taken(const std::string& id) const {
    const std::lock_guard guard(taken_->lock);
    return taken_->ids.contains(id);
}

bool VideoQueue::is_closed() const {
    const std::lock_guard guard(taken_->lock);
    return taken_->is_closed;
}

// ---- Work

VideoQueue::VideoQueue() : taken_(std::make_shared<JobPlace::Taken>()) {}

VideoQueue::~VideoQueue() {
    close();
    std::unique_lock guard(lock_);
    ended_.wait(guard, [&] {
        return std::ranges::all_of(lines_, [](const Line& line) { return line.running == 0; });
    });
}

void VideoQueue::close() {
    {
        const std::lock_guard guard(taken_->lock);
        taken_->is_closed = true;
    }
    taken_->changed.notify_all();
    // Declared before the guard, so the dropped work and its places are destroyed after the
    // queue's lock is released.
    std::array<std::deque<Waiting>, 2> dropped;
    const std::lock_guard guard(lock_);
    for (size_t i = 0; i < lines_.size(); ++i) dropped[i].swap(lines_[i].waiting);
}

void VideoQueue::run(JobPlace place, Work work, VideoWork kind) {
    const std::lock_guard guard(lock_);
    Line& line = lines_[size_t(kind)];
    line.waiting.push_back({std::move(place), std::move(work)});
    start_waiting(line);
}

bool VideoQueue::has_waiting(VideoWork kind) {
    const std::lock_guard guard(lock_);
    return !lines_[size_t(kind)].waiting.empty();
}

void VideoQueue::start_waiting(Line& line) {
    while (line.running < most_running && !line.waiting.empty() && !is_closed()) {
        auto next = std::make_shared<Waiting>(std::move(line.waiting.front()));
        line.waiting.pop_front();
        // Counted before the worker starts, so the destructor can't miss it.
        ++line.running;
        run_on_worker([this, &line, next = std::move(next)]() mutable {
            try {
                next->work(std::move(next->place));
            } catch (const std::exception&) {  // out of memory; the job counts as interrupted
            }
            // Destroys what the work captured while it still counts as running, so the queue's
            // destructor waits for that too.
            next.reset();
            const std::lock_guard guard(lock_);
            --line.running;
            start_waiting(line);
            ended_.notify_all();  // notified under the lock, because whoever waits may destroy the queue
        });
    }
}

}  // namespace app
