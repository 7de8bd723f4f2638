#include "stage-sim/step.h"

namespace stage {

Result<uint32_t, SimError> sim_step_at(double time) {
    if (!(time >= 0 && time <= max_sim_time)) return sim_fail("시각이 고정 간격 범위를 벗어났다");
    uint32_t step = uint32_t(time * sim_steps_per_second);
    // Corrects rounding errors: 123 / 120 seconds times 120 is slightly less than 123.
    if (time < step_time(step)) return step - 1;
    if (time >= step_time(step + 1)) return step + 1;
    return step;
}

}  // namespace stage
