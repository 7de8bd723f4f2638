// The tempo of music, and where its bars begin.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

namespace app {

struct BeatEstimate {
    double bpm = 0;
    double offset = 0;  // of the first bar, in seconds
    double sure = 0;    // 0 to 1
};

// Of one channel at `speech_rate`. None where nothing beats, or for less than four seconds.
std::optional<BeatEstimate> detect_beats(std::span<const int16_t> samples);

}  // namespace app
