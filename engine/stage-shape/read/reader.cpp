/*
 * Turns the text settings for fill rule and line join into enum values through read_choice, where
 * an unlisted name becomes an error of the part, and words the error for a child in the wrong
 * place.
 */
#include "stage-shape/read/reader.h"

#include "base/message.h"

namespace stage {

Result<FillRule, ShapeError> read_fill_rule(const PartNode& part) {
    constexpr Choice<FillRule> rules[] = {{"non_zero", FillRule::NonZero}, {"even_odd", FillRule::EvenOdd}};
    return read_choice(part, "rule", rules, "채움 규칙");
}

Result<Join, ShapeError> read_join(const PartNode& part) {
    constexpr Choice<Join> joins[] = {{"miter", Join::Miter}, {"round", Join::Round}, {"bevel", Join::Bevel}};
    return read_choice(part, "join", joins, "이음 모양");
}

ShapeError unwanted_child(const PartNode& parent, const PartNode& child) {
    return fmt_part_issue(child, fill("{}의 자식으로 쓸 수 없다", parent.kind));
}

}  // namespace stage
