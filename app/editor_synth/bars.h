// How a piece of music is laid out: sections that grow and calm down, and a chord for each bar.
#pragma once

#include "editor_synth/moods.h"

namespace app {

enum class SectionKind : uint8_t { Intro = 1, Build, Main, Peak };  // the stronger the later

struct BarPlan {
    size_t section = 0, bar = 0, section_bars = 0;  // the bar counts within its section
    ChordStep chord;
    SectionKind kind;
    bool other = false;  // plays the mood's other chords
    bool fill = false;   // leads into something stronger, or to the end
};
std::vector<BarPlan> plan_bars(size_t bars, const MoodStyle& style);

// The notes of a chord over `pitch`, close together above `base`.
std::vector<int> voice_chord(int pitch, std::span<const int> intervals, int base);

// The remainder that is never negative.
constexpr int wrap(int value, int size) {
    return (value % size + size) % size;
}
// The lowest note of that name from `base` on.
constexpr int note_above(int base, int pitch) {
    return base + wrap(pitch - base, 12);
}

}  // namespace app
