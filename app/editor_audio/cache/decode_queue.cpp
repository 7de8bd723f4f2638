#include "editor_audio/cache/decode_queue.h"

#include "system/workers.h"

namespace app {

DecodeQueue::~DecodeQueue() {
    stop();
    std::unique_lock guard(lock_);
    ended_.wait(guard, [this] { return workers_ == 0; });
}

void DecodeQueue::add(DecodeJob job) {
    std::lock_guard guard(lock_);
    if (cancel_->cancelled() || !queued_.insert(job.name).second) return;
    jobs_.push_back(std::move(job));
    if (workers_ == max_workers) return;
    ++workers_;
    run_on_worker([this] { decode_worker(); });
}

std::optional<DecodeJob> DecodeQueue::take_job() {
    const auto next =
        std::ranges::find_if(jobs_, [this](const DecodeJob& job) { return !working_.contains(job.source); });
    // Any remaining jobs need sources that are in use. The workers that use those take the jobs afterwards.
    if (cancel_->cancelled() || next == jobs_.end()) return std::nullopt;
    DecodeJob job = std::move(*next);
    jobs_.erase(next);
    working_.insert(job.source);
    return job;
}

void DecodeQueue::decode_worker() {
    std::unique_lock guard(lock_);
    while (const auto job = take_job()) {
        guard.unlock();
        const auto made = make(*job);
        guard.lock();
        working_.erase(job->source);
        guard.unlock();
        if (!cancel_->cancelled()) {
            done_(*job, made);
            files_.prune_pcm_cache();
        }
        guard.lock();
        queued_.erase(job->name);  // last, so that new requests find the file or know that it failed
    }
    if (--workers_ == 0) ended_.notify_all();
}

PcmAnswer<void> DecodeQueue::make(const DecodeJob& job) {
    TRY(decode_media(files_, job.media, job.source, cancel_));
    return job.clips ? render_warp(files_, job.source, *job.clips, job.name, cancel_) : PcmAnswer<void>();
}

}  // namespace app
