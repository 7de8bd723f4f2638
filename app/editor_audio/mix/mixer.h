// Mixes the voices at 48 kHz. Moves the playhead, and fades when it jumps or stops or when the voices change.
#pragma once

#include <optional>

#include "editor_audio/mix/limiter.h"
#include "editor_audio/mix/render_voices.h"
#include "editor_audio/mix/transport.h"

namespace app {

struct StereoPeaks {
    float left = 0, right = 0;
};

// Used only by the callback's thread while a stream is open.
struct MixerState {
    static constexpr uint32_t fade = 240;  // frames: 5 ms

    Limiter limiter;
    std::array<PcmFrame, max_mix_block> block, outgoing_block;
    std::array<PcmFrame, rate_scratch_size> scratch;

    std::unique_ptr<VoiceSet> current;
    std::unique_ptr<VoiceSet> outgoing;  // being replaced by the current one
    std::unique_ptr<VoiceSet> retired;   // to be returned to the engine
    uint32_t crossfade = 0;              // frames left

    std::optional<Transport> pending;  // waits until the current one has faded out
    double pending_lead = 0;
    Transport transport;
    double lead = 0;
    double position = 0;  // in the film, of the next frame to mix
    double played = 0;    // frames, including repeats of a loop
    bool ended = false;

    uint32_t ramp = 0;   // fading in or out; at `fade`, the volume is full
    uint32_t flush = 0;  // frames of silence still needed to empty the limiter
    float volume = 1, target_volume = 1;
    uint64_t starved = 0;

    bool is_moving() const { return transport.moves() && !ended; }
};

void install_voice_set(MixerState& mixer, std::unique_ptr<VoiceSet> set);
// Does nothing until the current transport has faded out.
void apply_pending_transport(MixerState& mixer);
StereoPeaks render_mix(MixerState& mixer, std::span<PcmFrame> output);

}  // namespace app
