// The moods of the built-in music: their names and their ingredients.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <string_view>

#include "editor_synth/notes.h"

namespace app {

struct ChordStep {
    int root;                       // semitones above the key
    std::array<int, 5> notes = {};  // above the root
    size_t count;

    constexpr ChordStep(int root, std::initializer_list<int> intervals)
        : root(root), count(intervals.size()) {
        std::ranges::copy(intervals, notes.begin());
    }
    constexpr std::span<const int> intervals() const { return {notes.data(), count}; }
};

struct MoodStyle {
    std::array<ChordStep, 4> main, other;  // four bars each
    ChordStep last, tonic;                 // for the last bar, and for what rings on after it
    int key;                               // 0 is C
    float swing, duck_depth, reverb_seconds, cutoff;
    Instrument lead;
    bool minor;
};

enum class Mood : uint8_t { Tech, Tension, Bright, Calm, Hype, Cinematic, Lofi, Corporate };

struct MoodSpec {
    std::string_view id, title, about;
    std::array<std::string_view, 6> tags;
    int bpm;
    MoodStyle style;
};
extern const std::array<MoodSpec, 8> moods;  // in the order of Mood
std::optional<Mood> find_mood(std::string_view id);

}  // namespace app
