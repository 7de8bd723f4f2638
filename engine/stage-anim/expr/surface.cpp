/*
 * Turns a short arithmetic formula into postfix steps and evaluates them on a fixed stack. A
 * recursive parser consumes the text from the front and emits each operator after its operands, so
 * evaluation is a single loop without recursion. Parsing limits the text length, the nesting and
 * the number of steps. The evaluation checks none of these again: it relies on the step limit and
 * on operands coming before their operator, so its input must come from the parser.
 */
#include "stage-anim/expr/surface.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "base/text/number_text.h"

namespace stage {
namespace {

constexpr size_t max_length = 512;
constexpr size_t max_steps = 128;  // gives the evaluation a stack of fixed size
// Bounds the recursion of the parser, and so its use of the call stack.
constexpr int max_depth = 32;

using Done = Result<void, SurfaceExprError>;

std::unexpected<SurfaceExprError> refuse(std::string_view message) {
    return fail(SurfaceExprError{message});
}

struct Operator {
    char sign;
    int precedence;
    SurfaceStep step;
};
constexpr Operator operators[] = {
    {'+', 1, SurfaceStep::Add},
    {'-', 1, SurfaceStep::Subtract},
    {'*', 2, SurfaceStep::Multiply},
    {'/', 2, SurfaceStep::Divide},
};

struct Word {
    std::string_view name;
    SurfaceStep step;
    bool function;
};
// take() matches a prefix and doesn't look for the end of a word. With "t" before "tan", the text
// "tan(u)" would lose its t and fail at "an(u)".
constexpr Word words[] = {
    {"u", SurfaceStep::U, false},    {"v", SurfaceStep::V, false},
    {"tan", SurfaceStep::Tan, true}, {"t", SurfaceStep::T, false},  // after "tan"
    {"sin", SurfaceStep::Sin, true}, {"cos", SurfaceStep::Cos, true},
};

class Parser {
  public:
    explicit Parser(std::string_view text) : rest_(text) {}

    Result<SurfaceExpr, SurfaceExprError> parse() {
        TRY(expression(0, 0));
        skip_space();
        if (!rest_.empty()) return refuse("식 끝에 알 수 없는 문자가 있다");
        return std::move(steps_);
    }

  private:
    // Parses operators of at least the given precedence. For 2-3-4 the right side of the first
    // minus is parsed with minimum 2, so it ends before the second minus. The steps become 2 3 - 4
    // -, which gives -5. Without the + 1 the result would be 2-(3-4) = 3.
    Done expression(int min_precedence, int depth) {
        TRY(operand(depth));
        while (const Operator* found = next_operator(min_precedence)) {
            rest_.remove_prefix(1);
            TRY(expression(found->precedence + 1, depth + 1));
            TRY(emit({found->step}));
        }
        return {};
    }

    // A sign applies to the operand alone, before any binary operator: -u*v becomes u, Negate, v,
    // Multiply. Each sign goes one level deeper, so 32 of them pass and 33 are refused.
    Done operand(int depth) {
        if (depth > max_depth) return refuse("식이 너무 깊다");
        if (take("-")) {
            TRY(operand(depth + 1));
            return emit({SurfaceStep::Negate});
        }
        if (take("+")) return operand(depth + 1);
        for (const Word& word : words) {
            if (!take(word.name)) continue;
            if (!word.function) return emit({word.step});
            if (!take("(")) return refuse("삼각함수에 괄호가 필요하다");
            TRY(closed_expression(depth));
            return emit({word.step});
        }
        if (take("(")) return closed_expression(depth);
        return number();
    }

    Done closed_expression(int depth) {
        TRY(expression(0, depth + 1));
        if (!take(")")) return refuse("식에 닫는 괄호가 없다");
        return {};
    }

