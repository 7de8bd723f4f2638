// Raw frames into a running encoder, on threads of their own.
#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include "stage-media/process.h"

namespace stage {

// The pixels of a frame, wherever they lie.
struct FrameBytes {
    std::shared_ptr<const uint8_t> data;
    size_t size = 0;
};

// Makes the bytes of a frame. None: it is like the one before it.
using FrameMaker = std::function<FrameBytes()>;

// Several frames are made at once, each by a single thread, which then waits for its turn to write: that
// costs less than to wake all threads for each frame.
class FrameWriter {
  public:
    explicit FrameWriter(ChildProcess encoder);
    ~FrameWriter();  // kills the encoder unless it was finished
    FrameWriter(const FrameWriter&) = delete;

    // Waits while every thread has a frame. False once the encoder takes no more: `finish` tells why.
    bool write(FrameMaker frame);
    // Writes what waits, closes the input and waits for the encoder's end.
    MediaResult<void> finish();

  private:
    void work();
    void write_now(std::unique_lock<std::mutex>& guard, const FrameBytes& frame);
    void forget_read_frames();
    void stop();

    ChildProcess encoder_;
    std::deque<FrameBytes> lent_;  // the encoder may still read them. Used by whose turn it is
    std::mutex lock_;
    std::condition_variable frames_, turns_;  // for threads without a frame, and for those that wait to write
    std::deque<FrameMaker> waiting_;
    uint64_t begun_ = 0, written_ = 0;  // frames
    bool last_ = false, closed_ = false;
    MediaResult<void> result_;
    std::vector<std::thread> threads_;
};

}  // namespace stage
