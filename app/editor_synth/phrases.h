// Plays whole bars of one instrument.
#pragma once

#include "editor_synth/bars.h"

namespace app {

// `steps` has sixteen characters: 'x' is a full hit, 'o' a softer one, 'g' a very soft one, and everything
// else a rest.
void play_step_pattern(SynthState& state, Instrument instrument, int pitch, std::string_view steps,
                       float velocity, float pan = 0);

struct MelodyLine {
    Instrument instrument;
    int base;  // the lowest notes are around here
    float velocity;
    std::string_view rhythm, answer;
};
// Invents a melody that is always the same for the same bar, and uses notes of the chord on strong beats.
void play_melody_line(SynthState& state, int key, bool minor, const BarPlan& plan, const MelodyLine& line);

// Adds closed hats in the last beat, which get louder.
void play_hat_roll(size_t hits, SynthState& state, size_t divisor);

}  // namespace app
