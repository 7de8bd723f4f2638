/*
 * Builds shape errors and turns them into text. Each constructor stores its argument as one
 * alternative of the variant, and a visitor later picks the wording for it.
 */
#include "stage-shape/error.h"

#include "base/message.h"

namespace stage {

ShapeError::ShapeError(std::string_view input) : what(Input{std::string(input)}) {}
ShapeError::ShapeError(PartPropError error) : what(std::move(error)) {}
ShapeError::ShapeError(Part error) : what(std::move(error)) {}
ShapeError::ShapeError(ExpressionPoint error) : what(std::move(error)) {}

namespace {

// Needs an overload for each alternative of the variant; std::visit doesn't compile without it.
// Errors of part properties keep their own text, while the others get a prefix here.
struct Text {
    std::string operator()(const PartPropError& error) const { return fmt_part_prop_error(error); }
    std::string operator()(const ShapeError::Part& error) const {
        return fill("도형 부품 오류: {}", error.text);
    }
    std::string operator()(const ShapeError::ExpressionPoint& error) const {
        return fill("식 경로의 {}번 점: {}", error.index, error.text);
    }
    std::string operator()(const ShapeError::Input& error) const {
        return fill("도형 입력 오류: {}", error.text);
    }
};

}  // namespace

std::string fmt_shape_part_error(const ShapeError& error) {
    return std::visit(Text{}, error.what);
}

ShapeError fmt_part_issue(const PartNode& part, std::string_view message) {
    // The prefix for part errors is added only when the error is formatted, so `message` shouldn't
    // contain it.
    return ShapeError::Part{fill("{} ({}): {}", part.id, part.kind, message)};
}

}  // namespace stage
