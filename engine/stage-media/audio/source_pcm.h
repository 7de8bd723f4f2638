// The decoded sound of one clip: frames of 48 kHz stereo, in the order of its source.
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

// Frames on the disk that can be read at random. The file has no name, so nothing remains of it.
class PcmSpool {
  public:
    static MediaResult<PcmSpool> create();
    PcmSpool(PcmSpool&& other) noexcept;
    PcmSpool& operator=(PcmSpool&& other) noexcept;
    ~PcmSpool();

    MediaResult<void> append(std::span<const PcmFrame> frames);
    std::span<const PcmFrame> frames() const { return {frames_, size_}; }
    // Gives back the disk space of the frames before this one, which aren't read any more.
    void forget_before(size_t frame);
    size_t forgotten() const { return forgotten_; }

  private:
    PcmSpool() = default;
    MediaResult<void> map(size_t frames);

    int fd_ = -1;
    const PcmFrame* frames_ = nullptr;
    size_t size_ = 0, mapped_ = 0, forgotten_ = 0;
};

// What ffmpeg has to decode.
struct PcmRequest {
    ChildCommand command;
    int64_t first = 0;  // the clip's frame that comes out first
};

class SourcePcm {
  public:
    static MediaResult<SourcePcm> start(const PcmRequest& request, std::vector<AudioEffect> effects);

    // Decodes until the clip's frames before `end` are there, or the source ends.
    MediaResult<void> fill_to(int64_t end);
    // Silence where nothing was decoded.
    PcmFrame at(int64_t frame) const {
        size_t index = size_t(frame - first_);
        return frame >= first_ && index < spool_.frames().size() ? spool_.frames()[index] : PcmFrame{};
    }
    // The first frame that can still be read.
    int64_t first() const { return first_ + int64_t(spool_.forgotten()); }
    int64_t end() const { return first_ + int64_t(spool_.frames().size()); }
    // For clips that are played forwards only.
    void forget_before(int64_t frame);

  private:
    SourcePcm(PcmSpool spool, ChildProcess process)
        : spool_(std::move(spool)), process_(std::move(process)) {}
    MediaResult<void> add(std::span<const PcmFrame> frames);

    PcmSpool spool_;
    std::optional<ChildProcess> process_;  // none once the source has ended
    std::vector<AudioEffect> effects_;
    std::vector<StereoFrame> wide_;
    int64_t first_ = 0;
    bool failed_ = false;
};

}  // namespace stage
