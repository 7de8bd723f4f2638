/*
 * Checks the tables of this library against the rules that they keep, and the exact words of the
 * errors. The registry tests read the real registry, then feed altered copies of one small kind to
 * `index_part_kinds`. The others look up effects, layer properties and cloud generators and
 * compare names, order and ranges. Reordering a tested table or rewording a message means changing
 * the expected values here.
 */
#include <gmock/gmock.h>

#include <algorithm>

#include "stage-kinds/clouds.h"
#include "stage-kinds/effects.h"
#include "stage-kinds/layer_props.h"
#include "stage-kinds/registry.h"
#include "stage-kinds/rows.h"

namespace stage {
namespace {

using namespace rows;
using testing::ElementsAre;

// Keeps the order of the rows, so that the tests can compare it along with the names.
std::vector<std::string_view> names_of(std::span<const PropDef> props) {
    std::vector<std::string_view> names;
    for (const PropDef& prop : props) names.push_back(prop.name);
    return names;
}

TEST(Registry, HoldsEveryKindWithItsPorts) {
    const auto registry = part_kind_registry();
    ASSERT_TRUE(registry) << registry.error();
    for (const EffectDef& effect : all_effect_defs())
        EXPECT_TRUE(find_part_kind(**registry, effect.kind)) << effect.kind;
    // The results hold pointers, so equal means the same registry and not an equal copy.
    EXPECT_EQ(part_kind_registry(), registry) << "it is built once";

    const auto props = [&](std::string_view kind) {
        return names_of(find_part_kind(**registry, kind)->props);
    };
    // The ports follow a kind's own rows. sim_dot has no rows of its own, which leaves just the
    // two ports.
    EXPECT_THAT(props("sim_dot"), ElementsAre("input_a", "output_route"));
    EXPECT_THAT(props("mosaic"), ElementsAre("block_size", "node_key", "input_a", "output_route"));
    // input_b is added after output_route, and only for effects that read the backdrop.
    EXPECT_EQ(props("backdrop_blur").back(), "input_b");
    EXPECT_EQ(props("shape_repeat").back(), "above");
    EXPECT_EQ(find_part_kind(**registry, "Shape"), nullptr);
}

TEST(Registry, NamesTheFirstFaultOfATable) {
    const PartKindDef good = placed({leaf("a_1", "이름", flag("x.y", "값"))}, "masks", {"text"}).front();
    // Each case changes its own copy, so that no fault carries over to the next case.
    const auto with = [&](auto change) {
        PartKindDef kind = good;
        change(kind);
        return kind;
    };
    const struct {
        PartKindDef kind;
        std::string message;
    } cases[] = {
        {with([](auto& k) { k.name = "a.b"; }), "\"a.b\": 종류 이름에 쓸 수 없는 글자가 있다"},
        {with([](auto& k) { k.name = ""; }), "\"\": 종류 이름에 쓸 수 없는 글자가 있다"},
        {with([](auto& k) { k.label = ""; }), "a_1: 설명(label)이 비어 있다"},
        {with([](auto& k) { k.lists = {}; }), "a_1: 넣을 수 있는 목록(lists)이 없다"},
        {with([](auto& k) {
             // The known "masks" is passed over, and the message quotes the first name that isn't
             // known.
             k.lists = {"masks", "mask"};
         }),
         "a_1: 모르는 목록 \"mask\". effects, shapes, masks, animators, modifiers 가운데 하나다"},
        {with([](auto& k) { k.layers = {"video"}; }),
         "a_1: 모르는 레이어 종류 \"video\". shape, text, media, group, artboard, solid, cloud 가운데 "
         "하나다"},
        {with([](auto& k) { k.props.push_back(flag("x.y", "값")); }), "a_1: 속성 이름이 겹친다: x.y"},
        {with([](auto& k) { k.props[0].label = ""; }), "a_1: x.y: 설명(label)이 비어 있다"},
        {with([](auto& k) { k.props[0].name = "x..y"; }), "a_1: \"x..y\": 이름에 쓸 수 없는 글자가 있다"},
        {with([](auto& k) {
             // The property is a flag, so a range is an error. The text comes from
             // `check_prop_def`, with the kind's name put in front.
             k.props[0].range = PropRange{0, 1};
         }),
         "a_1: x.y: 숫자가 아닌 속성에는 범위를 두지 않는다"},
        {good, "종류 이름이 겹친다: a_1"},
    };
    for (const auto& [kind, message] : cases) {
        // Most cases share the name a_1 with `good` and still get their own message, because a
        // kind is checked before its name is compared with the earlier ones. Only the last case,
        // an unchanged copy, gets as far as the duplicate name.
        const auto built = index_part_kinds({good, kind});
        ASSERT_FALSE(built) << message;
        EXPECT_EQ(built.error(), message);
    }
    EXPECT_TRUE(index_part_kinds({good}));
}

TEST(Effects, StandInOrderWithSettingsThatTheirParametersTake) {
    const auto catalogue = catalogue_effect_defs();
    EXPECT_TRUE(std::ranges::is_sorted(catalogue, {}, &EffectDef::kind));
    for (const EffectDef& effect : catalogue) {
        // A failed ASSERT leaves only this lambda, so the other settings of the effect are still
        // checked.
        const auto check = [&](const EffectSettings& settings, std::string_view where) {
            for (const auto& [name, value] : settings) {
                const PropDef* def = find_prop_def_in_list(effect.props, name);
                ASSERT_TRUE(def) << effect.kind << " " << where << " " << name;
                EXPECT_TRUE(check_prop_value(*def, value)) << effect.kind << " " << where << " " << name;
            }
        };
        for (const EffectPreset& preset : effect.presets) check(preset.settings, preset.name);
        for (const EffectSettings& settings : effect.neutral_settings) check(settings, "neutral");
        // Without these two, an effect that has no settings would pass the loops above with
        // nothing checked.
        EXPECT_FALSE(effect.presets.empty()) << effect.kind;
        EXPECT_FALSE(effect.neutral_settings.empty()) << effect.kind;
    }
}

TEST(LayerProps, DependOnTheLayer) {
    const auto range = [](LayerType type) { return find_layer_prop_def(type, "size.width")->range; };
    EXPECT_EQ(range(LayerType::Shape), (PropRange{0, 100000}));
    EXPECT_EQ(range(LayerType::Solid), (PropRange{1, 16384}));
    for (LayerType type : {LayerType::Group, LayerType::Artboard, LayerType::Cloud}) {
        EXPECT_EQ(find_layer_prop_def(type, "size.width"), nullptr);
        EXPECT_EQ(names_of(layer_prop_defs(type)), names_of(layer_prop_defs(LayerType::Group)));
    }
    for (LayerType type : listed_layer_types)
        for (const PropDef& prop : layer_prop_defs(type)) EXPECT_TRUE(check_prop_def(prop)) << prop.name;

    // Shapes and solids have a fill.color too, with other labels. This label shows that the row
    // was copied from the text table.
    const PropDef* color = find_prop_def_in_list(text_style_prop_defs(), "fill.color");
    ASSERT_TRUE(color);
    EXPECT_EQ(color->label, "글자 색");
}

TEST(Clouds, GeneratorsHaveTheNumbersOfTheirLayout) {
    const auto params = [](std::string_view name) { return names_of((*find_cloud_generator(name))->params); };
    EXPECT_THAT(params("scatter"), ElementsAre("size", "brightness", "radius", "count", "seed"));
    EXPECT_THAT(params("helix"),
                ElementsAre("size", "brightness", "width", "radius", "count", "turns", "height"));
    EXPECT_THAT(params("sphere"), ElementsAre("size", "brightness", "width", "columns", "rows", "radius"));
    EXPECT_EQ(find_cloud_generator("cloud_sphere").error(), "알 수 없는 생성기 cloud_sphere");
    EXPECT_EQ(cloud_generator_short_name("cloud_sphere"), "sphere");
}

TEST(Clouds, ReportTheFirstBadPropertyByName) {
    // The kind of the part below is written by hand, so entry 1 of the table has to stay the
    // sphere.
    const PartKindDef& sphere = build_cloud_part_kinds()[1];
    PartNode part{.id = "s", .kind = "cloud_sphere", .enabled = true, .props = {}, .children = {}};
    // Both properties are bad. size is set first, but radius2 comes first by name, and the error
    // is about that one.
    part.props["size"] = -1.0;
    part.props["radius2"] = 1.0;
    EXPECT_EQ(check_cloud_part_props(part, sphere.props).error(), "cloud_sphere에 radius2 속성이 없다");
    part.props.erase("radius2");
    EXPECT_FALSE(check_cloud_part_props(part, sphere.props));
    part.props["size"] = 3.0;
    EXPECT_TRUE(check_cloud_part_props(part, sphere.props));

    // The part has only size. Reading just the first row gives its 3, while reading all rows
    // fails, although the check above accepts the part.
    const auto size = std::span(sphere.props).first(1);
    EXPECT_EQ(read_generator_numbers(part, size)->front().value, 3);
    EXPECT_FALSE(read_generator_numbers(part, sphere.props));
}

}  // namespace
}  // namespace stage
