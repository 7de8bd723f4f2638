/*
 * Reads raw frames from ffmpeg's pipe on a thread of its own and hands them over in order through
 * a short queue. next_ is the frame the caller gets next, and reading_ the one the thread is
 * working on. Both are guarded by lock_, as are the queue and the spare memory, while changed_
 * reports new frames and free room. An error is the last item in the queue and ends the thread.
 */
#include "stage-media/video/frame_reader.h"

#include <pthread.h>

#include <algorithm>
#include <utility>

#include "base/message.h"

namespace stage {
namespace {

// How many frames are decoded and read from the pipe while the caller uses another.
constexpr size_t frames_ahead = 2;

}  // namespace

FrameReader::FrameReader(ChildProcess process, RawFormat format, size_t frame_bytes, uint64_t first)
    : process_(std::move(process)),
      format_(format),
      frame_bytes_(frame_bytes),
      next_(first),
      reading_(first) {
    // Started in the body, when all members have been initialised.
    thread_ = std::thread([this] { read_ahead(); });
    ::pthread_setname_np(thread_.native_handle(), "FFmpeg frames");
}

FrameReader::~FrameReader() {
    {
        std::lock_guard guard(lock_);
        stop_ = true;
    }
    // The notification wakes a thread that waits for room, and killing ffmpeg ends a read that is
    // blocked on the pipe. Joining before both could hang.
    changed_.notify_all();
    process_.kill();
    thread_.join();
}

void FrameReader::read_ahead() {
    for (bool more = true; more;) {
        std::unique_lock guard(lock_);
        changed_.wait(guard, [&] { return stop_ || ready_.size() < frames_ahead; });
        if (stop_) return;
        Pixels frame = std::exchange(spare_, {});
        // The pipe is read without the lock, so the caller can take finished frames meanwhile.
        guard.unlock();
        MediaResult<Pixels> read = read_one(std::move(frame));
        more = read.has_value();
        guard.lock();
        // Frames that skip_to has passed over are dropped here. reading_ advances only on success,
        // so after an error it still names the frame that failed.
        if (more && reading_++ < next_) {
            spare_ = *std::move(read);
            continue;
        }
        ready_.push_back(std::move(read));
        changed_.notify_all();
    }
}

MediaResult<Pixels> FrameReader::read_one(Pixels frame) {
    frame.resize(frame_bytes_);
    size_t got = TRY(process_.read_full(frame));
    if (got == frame_bytes_) return frame;
    return io_error("failed to fill whole buffer");
}

bool FrameReader::ready() {
    std::lock_guard guard(lock_);
    // An error counts as ready too, since read returns it without waiting.
    return !ready_.empty();
}

MediaResult<Pixels> FrameReader::read() {
    std::unique_lock guard(lock_);
    changed_.wait(guard, [&] { return !ready_.empty(); });
    if (ready_.front()) {
        MediaResult<Pixels> frame = std::move(ready_.front());
        ready_.pop_front();
        ++next_;
        guard.unlock();
        changed_.notify_all();
        return frame;
    }
    MediaError read_error = ready_.front().error();
    const uint64_t failed = reading_;
    guard.unlock();
    // ffmpeg's own error says more than the fact that the pipe ended early.
    MediaResult<void> finished = finish_ffmpeg(std::move(process_));
    if (!finished) {
        return process_failure(
            fill("프레임 {} 디코딩 실패, 파일 손상 가능성: {}", failed, fmt_media_error(finished.error())));
    }
    // Set only if ffmpeg itself reported no error, so the file simply ends before this frame. The
    // process is used up by now, and the reader must be discarded.
    broke_off_ = failed;
    const auto* io = std::get_if<MediaError::Io>(&read_error.kind);
    return process_failure(fill("프레임 {} 읽기 실패, 파일 손상 가능성: {}", failed,
                                io ? io->error.text : fmt_media_error(read_error)));
}

void FrameReader::skip_to(uint64_t frame) {
    std::lock_guard guard(lock_);
    // Stops at an error, which must stay in the queue for read. With 10 and 11 ready, skipping to
    // 15 drops both, and the thread drops 12 to 14.
    for (; next_ < frame && !ready_.empty() && ready_.front(); ready_.pop_front(), ++next_)
        spare_ = *std::move(ready_.front());
    next_ = std::max(next_, frame);
    changed_.notify_all();
}

void FrameReader::reuse(Pixels frame) {
    std::lock_guard guard(lock_);
    spare_ = std::move(frame);
}

}  // namespace stage
