// Reasons why an effect can't be drawn.
#pragma once

#include <string>
#include <variant>
#include <vector>

#include "stage-core/value/prop_def.h"

namespace stage {

struct EffectError {
    struct UnknownKind {
        std::string node, kind;
    };
    struct Prop {
        std::string node;
        ValueError error;
    };
    struct BadChoice {
        std::string node, prop, value;
        std::vector<std::string> choices;
    };
    struct MissingInput {
        std::string node, input;
    };
    struct Invalid {
        std::string message;
    };
    struct Shader {
        std::string reason;
    };  // in a shader written by a user
    struct TooLarge {
        uint64_t width, height;
        uint32_t max;
    };
    struct Gpu {
        std::string message;
        bool validation = false;  // it was given something wrong, and would refuse it again
    };

    std::variant<UnknownKind, Prop, BadChoice, MissingInput, Invalid, Shader, TooLarge, Gpu> what;

    template <class Why>
    requires std::constructible_from<decltype(what), Why> EffectError(Why why) : what(std::move(why)) {}
};
std::string fmt_effect_error(const EffectError& error);

}  // namespace stage
