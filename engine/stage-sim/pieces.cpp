/*
 * Reads the settings of the cards, shatter and hair effects from a part, with one independent
 * function for each. Values are stored as they were read, without checking ranges here, and layers
 * are only kept by name. The first property that can't be read ends the function with its error.
 */
#include "stage-sim/pieces.h"

#include <algorithm>

#include "stage-core/part/read_props.h"

namespace stage {

Result<CardsConfig, SimError> build_cards_config(const PartNode& part) {
    CardsConfig cards;
    TRY(read_part_props(part, {{"columns", &cards.columns},
                               {"rows", &cards.rows},
                               {"strength", &cards.strength},
                               {"offset", &cards.offset},
                               {"angles", &cards.angles},
                               {"scale", &cards.scale},
                               {"layer", &cards.layer}}));
    return cards;
}

Result<ShatterConfig, SimError> build_shatter_config(const PartNode& part) {
    constexpr std::string_view patterns[] = {"grid", "brick", "glass", "map"};  // in the order of Pattern
    ShatterConfig pieces;
    // Any kind but "sim_polly" counts as "shatter". The field is only a view, which stays valid
    // because both names are literals.
    pieces.kind = part.kind == "sim_polly" ? "polly" : "shatter";
    TRY(read_part_props(part, {{"columns", &pieces.columns},
                               {"rows", &pieces.rows},
                               {"strength", &pieces.strength},
                               {"gravity", &pieces.gravity},
                               {"seed", &pieces.seed}}));
    // Looked up between the two groups of properties, so an unknown pattern is reported before a
    // problem in the second group.
    auto pattern = std::ranges::find(patterns, TRY(part_prop_text(part, "pattern")));
    if (pattern == std::end(patterns)) return sim_fail("미지원 조각 모양");
    // "brick" stands at position 1 and becomes Pattern::Brick; a pattern inserted in just one of
    // the lists would shift those after it.
    pieces.pattern = ShatterConfig::Pattern(pattern - patterns);
    TRY(read_part_props(part, {{"origin", &pieces.origin},
                               {"spin", &pieces.spin},
                               {"variation", &pieces.variation},
                               {"scatter", &pieces.scatter},
                               {"depth", &pieces.depth},
                               {"drag", &pieces.drag},
                               {"collisions", &pieces.collisions},
                               {"bounce", &pieces.bounce}}));
    // For other patterns the property isn't read and the name stays empty.
    if (pieces.pattern == ShatterConfig::Pattern::Map) pieces.map_layer = TRY(part_prop_text(part, "layer"));
    return pieces;
}

Result<HairConfig, SimError> build_hair_config(const PartNode& part) {
    HairConfig hair;
    TRY(read_part_props(part, {{"seed", &hair.seed},
                               {"count", &hair.count},
                               {"length", &hair.length},
                               {"width", &hair.width},
                               {"wind", &hair.wind},
                               {"color", &hair.color},
                               {"direction", &hair.direction},
                               {"inherit", &hair.inherit},
                               {"influence", &hair.influence}}));
    std::string_view layer = TRY(part_prop_text(part, "layer"));
    // An empty name leaves the optional unset, so its users have one test for a missing layer. The
    // assignment copies the text, so the result doesn't depend on the part's lifetime.
    if (!layer.empty()) hair.layer = layer;
    return hair;
}

}  // namespace stage
