// Chooses what is played in a bar.
#pragma once

#include "editor_synth/bars.h"

namespace app {

void sequence_bar(SynthState& state, Mood mood, const BarPlan& plan);

}  // namespace app
