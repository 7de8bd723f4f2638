// The film's sound, as pages play and draw it.
#pragma once

#include <mutex>

#include "stage-media/audio/plan.h"
#include "stage_session/session.h"

namespace app {

constexpr int64_t sound_chunk = 24000;  // frames: half a second

// What sounds, in which states of its files.
struct SoundSetup {
    stage::AudioMixRequest request;
    std::vector<std::string> stamps;
    bool operator==(const SoundSetup&) const = default;
};

// The plan of the last request: those that follow it only render, also after edits that change no sound.
struct StudioAudio {
    std::mutex lock;
    std::optional<uint64_t> revision = {};
    std::optional<std::string> solo = {};  // the only layer that sounds
    SoundSetup setup = {};
    std::optional<stage::AudioMixPlan> plan = {};  // none: nothing sounds
};

// Half a second of stereo from that frame on; nothing when the film has no sound. The error is the text for
// pages.
stage::Result<std::vector<float>, std::string> render_studio_audio_chunk(
    const StageSession& session, StudioAudio& audio, uint64_t revision, uint64_t start,
    const std::optional<std::string>& solo);

// The loudest sample of every 5 ms, or of longer steps in long films: 0 to 255.
class SoundPeaks {
  public:
    explicit SoundPeaks(double seconds);
    int64_t frames() const { return frames_; }
    void add(int64_t first, std::span<const float> stereo);
    std::string take() { return std::move(peaks_); }

  private:
    int64_t frames_ = 0;
    std::string peaks_;
};

// The film must still have that revision.
stage::Result<SnapshotPtr, std::string> snapshot_at(const StageSession& session, uint64_t revision);

}  // namespace app
