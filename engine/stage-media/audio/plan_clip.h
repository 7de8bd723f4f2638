// A clip of a mix plan: everything in samples.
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
    // Whether the source runs at its own pace, forwards or backwards.
    bool at_pace() const { return std::abs(src_end - src_start) == out_end - out_start; }
};

struct GainPoint {
    int64_t sample = 0;
    double gain = 1;
};

// The starts of the pieces from which stretched sound is put together, second by second. Two seconds are
// kept: each piece goes over into the next.
struct GrainCache {
    int64_t second = -1;
    std::vector<int64_t> starts;
};

struct PlanClip {
    TimelineClip clip;
    size_t track = 0;
    int64_t start = 0, length = 0;
    // When the file's sound begins after its picture; negative: before it.
    double delay = 0;
    int64_t fade_in = 0, fade_out = 0;
    std::vector<GainPoint> volume;
    std::vector<PlanSegment> segments;  // empty: the source plays linearly
    bool seekable = false;

    std::optional<SourcePcm> source;
    std::array<GrainCache, 2> grains;

    int64_t end() const { return start + length; }
};

constexpr int64_t max_samples = int64_t(1) << 52;

// Seconds to the nearest sample, halves away from zero.
MediaResult<int64_t> to_samples(double seconds);

// The ffmpeg run that gives the clip's source from `first` on, or a little earlier.
MediaResult<PcmRequest> plan_pcm_request(const Ffmpeg& ffmpeg, const PlanClip& clip, int64_t first);

// Mixes frames of a clip's sound, without gains, into `out`: those from `first` of the clip on.
MediaResult<void> render_clip(const Ffmpeg& ffmpeg, PlanClip& clip, int64_t first, std::span<PcmFrame> out);

}  // namespace stage
