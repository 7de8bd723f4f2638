// The formulas that a number can be given by: value + 20 * sin(2 * pi * t).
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

// A node's operands stand before it in the list and are chained: `first`, then each one's `next`.
struct ExprNode {
    static constexpr uint16_t none = 0xffff;

    ExprOp op;
    uint8_t function = 0;  // of a Call: its row in the table of functions
    uint16_t first = none, next = none;
    uint32_t index =
        0;  // of a Call: its place among the calls that draw random numbers; else the input's position
    double number = 0;
};

struct AnimExpr {
    std::vector<uint64_t> inputs;  // the ids behind the positions of input nodes
    std::vector<ExprNode> nodes;
    uint16_t root = 0;
    uint64_t seed = 0x5b21f68ffa77f14c;  // of noise, wiggle and random
};

// `input_names` are the names that the text may use besides the variables; their ids are their positions.
Result<AnimExpr, MotionError> parse_anim_expr(std::string_view text,
                                              std::span<const std::string_view> input_names = {});

// The value of an input at a time.
using ExprInputs = std::function<Result<double, AnimError>(uint64_t id, double time)>;

struct ExprEnv {
    const ExprInputs* inputs = nullptr;  // needed only when the expression has inputs
    double t = 0;                        // seconds
    double fps = 0;
    double value = 0;
};

// The result may be infinite or NaN: the caller decides what that means.
Result<double, AnimError> eval_anim_expr(const AnimExpr& expr, const ExprEnv& env);

}  // namespace stage
