// The film's sound, for playing and for drawing waveforms.
#pragma once

#include <mutex>

#include "stage-media/audio/plan.h"
#include "stage_session/session.h"

namespace app {

constexpr int64_t sound_chunk = 24000;  // frames: half a second

// The sounds of the film, and stamps that show whether their files have changed.
struct SoundSetup {
    stage::AudioMixRequest request;
    std::vector<std::string> stamps;
    bool operator==(const SoundSetup&) const = default;
};

// The plan of the last request. The next requests only render, even after edits that don't affect the sound.
struct StudioAudio {
    std::mutex lock;
    std::optional<uint64_t> revision = {};
    std::optional<std::string> solo = {};  // the only layer that is heard
    SoundSetup setup = {};
    std::optional<stage::AudioMixPlan> plan = {};  // missing: the film is silent
};

// Returns half a second of stereo sound from the frame `start`, or nothing if the film has no sound. The
// error is a text for pages.
stage::Result<std::vector<float>, std::string> render_studio_audio_chunk(
    const StageSession& session, StudioAudio& audio, uint64_t revision, uint64_t start,
    const std::optional<std::string>& solo);

// The loudest sample in every 5 ms, or in longer steps for long films, from 0 to 255.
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

// Fails if the film has another revision.
stage::Result<SnapshotPtr, std::string> snapshot_at(const StageSession& session, uint64_t revision);

}  // namespace app
