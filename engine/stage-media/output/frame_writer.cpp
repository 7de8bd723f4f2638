#include "stage-media/output/frame_writer.h"

#include <pthread.h>

#include "stage-media/output/settings.h"

namespace stage {
namespace {

// While one frame goes through the pipe, the next is drawn.
constexpr size_t frames_waiting = 2;

}  // namespace

FrameWriter::FrameWriter(ChildProcess encoder) : encoder_(std::move(encoder)) {
    thread_ = std::thread([this] { write_all(); });
    ::pthread_setname_np(thread_.native_handle(), "FFmpeg frames");
}

FrameWriter::~FrameWriter() {
    if (!thread_.joinable()) return;
    encoder_.kill();
    {
        std::lock_guard guard(lock_);
        waiting_.clear();
        last_ = true;
    }
    changed_.notify_all();
    thread_.join();
}

void FrameWriter::write_all() {
    for (;;) {
        std::unique_lock guard(lock_);
        changed_.wait(guard, [&] { return last_ || !waiting_.empty(); });
        if (waiting_.empty()) return;
        const FrameBytes frame = std::move(waiting_.front());
        guard.unlock();
        lent_.push_back(frame);
        ChildResult<bool> written = encoder_.lend({frame.data.get(), frame.size});
        forget_read_frames();
        guard.lock();
        if (!waiting_.empty()) waiting_.pop_front();
        closed_ = !written || !*written;
        if (closed_) result_ = written ? output_error("입력 파이프") : fail(MediaError(written.error()));
        changed_.notify_all();
        if (closed_) return;
    }
}

void FrameWriter::forget_read_frames() {
    size_t later = 0;
    for (size_t i = lent_.size(); i-- > 0; later += lent_[i].size) {
        if (later < size_t(data_pipe_size)) continue;
        lent_.erase(lent_.begin(), lent_.begin() + ptrdiff_t(i) + 1);
        return;
    }
}

bool FrameWriter::write(FrameBytes frame) {
    std::unique_lock guard(lock_);
    changed_.wait(guard, [&] { return closed_ || waiting_.size() < frames_waiting; });
    if (closed_) return false;
    waiting_.push_back(std::move(frame));
    guard.unlock();
    changed_.notify_all();
    return true;
}

MediaResult<void> FrameWriter::finish() {
    {
        std::lock_guard guard(lock_);
        last_ = true;
    }
    changed_.notify_all();
    thread_.join();
    TRY(finish_ffmpeg(std::move(encoder_)));
    return result_;
}

}  // namespace stage
