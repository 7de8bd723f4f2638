/*
 * Builds the table of mask kinds at the first call and returns the same one from then on. Both
 * kinds go into the "masks" list, but only the path can have children, and `not_offered` keeps the
 * feather point out of what `effect_groups` lists.
 */
#include "stage-kinds/masks.h"

#include "stage-kinds/rows.h"

namespace stage {

using namespace rows;

// With `max_mask_reach` at 512, a feather runs from 0 to 512 and the expansion from -512 to 512,
// where negative values shrink the mask.
const std::vector<PartKindDef>& mask_part_kinds() {
    // clang-format off: one row a line.
    static const std::vector<PartKindDef> kinds = placed(
        {
            parent("path_mask", "경로 마스크",
                   of_kind("path", "닫힌 경로", PathValue{.closed = true, .points = {}}),
                   choice("mode", "마스크 모드",
                          one_of<"add", "subtract", "intersect", "lighten", "darken", "difference", "none">),
                   choice("fill_rule", "채움 규칙", one_of<"non_zero", "even_odd">), flag("inverted", "반전"),
                   number("feather.x", "가로 페더", 0, Pixels, 0, max_mask_reach),
                   number("feather.y", "세로 페더", 0, Pixels, 0, max_mask_reach),
                   number("expansion", "확장", 0, Pixels, -max_mask_reach, max_mask_reach),
                   number("opacity", "불투명도", 1, Ratio, 0, 1)),
            not_offered(leaf("mask_feather_point", "마스크 페더 조절점",
                             number("position", "경로 위치", 0, Ratio, 0, 1),
                             number("scale.x", "가로 배율", 1, Ratio, 0, 1),
                             number("scale.y", "세로 배율", 1, Ratio, 0, 1))),
        },
        "masks");
    // clang-format on
    return kinds;
}

}  // namespace stage
