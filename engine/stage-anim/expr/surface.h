// Formulas for a surface of points: x, y and z, computed from u, v and t.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "base/result.h"

namespace stage {

enum class SurfaceStep : uint8_t { Number, U, V, T, Negate, Sin, Cos, Tan, Add, Subtract, Multiply, Divide };

struct SurfaceOp {
    SurfaceStep step;
    double number = 0;  // only for a Number
    bool operator==(const SurfaceOp&) const = default;
};
using SurfaceExpr = std::vector<SurfaceOp>;  // in postfix order

struct SurfaceExprError {
    std::string_view message;  // must be a literal
};
std::string_view fmt_surface_expr_error(const SurfaceExprError& error);

Result<SurfaceExpr, SurfaceExprError> parse_surface_expression(std::string_view text);
Result<double, SurfaceExprError> eval_surface_expression(const SurfaceExpr& expr, double u, double v,
                                                         double t);

}  // namespace stage
