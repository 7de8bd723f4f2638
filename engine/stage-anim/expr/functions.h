// The functions that an expression can call.
#pragma once

#include <optional>
#include <string_view>

#include "stage-anim/error.h"

namespace stage {

struct ExprCall {
    const double* args;
    size_t count;
    double t;
    uint64_t site;  // tells the calls of one expression apart that draw random numbers
    uint64_t seed;
    std::optional<AnimError>& error;  // where a function that can fail says why
};

struct ExprFunction {
    std::string_view name;
    uint16_t counts;  // bit n: it takes n arguments
    double (*apply)(const ExprCall& call);
    bool random = false;

    bool takes(size_t count) const { return count < 16 && (counts >> count & 1); }
};

constexpr size_t max_expr_args = 8;

// The row of a function, or nothing.
std::optional<uint8_t> find_expr_function(std::string_view name);
const ExprFunction& expr_function(uint8_t row);

}  // namespace stage
