// Mixes the voices that are heard in a block.
#pragma once

#include "editor_audio/mix/voices.h"

namespace app {

inline constexpr size_t max_mix_block = 256;
inline constexpr double max_mix_rate = 4;  // above this speed there is only silence
// Number of the film's frames that a block can cover at the highest speed.
inline constexpr size_t rate_scratch_size = max_mix_block * size_t(max_mix_rate) + 8;

// Renders the film's sound from frame `first`. Returns how many voices were left out because their samples
// aren't in memory.
uint64_t render_voices(VoiceSet& set, int64_t first, std::span<PcmFrame> block);
// Does the same at any other speed, including backwards.
uint64_t render_voices_at_rate(VoiceSet& set, double position, double rate, std::span<PcmFrame> block,
                               std::span<PcmFrame, rate_scratch_size> scratch);

}  // namespace app
