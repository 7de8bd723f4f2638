// Adds up the voices that are heard in a block.
#pragma once

#include "editor_audio/mix/voices.h"

namespace app {

inline constexpr size_t max_mix_block = 256;
inline constexpr double max_mix_rate = 4;  // what plays faster isn't heard
// The frames that a block passes at the highest speed.
inline constexpr size_t rate_scratch_size = max_mix_block * size_t(max_mix_rate) + 8;

// The film's frames from `first` on. Gives how many voices were left out since their samples aren't in
// memory.
uint64_t render_voices(VoiceSet& set, int64_t first, std::span<PcmFrame> block);
// The same at another speed, perhaps backwards.
uint64_t render_voices_at_rate(VoiceSet& set, double position, double rate, std::span<PcmFrame> block,
                               std::span<PcmFrame, rate_scratch_size> scratch);

}  // namespace app