    Done number() {
        // An exponent isn't part of a number here: 1e5 is read as 1, and parse() then refuses the
        // remaining e5.
        std::string_view digits = rest_.substr(0, rest_.find_first_not_of("0123456789."));
        bool has_digit = digits.find_first_not_of('.') != digits.npos;
        if (!has_digit || std::ranges::count(digits, '.') > 1)
            return refuse("식에는 숫자, u v t, 사칙연산, sin cos tan만 쓸 수 있다");
        std::optional<double> value = parse_number(digits);
        if (!value) return refuse("식의 숫자가 너무 크다");
        rest_.remove_prefix(digits.size());
        return emit({SurfaceStep::Number, *value});
    }

    Done emit(SurfaceOp op) {
        if (steps_.size() == max_steps) return refuse("식은 연산과 값을 합쳐 128개까지 허용한다");
        steps_.push_back(op);
        return {};
    }

    const Operator* next_operator(int min_precedence) {
        skip_space();
        if (rest_.empty()) return nullptr;
        // An operator that binds too weakly stays in the text for an outer call. In 2*3+4 the call
        // that reads 3 has minimum 3, so it leaves the plus to the call that read 2.
        for (const Operator& op : operators)
            if (op.sign == rest_[0]) return op.precedence >= min_precedence ? &op : nullptr;
        return nullptr;
    }

    bool take(std::string_view token) {
        skip_space();
        if (!rest_.starts_with(token)) return false;
        rest_.remove_prefix(token.size());
        return true;
    }

    // If only spaces are left, the search returns npos. The minimum turns that into the full size,
    // which remove_prefix accepts.
    void skip_space() { rest_.remove_prefix(std::min(rest_.find_first_not_of(" \t\n\v\f\r"), rest_.size())); }

    std::string_view rest_;
    SurfaceExpr steps_;
};

}  // namespace

std::string_view fmt_surface_expr_error(const SurfaceExprError& error) {
    return error.message;
}

Result<SurfaceExpr, SurfaceExprError> parse_surface_expression(std::string_view text) {
    // The parameter is unsigned because a plain char may be signed: bytes from 128 up would then
    // be negative and pass the test.
    bool ascii = std::ranges::all_of(text, [](unsigned char c) { return c < 128; });
    if (text.size() > max_length || !ascii) return refuse("식은 ASCII 512바이트까지 허용한다");
    return Parser(text).parse();
}

Result<double, SurfaceExprError> eval_surface_expression(const SurfaceExpr& expr, double u, double v,
                                                         double t) {
    // Each step adds at most one value, so max_steps places plus the unused first one are enough.
    // The zero in the first place is also the result of an empty list.
    std::array<double, max_steps + 1> stack;
    double* top = stack.data();  // the latest value; the first place stays unused
    *top = 0;
    for (const SurfaceOp& op : expr) {
        // Depends on the order of the enum: the steps from Add on take two values. The pop leaves
        // the left operand at *top and the right one just above it, at top[1]. A new step with one
        // operand must be declared before Add.
        if (op.step >= SurfaceStep::Add) --top;
        switch (op.step) {
            case SurfaceStep::Number:
                *++top = op.number;
                break;
            case SurfaceStep::U:
                *++top = u;
                break;
            case SurfaceStep::V:
                *++top = v;
                break;
            case SurfaceStep::T:
                *++top = t;
                break;
            case SurfaceStep::Negate:
                *top = -*top;
                break;
            case SurfaceStep::Sin:
                *top = std::sin(*top);
                break;
            case SurfaceStep::Cos:
                *top = std::cos(*top);
                break;
            case SurfaceStep::Tan:
                *top = std::tan(*top);
                break;
            case SurfaceStep::Add:
                *top += top[1];
                break;
            case SurfaceStep::Subtract:
                *top -= top[1];
                break;
            case SurfaceStep::Multiply:
                *top *= top[1];
                break;
            case SurfaceStep::Divide:
                *top /= top[1];
                break;
        }
        // Tested after every step, because a later one could hide the problem: 1/(1/0) would
        // otherwise end as a plain 0.
        if (!std::isfinite(*top)) return refuse("식에서 0으로 나눴거나 계산 범위를 넘었다");
    }
    return *top;
}

}  // namespace stage
