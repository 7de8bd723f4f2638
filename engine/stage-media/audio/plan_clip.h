// A clip of a mix plan, with all times in samples.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "stage-media/audio/clip.h"
#include "stage-media/audio/source_pcm.h"

namespace stage {

struct PlanSegment {
    bool looped = false;
    int64_t loop_start = 0, loop_end = 0;
    int64_t out_start = 0, out_end = 0;  // from the clip's start
    int64_t src_start = 0, src_end = 0;
    // Whether the source plays at normal speed, forwards or backwards.
    bool at_pace() const { return std::abs(src_end - src_start) == out_end - out_start; }
};

struct GainPoint {
    int64_t sample = 0;
    double gain = 1;
};

// Where in the source each piece of stretched sound starts, for one second. Two seconds are kept, because
// each piece blends into the next.
struct GrainCache {
    int64_t second = -1;
    std::vector<int64_t> starts;
};

struct PlanClip {
    TimelineClip clip;
    size_t track = 0;
    int64_t start = 0, length = 0;
    // How much later than the picture the file's sound starts. It is negative if the sound starts first.
    double delay = 0;
    int64_t fade_in = 0, fade_out = 0;
    std::vector<GainPoint> volume;
    std::vector<PlanSegment> segments;  // if empty, the source plays linearly
    bool seekable = false;

    std::optional<SourcePcm> source;
    std::array<GrainCache, 2> grains;

    int64_t end() const { return start + length; }
};

constexpr int64_t max_samples = int64_t(1) << 52;

// Rounds to the nearest sample, and halves away from zero.
MediaResult<int64_t> to_samples(double seconds);

// Returns the ffmpeg command that decodes the clip's source from sample `first`, or from slightly earlier.
MediaResult<PcmRequest> plan_pcm_request(const Ffmpeg& ffmpeg, const PlanClip& clip, int64_t first);

// Fills `out` with the clip's sound from sample `first`, before any gain is applied.
MediaResult<void> render_clip(const Ffmpeg& ffmpeg, PlanClip& clip, int64_t first, std::span<PcmFrame> out);

}  // namespace stage
