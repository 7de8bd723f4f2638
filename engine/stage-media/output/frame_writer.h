// Raw frames into a running encoder, on a thread of its own.
#pragma once

#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <thread>

#include "stage-media/process.h"

namespace stage {

// The pixels of a frame, wherever they lie.
struct FrameBytes {
    std::shared_ptr<const uint8_t> data;
    size_t size = 0;
};

class FrameWriter {
  public:
    explicit FrameWriter(ChildProcess encoder);
    ~FrameWriter();  // kills the encoder unless it was finished
    FrameWriter(const FrameWriter&) = delete;

    // Waits while two frames wait. False once the encoder takes no more: `finish` tells why.
    bool write(FrameBytes frame);
    // Writes what waits, closes the input and waits for the encoder's end.
    MediaResult<void> finish();

  private:
    void write_all();
    void forget_read_frames();

    std::deque<FrameBytes> lent_;  // the encoder may still read them
    ChildProcess encoder_;
    std::mutex lock_;
    std::condition_variable changed_;
    std::deque<FrameBytes> waiting_;
    bool last_ = false, closed_ = false;
    MediaResult<void> result_;
    std::thread thread_;
};

}  // namespace stage
