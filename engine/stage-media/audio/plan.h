// A checked list of sound tracks, ready to be rendered sample by sample.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "stage-media/audio/clip.h"
#include "stage-media/process.h"

namespace stage {

struct AudioTrack {
    std::vector<TimelineClip> clips;
    double volume = 1;
    bool operator==(const AudioTrack&) const = default;
};

struct AudioMixRequest {
    std::vector<AudioTrack> tracks;
    double volume = 1;
    bool operator==(const AudioMixRequest&) const = default;
};

struct PlanClip;

// Not thread-safe. Stops all of its decoders when it is destroyed.
struct AudioMixPlan {
    Ffmpeg ffmpeg;
    std::vector<PlanClip> clips;  // in the order of the tracks
    std::vector<double> track_gains;
    double master_gain = 1;
    uint64_t serial = 0;  // different for each plan

    AudioMixPlan();
    AudioMixPlan(AudioMixPlan&&) noexcept;
    AudioMixPlan& operator=(AudioMixPlan&&) noexcept;
    ~AudioMixPlan();
};

// Fails, naming the file, if no sound at all can be heard from it. One that breaks off plays up to there.
MediaResult<void> check_sound(const Ffmpeg& ffmpeg, const std::filesystem::path& file);

MediaResult<AudioMixPlan> plan_audio_mix(const Ffmpeg& ffmpeg, const AudioMixRequest& request);

struct SampleRange {
    int64_t start = 0, end = 0;
    bool operator==(const SampleRange&) const = default;
};
MediaResult<SampleRange> time_range_to_samples(double start, double end);

// Renders interleaved stereo frames, starting at the given sample. Returns the loudest value before clipping.
MediaResult<double> decode_audio_pcm(AudioMixPlan& plan, int64_t first, std::span<float> frames);

// Renders the plan from the start, sends it to a running ffmpeg and waits until that has finished.
MediaResult<void> stream_mix_to_encoder(AudioMixPlan& plan, ChildProcess encoder, double duration);

}  // namespace stage
