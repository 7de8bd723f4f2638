// Reads raw frames from a running ffmpeg in advance, on its own thread.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <mutex>
#include <optional>
#include <thread>

#include "stage-media/picture.h"
#include "stage-media/process.h"

namespace stage {

// The format of the frames that ffmpeg writes.
enum class RawFormat : uint8_t {
    Rgba8,
    Rgba16,
    Yuv420,
    Yuv420Full
};  // Yuv420Full uses the full range of values

class FrameReader {
  public:
    FrameReader(ChildProcess process, RawFormat format, size_t frame_bytes, uint64_t first);
    ~FrameReader();
    FrameReader(const FrameReader&) = delete;

    RawFormat format() const { return format_; }
    uint64_t next() const { return next_; }  // the number of the next frame

    // Whether the next frame or an error is available.
    bool ready();
    // Returns the next frame. There are no more frames after an error.
    MediaResult<Pixels> read();
    // After an error: the first frame that is missing because the file breaks off. Nothing for other errors.
    std::optional<uint64_t> broke_off_at() const { return broke_off_; }
    // Skips all frames before this one. The thread reads past them, so callers needn't wait.
    void skip_to(uint64_t frame);
    // Reuses the memory of a frame for later ones.
    void reuse(Pixels frame);

  private:
    void read_ahead();
    MediaResult<Pixels> read_one(Pixels frame);

    ChildProcess process_;
    RawFormat format_;
    size_t frame_bytes_;

    std::mutex lock_;
    uint64_t next_;     // changed only by the caller
    uint64_t reading_;  // the frame being read from the pipe
    std::condition_variable changed_;
    std::deque<MediaResult<Pixels>> ready_;  // an error is always the last entry
    Pixels spare_;
    bool stop_ = false;
    std::optional<uint64_t> broke_off_;
    std::thread thread_;
};

}  // namespace stage
