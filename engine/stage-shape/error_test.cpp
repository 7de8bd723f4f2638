/*
 * Compares complete error texts for a part, an expression point and a plain string, which converts
 * to an input error without naming the type.
 */
#include "stage-shape/error.h"

#include <gmock/gmock.h>

namespace stage {
namespace {

TEST(ShapeError, Texts) {
    const PartNode part{"p7", "shape_trim", true, {}, {}};
    const std::pair<ShapeError, const char*> cases[] = {
        {fmt_part_issue(part, "경로 연산이 아니다"), "도형 부품 오류: p7 (shape_trim): 경로 연산이 아니다"},
        {ShapeError::ExpressionPoint{3, "0으로 나눔"}, "식 경로의 3번 점: 0으로 나눔"},
        {"불투명도", "도형 입력 오류: 불투명도"},
    };
    for (const auto& [error, text] : cases) EXPECT_EQ(fmt_shape_part_error(error), text);
}

}  // namespace
}  // namespace stage
