/*
 * Makes raw frames on several threads and writes them to the encoder in the order of the calls to
 * write. A worker takes a maker and its number under lock_, makes the frame without the lock, then
 * waits until written_ reaches its number. An error sets closed_ and result_, which wakes everyone
 * and is returned by finish.
 */
#include "stage-media/output/frame_writer.h"

#include <pthread.h>

#include <algorithm>
#include <new>
#include <system_error>

#include "base/parallel.h"
#include "stage-media/output/settings.h"

namespace stage {
namespace {

// More threads would only need more memory, since encoders take longer for a frame than four threads do.
constexpr size_t max_threads = 4;

}  // namespace

FrameWriter::FrameWriter(ChildProcess encoder) : encoder_(std::move(encoder)) {
    // Half of the threads, but at least 2 and at most 4: 16 give 4, and 2 give 2.
    const size_t wanted = std::clamp<size_t>(parallel_threads() / 2, 2, max_threads);
    try {
        while (threads_.size() < wanted) {
            threads_.emplace_back([this] { work(); });
            ::pthread_setname_np(threads_.back().native_handle(), "FFmpeg frames");
        }
    } catch (const std::system_error&) {  // the system may refuse further threads
        if (threads_.empty()) throw;
    }
}

FrameWriter::~FrameWriter() {
    if (threads_.empty()) return;
    // Must come before stop, which joins the threads: one of them may be blocked on a full pipe
    // until its reader is gone.
    encoder_.kill();
    {
        std::lock_guard guard(lock_);
        waiting_.clear();
        closed_ = true;
    }
    stop();
}

// Lets the workers empty the queue first, unless closed_ is set. Clearing threads_ tells the
// destructor that nothing is left to do.
void FrameWriter::stop() {
    {
        std::lock_guard guard(lock_);
        last_ = true;
    }
    frames_.notify_all();
    turns_.notify_all();
    for (std::thread& thread : threads_) thread.join();
    threads_.clear();
}

void FrameWriter::work() {
    std::unique_lock guard(lock_);
    for (;;) {
        frames_.wait(guard, [&] { return closed_ || last_ || !waiting_.empty(); });
        if (closed_ || waiting_.empty()) return;
        FrameMaker make = std::move(waiting_.front());
        waiting_.pop_front();
        // Taken under the same lock as the maker, so numbers follow the order of the queue.
        const uint64_t number = begun_++;
        guard.unlock();
        FrameBytes frame;
        bool failed = false;
        try {
            if (make) frame = make();
        } catch (const std::bad_alloc&) {
            // Reported only when its turn comes, so the frames before it are still written.
            failed = true;
        }
        make = nullptr;  // releases what the frame was made from
        guard.lock();
        turns_.wait(guard, [&] { return closed_ || written_ == number; });
        if (closed_) return;
        if (failed) {
            result_ = output_error("메모리가 부족하다");
            closed_ = true;
        } else {
            write_now(guard, frame.data ? frame : lent_.back());
        }
        ++written_;
        turns_.notify_all();
        if (closed_) frames_.notify_all();
    }
}

void FrameWriter::write_now(std::unique_lock<std::mutex>& guard, const FrameBytes& frame) {
    // Other threads can go on while the pipe is full. None of them can write, since written_ still
    // has this frame's number.
    guard.unlock();
    // The frame may be the last entry of lent_ itself. Adding to the end of a deque keeps such
    // references valid.
    lent_.push_back(frame);
    ChildResult<bool> written = encoder_.lend({lent_.back().data.get(), lent_.back().size});
    forget_read_frames();
    guard.lock();
    if (written && *written) return;
    closed_ = true;
    result_ = written ? output_error("입력 파이프") : io_error(written.error().value());
}

void FrameWriter::forget_read_frames() {
    size_t later = 0;
    for (size_t i = lent_.size(); i-- > 0; later += lent_[i].size) {
        // A frame has been read once the frames after it fill the pipe. With a pipe of 100 bytes
        // and three frames of 60, 120 bytes follow the first, so only that one goes. The last
        // frame always stays, for repeats.
        if (later < size_t(data_pipe_size)) continue;
        lent_.erase(lent_.begin(), lent_.begin() + ptrdiff_t(i) + 1);
        return;
    }
}

bool FrameWriter::write(FrameMaker frame) {
    std::unique_lock guard(lock_);
    // At most one unwritten frame per thread: with 4 threads, 10 written, 13 begun and 1 waiting,
    // 14 < 14 fails and the call waits.
    turns_.wait(guard, [&] { return closed_ || begun_ + waiting_.size() < written_ + threads_.size(); });
    if (closed_) return false;
    waiting_.push_back(std::move(frame));
    guard.unlock();
    frames_.notify_one();
    return true;
}

MediaResult<void> FrameWriter::finish() {
    stop();
    // An error that ffmpeg reports itself comes before result_.
    TRY(finish_ffmpeg(std::move(encoder_)));
    return result_;
}

}  // namespace stage
