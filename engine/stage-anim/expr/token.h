// Splits the text of an expression into tokens.
#pragma once

#include <string_view>
#include <vector>

#include "stage-anim/error.h"

namespace stage {

struct ExprToken {
    enum class Kind : uint8_t { Number, Name, Operator, End };
    Kind kind;
    std::string_view text;
    size_t at;  // position of its first byte
    double number = 0;

    bool is(std::string_view sign) const { return kind == Kind::Operator && text == sign; }
};

// The last token is always an End.
Result<std::vector<ExprToken>, MotionError> read_expr_tokens(std::string_view text);

}  // namespace stage
