// The decoded sound of a clip, as stereo frames at 48 kHz in the order of the source.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "stage-media/audio/effects.h"
#include "stage-media/process.h"

namespace stage {

struct PcmFrame {
    float left = 0, right = 0;
};

// Stores frames on the disk for random access. The file has no name, so it disappears by itself.
class PcmSpool {
  public:
    static MediaResult<PcmSpool> create();
    PcmSpool(PcmSpool&& other) noexcept;
    PcmSpool& operator=(PcmSpool&& other) noexcept;
    ~PcmSpool();

    MediaResult<void> append(std::span<const PcmFrame> frames);
    std::span<const PcmFrame> frames() const { return {frames_, size_}; }
    // Frees the disk space of frames before this one, which must not be read again.
    void forget_before(size_t frame);
    size_t forgotten() const { return forgotten_; }

  private:
    PcmSpool() = default;
    MediaResult<void> map(size_t frames);

    int fd_ = -1;
    const PcmFrame* frames_ = nullptr;
    size_t size_ = 0, mapped_ = 0, forgotten_ = 0;
};

// What ffmpeg has to decode, and where in the clip it starts.
struct PcmRequest {
    ChildCommand command;
    int64_t first = 0;  // the first frame of the clip that it returns
};

class SourcePcm {
  public:
    static MediaResult<SourcePcm> start(const PcmRequest& request, std::vector<AudioEffect> effects);

    // Decodes until all frames before `end` are available or the source ends.
    MediaResult<void> fill_to(int64_t end);
    // Returns silence for frames that weren't decoded.
    PcmFrame at(int64_t frame) const {
        size_t index = size_t(frame - first_);
        return frame >= first_ && index < spool_.frames().size() ? spool_.frames()[index] : PcmFrame{};
    }
    // Returns the first frame that can still be read.
    int64_t first() const { return first_ + int64_t(spool_.forgotten()); }
    int64_t end() const { return first_ + int64_t(spool_.frames().size()); }
    // Only for clips that are played forwards.
    void forget_before(int64_t frame);

  private:
    SourcePcm(PcmSpool spool, ChildProcess process)
        : spool_(std::move(spool)), process_(std::move(process)) {}
    MediaResult<void> add(std::span<const PcmFrame> frames);

    PcmSpool spool_;
    std::optional<ChildProcess> process_;  // empty after the source has ended
    std::vector<AudioEffect> effects_;
    std::vector<StereoFrame> wide_;
    int64_t first_ = 0;
    bool failed_ = false;
};

}  // namespace stage
