// Formulas that compute a number, such as value + 20 * sin(2 * pi * t).
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "stage-anim/error.h"

namespace stage {

enum class ExprOp : uint8_t {
    Number,
    Time,
    Frame,
    Fps,
    Value,
    Pi,
    Input,
    ValueAt,
    Negate,
    Not,
    Add,
    Subtract,
    Multiply,
    Divide,
    Remainder,
    Less,
    LessEqual,
    Greater,
    GreaterEqual,
    Equal,
    NotEqual,
    And,
    Or,
    Choose,  // condition ? a : b
    Call,
};

// A node's operands come before it in the list and are linked: `first`, then the `next` of each.
struct ExprNode {
    static constexpr uint16_t none = 0xffff;

    ExprOp op;
    uint8_t function = 0;  // for a Call: its row in the table of functions
    uint16_t first = none, next = none;
    uint32_t index =
        0;  // for a Call: its number among the calls that draw random numbers; else the input's position
    double number = 0;
};

struct AnimExpr {
    std::vector<uint64_t> inputs;  // the IDs of the inputs, by position
    std::vector<ExprNode> nodes;
    uint16_t root = 0;
    uint64_t seed = 0x5b21f68ffa77f14c;  // for noise, wiggle and random
};

// `input_names` are names that the text may use in addition to the variables; their IDs are their positions.
Result<AnimExpr, MotionError> parse_anim_expr(std::string_view text,
                                              std::span<const std::string_view> input_names = {});

// Returns the value of an input at a time.
using ExprInputs = std::function<Result<double, AnimError>(uint64_t id, double time)>;

struct ExprEnv {
    const ExprInputs* inputs = nullptr;  // only needed if the expression has inputs
    double t = 0;                        // seconds
    double fps = 0;
    double value = 0;
};

// The result may be infinite or NaN; what that means is up to the caller.
Result<double, AnimError> eval_anim_expr(const AnimExpr& expr, const ExprEnv& env);

}  // namespace stage
