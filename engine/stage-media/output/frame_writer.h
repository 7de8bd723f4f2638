// Sends raw frames to a running encoder, using its own threads.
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

// The bytes of a frame.
struct FrameBytes {
    std::shared_ptr<const uint8_t> data;
    size_t size = 0;
};

// Makes the bytes of a frame. An empty function repeats the previous frame.
using FrameMaker = std::function<FrameBytes()>;

// Several frames are made at once, each by a single thread, which then waits for its turn to write. This
// costs less than using all threads for each frame.
class FrameWriter {
  public:
    explicit FrameWriter(ChildProcess encoder);
    ~FrameWriter();  // kills the encoder unless it was finished
    FrameWriter(const FrameWriter&) = delete;

    // Waits until a thread is free. Returns false if the encoder accepts no more frames; `finish` then
    // returns the reason.
    bool write(FrameMaker frame);
    // Writes the remaining frames, closes the input and waits for the encoder to end.
    MediaResult<void> finish();

  private:
    void work();
    void write_now(std::unique_lock<std::mutex>& guard, const FrameBytes& frame);
    void forget_read_frames();
    void stop();

    ChildProcess encoder_;
    std::deque<FrameBytes> lent_;  // the encoder may still read them; used only by the writing thread
    std::mutex lock_;
    std::condition_variable frames_, turns_;  // a frame to make, and a turn to write
    std::deque<FrameMaker> waiting_;
    uint64_t begun_ = 0, written_ = 0;  // numbers of frames
    bool last_ = false, closed_ = false;
    MediaResult<void> result_;
    std::vector<std::thread> threads_;
};

}  // namespace stage
