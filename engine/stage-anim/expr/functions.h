// The functions that expressions can call.
#pragma once

#include <optional>
#include <string_view>

#include "stage-anim/error.h"

namespace stage {

struct ExprCall {
    const double* args;
    size_t count;
    double t;
    uint64_t site;  // distinguishes the calls in an expression that draw random numbers
    uint64_t seed;
    std::optional<AnimError>& error;  // set by functions that can fail
};

struct ExprFunction {
    std::string_view name;
    uint16_t counts;  // if bit n is set, it accepts n arguments
    double (*apply)(const ExprCall& call);
    bool random = false;

    bool takes(size_t count) const { return count < 16 && (counts >> count & 1); }
};

constexpr size_t max_expr_args = 8;

// The function's row in the table, or nothing.
std::optional<uint8_t> find_expr_function(std::string_view name);
const ExprFunction& expr_function(uint8_t row);

}  // namespace stage
