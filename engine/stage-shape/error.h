// Errors in shapes.
#pragma once

#include <string>
#include <string_view>
#include <variant>

#include "stage-core/part/node.h"

namespace stage {

struct ShapeError {
    struct Part {
        std::string text;
    };  // see fmt_part_issue
    struct ExpressionPoint {
        size_t index;
        std::string text;
    };
    struct Input {
        std::string text;
    };

    std::variant<PartPropError, Part, ExpressionPoint, Input> what;

    // A plain text becomes an Input, so TRY can pass on the errors of path limits unchanged.
    ShapeError(std::string_view input);
    ShapeError(const char* input) : ShapeError(std::string_view(input)) {}
    ShapeError(PartPropError error);
    ShapeError(Part error);
    ShapeError(ExpressionPoint error);
};

// The text that users see.
std::string fmt_shape_part_error(const ShapeError& error);

// A Part error, which names the part at fault: "id (kind): message".
ShapeError fmt_part_issue(const PartNode& part, std::string_view message);

}  // namespace stage
