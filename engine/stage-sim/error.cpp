/*
 * Turns a simulation error into text: match picks the handler for the alternative that the error
 * holds, and GPU and sample failures get a Korean prefix.
 */
#include "stage-sim/error.h"

#include "base/match.h"
#include "base/message.h"

namespace stage {

std::string fmt_sim_error(const SimError& error) {
    using E = SimError;
    return match(
        error.what,  //
        [](const PartPropError& e) { return fmt_part_prop_error(e); },
        [](const E::Message& e) { return std::string(e.text); },
        [](const E::Gpu& e) { return fill("GPU 조각 처리 실패: {}", e.text); },
        [](const E::Sample& e) { return fill("표본 계산 실패: {}", e.text); },
        [](const E::Other& e) { return e.text; });
}

}  // namespace stage
