// Simulations move in fixed steps, so that a frame shows the same whichever frames were seen before it.
#pragma once

#include "stage-sim/error.h"

namespace stage {

constexpr double sim_steps_per_second = 120;
constexpr double max_sim_time = 35791394.11666667;  // its step is the last but one that 32 bits hold

inline double step_time(uint32_t step) {
    return step / sim_steps_per_second;
}

// The last step that isn't after the time.
Result<uint32_t, SimError> sim_step_at(double time);

}  // namespace stage
