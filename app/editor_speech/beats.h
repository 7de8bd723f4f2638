// Finds the tempo of music and where its bars begin.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

namespace app {

struct BeatEstimate {
    double bpm = 0;
    double offset = 0;  // start of the first bar, in seconds
    double sure = 0;    // confidence from 0 to 1
};

// Expects one channel at `speech_rate`. Returns nothing if there is no beat or less than four seconds of
// sound.
std::optional<BeatEstimate> detect_beats(std::span<const int16_t> samples);

}  // namespace app
