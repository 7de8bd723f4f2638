// Whole bars of one instrument.
#pragma once

#include "editor_synth/bars.h"

namespace app {

// Sixteen steps: 'x' is a full hit, 'o' a softer one, 'g' hardly one; all else is a rest.
void play_step_pattern(SynthState& state, Instrument instrument, int pitch, std::string_view steps,
                       float velocity, float pan = 0);

struct MelodyLine {
    Instrument instrument;
    int base;  // its lowest notes lie here
    float velocity;
    std::string_view rhythm, answer;
};
// Finds its own way, always the same one in the same bar, and meets the chord on strong beats.
void play_melody_line(SynthState& state, int key, bool minor, const BarPlan& plan, const MelodyLine& line);

// Closed hats in the last beat, louder and louder.
void play_hat_roll(size_t hits, SynthState& state, size_t divisor);

}  // namespace app
