// The mix at 48 kHz: where the playhead goes, and what fades when it jumps, stops or gets other voices.
#pragma once

#include <optional>

#include "editor_audio/mix/limiter.h"
#include "editor_audio/mix/render_voices.h"
#include "editor_audio/mix/transport.h"

namespace app {

struct StereoPeaks {
    float left = 0, right = 0;
};

// Belongs to the callback's thread while a stream is open.
struct MixerState {
    static constexpr uint32_t fade = 240;  // frames: 5 ms

    Limiter limiter;
    std::array<PcmFrame, max_mix_block> block, outgoing_block;
    std::array<PcmFrame, rate_scratch_size> scratch;

    std::unique_ptr<VoiceSet> current;
    std::unique_ptr<VoiceSet> outgoing;  // fades into the current one
    std::unique_ptr<VoiceSet> retired;   // to be given back
    uint32_t crossfade = 0;              // frames left

    std::optional<Transport> pending;  // waits until the one that plays has faded out
    double pending_lead = 0;
    Transport transport;
    double lead = 0;
    double position = 0;  // the next frame of the film
    double played = 0;    // frames, loops included
    bool ended = false;

    uint32_t ramp = 0;   // up to `fade`: fully heard
    uint32_t flush = 0;  // frames of silence that still push the limiter's rest out
    float volume = 1, target_volume = 1;
    uint64_t starved = 0;

    bool is_moving() const { return transport.moves() && !ended; }
};

void install_voice_set(MixerState& mixer, std::unique_ptr<VoiceSet> set);
// Takes effect once nothing is heard of the transport before.
void apply_pending_transport(MixerState& mixer);
StereoPeaks render_mix(MixerState& mixer, std::span<PcmFrame> output);

}  // namespace app
