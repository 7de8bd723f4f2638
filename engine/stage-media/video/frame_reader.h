// Raw frames from a running ffmpeg, read ahead on a thread of its own.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <mutex>
#include <thread>

#include "stage-media/picture.h"
#include "stage-media/process.h"

namespace stage {

// In which form the frames come through the pipe.
enum class RawFormat : uint8_t {
    Rgba8,
    Rgba16,
    Yuv420,
    Yuv420Full
};  // the last: with the full range of values

class FrameReader {
  public:
    FrameReader(ChildProcess process, RawFormat format, size_t frame_bytes, uint64_t first);
    ~FrameReader();
    FrameReader(const FrameReader&) = delete;

    RawFormat format() const { return format_; }
    uint64_t next() const { return next_; }  // the number of the frame that comes next

    // Whether the next frame, or a failure, is there already.
    bool ready();
    // The next frame. After a failure there is no further one.
    MediaResult<Pixels> read();
    // Leaves out the frames before that one. The thread reads over them, so that nobody waits.
    void skip_to(uint64_t frame);
    // Gives back the memory of a frame for later ones.
    void reuse(Pixels frame);

  private:
    void read_ahead();
    MediaResult<Pixels> read_one(Pixels frame);

    ChildProcess process_;
    RawFormat format_;
    size_t frame_bytes_;

    std::mutex lock_;
    uint64_t next_;     // only the caller changes it
    uint64_t reading_;  // the frame that comes out of the pipe now
    std::condition_variable changed_;
    std::deque<MediaResult<Pixels>> ready_;  // an error is the last
    Pixels spare_;
    bool stop_ = false;
    std::thread thread_;
};

}  // namespace stage
