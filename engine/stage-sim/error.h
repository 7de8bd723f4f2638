// The errors of simulations.
#pragma once

#include <string>
#include <variant>

#include "stage-core/part/node.h"

namespace stage {

struct SimError {
    struct Message {
        std::string_view text;  // must be a literal
    };
    struct Gpu {
        std::string text;
    };
    // The configuration for a step couldn't be made.
    struct Sample {
        std::string text;
    };
    struct Other {
        std::string text;
    };

    using What = std::variant<PartPropError, Message, Gpu, Sample, Other>;
    What what;

    SimError(What what) : what(std::move(what)) {}
    SimError(PartPropError error) : what(std::move(error)) {}
};
std::string fmt_sim_error(const SimError& error);

// Example: `return sim_fail("…");`
inline std::unexpected<SimError> sim_fail(std::string_view message) {
    return fail(SimError(SimError::Message{message}));
}

}  // namespace stage
