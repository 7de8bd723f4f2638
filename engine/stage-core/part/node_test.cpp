/*
 * Checks that a built node has all properties of its kind, clamped or defaulted, and that unknown
 * names and wrong types are refused with the exact message. Both tests build on the same small
 * kind.
 */
#include "stage-core/part/node.h"

#include <gtest/gtest.h>

namespace stage {
namespace {

PartKindDef blur() {
    // size names no kind and relies on the default of PropDef being Number.
    return {.name = "blur",
            .label = {},
            .props = {{.name = "size", .default_value = 4.0, .range = PropRange{0, 10}},
                      {.name = "color", .kind = ValueKind::Color, .default_value = Rgba{}},
                      {.name = "on", .kind = ValueKind::Bool, .default_value = true}},
            .lists = {},
            .layers = {}};
}

TEST(PartNode, HoldsEveryPropertyOfItsKind) {
    // size and two color components are out of range; on is missing and must come from its
    // default.
    PropMap given = {{"size", 50.0}, {"color", Rgba{2, 0.5f, -1, 1}}};
    PartNode node = *build_part_node(blur(), "part-1", true, given, {});
    EXPECT_EQ(node.props.size(), 3u);
    EXPECT_EQ(part_prop_number(node, "size"), 10);
    EXPECT_EQ(part_prop_color(node, "color"), (Rgba{1, 0.5f, 0, 1}));
    EXPECT_EQ(part_prop_bool(node, "on"), true);
}

TEST(PartNode, RefusesWhatTheKindLacks) {
    auto error = [](PropMap given) {
        return fmt_part_prop_error(build_part_node(blur(), "part-1", true, given, {}).error());
    };
    EXPECT_EQ(error({{"width", 1.0}}), "part-1: blur 부품에는 width 속성이 없다");
    EXPECT_EQ(error({{"size", true}}), "part-1.size: 값이 참거짓인데 숫자을(를) 꺼내려 했다");

    // Built from an empty map, so on holds its default and fails by type, not by name.
    PartNode node = *build_part_node(blur(), "part-1", true, {}, {});
    EXPECT_EQ(fmt_part_prop_error(part_prop_number(node, "on").error()),
              "part-1.on: 값이 참거짓인데 숫자을(를) 꺼내려 했다");
    EXPECT_EQ(fmt_part_prop_error(part_prop_path(node).error()), "part-1: blur 부품에는 path 속성이 없다");
}

}  // namespace
}  // namespace stage
