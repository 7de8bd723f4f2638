/*
 * Computes the number of a parsed expression by walking its nodes recursively from the root,
 * following `first` and `next` to the operands. Plain doubles are passed back up, while a failure
 * is stored on the side in error_ and 0 takes its place. Only run() looks at error_ at the end and
 * turns it into a failed result, so the number computed after an error is never seen.
 */
#include <array>
#include <cmath>
#include <numbers>

#include "stage-anim/expr/expr.h"
#include "stage-anim/expr/functions.h"

namespace stage {
namespace {

// Keeps the first error and goes on with any number: evaluating has no side effects, and plain numbers are
// much faster to pass around than results.
class Evaluation {
  public:
    Evaluation(const AnimExpr& expr, const ExprEnv& env) : expr_(expr), env_(env) {}

    Result<double, AnimError> run() {
        double value = eval(expr_.nodes[expr_.root]);
        if (error_) return fail(*std::move(error_));
        return value;
    }

  private:
    double eval(const ExprNode& node) {
        // Operands are evaluated only when these are called. That lets &&, || and ?: skip a side
        // along with its errors: "0 && wiggle(1, 1, 0)" is 0 although that wiggle would fail.
        auto first = [&] { return eval(expr_.nodes[node.first]); };
        auto second = [&] { return eval(after(expr_.nodes[node.first])); };
        switch (node.op) {
            case ExprOp::Number:
                return node.number;
            case ExprOp::Time:
                return env_.t;
            case ExprOp::Frame:
                // The tolerance keeps a time just below a frame's start from falling into the
                // frame before: 0.9999999 s at 30 fps is 29.999997 frames, which must give 30 and
                // not 29.
                return std::floor((env_.t + key_time_tolerance) * env_.fps);
            case ExprOp::Fps:
                return env_.fps;
            case ExprOp::Value:
                return env_.value;
            case ExprOp::Pi:
                return std::numbers::pi;
            case ExprOp::Input:
                return input(node.index, env_.t);
            case ExprOp::ValueAt:
                return value_at(node.index, first());
            case ExprOp::Negate:
                return -first();
            case ExprOp::Not:
                // NaN is unequal to 0 and so counts as true, here and in the conditions below:
                // !NaN is 0, and "sqrt(-1) ? 5 : 6" is 5.
                return first() == 0;
            case ExprOp::And:
                return first() != 0 && second() != 0;
            case ExprOp::Or:
                return first() != 0 || second() != 0;
            case ExprOp::Choose:
                return first() != 0 ? second() : eval(after(after(expr_.nodes[node.first])));
            case ExprOp::Call:
                return call(node);
            default:
                break;
        }
        // The left side is evaluated first, so if both sides fail, its error is the one reported.
        double a = first(), b = second();
        switch (node.op) {
            case ExprOp::Add:
                return a + b;
            case ExprOp::Subtract:
                return a - b;
            case ExprOp::Multiply:
                return a * b;
            case ExprOp::Divide:
                // Dividing by zero is no error; it gives an infinity or NaN, which the caller
                // receives.
                return a / b;
            case ExprOp::Remainder:
                // The result has the sign of a: -7 % 3 is -1, whereas the function mod(-7, 3)
                // gives 2.
                return std::fmod(a, b);
            case ExprOp::Less:
                return a < b;
            case ExprOp::LessEqual:
                return a <= b;
            case ExprOp::Greater:
                return a > b;
            case ExprOp::GreaterEqual:
                return a >= b;
            case ExprOp::Equal:
                return a == b;
            default:
                return a != b;
        }
    }

    double call(const ExprNode& node) {
        // Left uninitialized, as a function gets only the first `count` entries. The parser
        // accepts no call with more arguments than fit.
        std::array<double, max_expr_args> args;
        size_t count = 0;
        for (uint16_t at = node.first; at != ExprNode::none; at = expr_.nodes[at].next) {
            args[count++] = eval(expr_.nodes[at]);
        }
        return expr_function(node.function)
            .apply({args.data(), count, env_.t, node.index, expr_.seed, error_});
    }

    double value_at(uint32_t position, double time) {
        if (std::isfinite(time)) return input(position, time);
        // A source is never asked for a time that is infinite or NaN. An earlier error is kept.
        if (!error_) error_.emplace(AnimError::BadTime{time});
        return 0;
    }

    double input(uint32_t position, double time) {
        // Once something has failed, no source is called again, so the assignment below cannot
        // replace the first error.
        if (error_) return 0;
        // Dereferences env_.inputs, so the caller must set it for an expression that reads inputs.
        // The node holds a position, which is translated to an ID here.
        Result<double, AnimError> value = (*env_.inputs)(expr_.inputs[position], time);
        if (value) return *value;
        error_ = value.error();
        return 0;
    }

    const ExprNode& after(const ExprNode& node) const { return expr_.nodes[node.next]; }

    const AnimExpr& expr_;
    const ExprEnv& env_;
    std::optional<AnimError> error_;
};

}  // namespace

Result<double, AnimError> eval_anim_expr(const AnimExpr& expr, const ExprEnv& env) {
    return Evaluation(expr, env).run();
}

}  // namespace stage
