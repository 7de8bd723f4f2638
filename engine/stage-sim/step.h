// Simulations advance in fixed steps, so that a frame always looks the same, whichever frames were shown
// before.
#pragma once

#include "stage-sim/error.h"

namespace stage {

constexpr double sim_steps_per_second = 120;
constexpr double max_sim_time = 35791394.11666667;  // the second-to-last step that 32 bits can count

inline double step_time(uint32_t step) {
    return step / sim_steps_per_second;
}

// The last step that isn't after this time.
Result<uint32_t, SimError> sim_step_at(double time);

}  // namespace stage
