// Plans a piece of music: sections that build up and calm down, and a chord for each bar.
#pragma once

#include "editor_synth/moods.h"

namespace app {

enum class SectionKind : uint8_t { Intro = 1, Build, Main, Peak };  // from quiet to strong

struct BarPlan {
    size_t section = 0, bar = 0, section_bars = 0;  // `bar` counts within its section
    ChordStep chord;
    SectionKind kind;
    bool other = false;  // uses the mood's second chord progression
    bool fill = false;   // leads into a stronger section or to the end
};
std::vector<BarPlan> plan_bars(size_t bars, const MoodStyle& style);

// Returns the notes of a chord on `pitch`, arranged closely above `base`.
std::vector<int> voice_chord(int pitch, std::span<const int> intervals, int base);

// Returns the remainder, which is never negative.
constexpr int wrap(int value, int size) {
    return (value % size + size) % size;
}
// Returns the lowest note with that name from `base` on.
constexpr int note_above(int base, int pitch) {
    return base + wrap(pitch - base, 12);
}

}  // namespace app
