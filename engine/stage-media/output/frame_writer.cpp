#include "stage-media/output/frame_writer.h"

#include <pthread.h>

#include "stage-media/output/settings.h"

namespace stage {
namespace {

// While one frame goes through the pipe, the next is drawn.
constexpr size_t frames_waiting = 2;

}  // namespace

FrameWriter::FrameWriter(FfmpegProcess encoder) : encoder_(std::move(encoder)) {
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
        MediaResult<bool> written = encoder_.write({frame.data.get(), frame.size});
        guard.lock();
        if (!waiting_.empty()) waiting_.pop_front();
        closed_ = !written || !*written;
        if (closed_) result_ = written ? output_error("입력 파이프") : fail(written.error());
        changed_.notify_all();
        if (closed_) return;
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
