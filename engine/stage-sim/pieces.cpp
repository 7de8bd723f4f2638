#include "stage-sim/pieces.h"

#include <algorithm>

#include "stage-sim/props.h"

namespace stage {

Result<CardsConfig, SimError> build_cards_config(const PartNode& part) {
    CardsConfig cards;
    cards.columns = TRY(part_prop_count(part, "columns"));
    cards.rows = TRY(part_prop_count(part, "rows"));
    cards.strength = TRY(part_prop_number(part, "strength"));
    cards.offset = TRY(read_prop_vector(part, "offset"));
    cards.angles = TRY(read_prop_vector(part, "angles"));
    cards.scale.x = TRY(part_prop_number(part, "scale.x"));
    cards.scale.y = TRY(part_prop_number(part, "scale.y"));
    cards.layer = TRY(part_prop_text(part, "layer"));
    return cards;
}

Result<ShatterConfig, SimError> build_shatter_config(const PartNode& part) {
    constexpr std::string_view patterns[] = {"grid", "brick", "glass", "map"};  // in the order of Pattern
    ShatterConfig pieces;
    pieces.kind = part.kind == "sim_polly" ? "polly" : "shatter";
    pieces.columns = TRY(part_prop_count(part, "columns"));
    pieces.rows = TRY(part_prop_count(part, "rows"));
    pieces.strength = TRY(part_prop_number(part, "strength"));
    pieces.gravity = TRY(part_prop_number(part, "gravity"));
    pieces.seed = TRY(part_prop_count(part, "seed"));
    auto pattern = std::ranges::find(patterns, TRY(part_prop_text(part, "pattern")));
    if (pattern == std::end(patterns)) return sim_fail("미지원 조각 모양");
    pieces.pattern = ShatterConfig::Pattern(pattern - patterns);
    pieces.origin.x = TRY(part_prop_number(part, "origin.x"));
    pieces.origin.y = TRY(part_prop_number(part, "origin.y"));
    pieces.spin = TRY(part_prop_number(part, "spin"));
    pieces.variation = TRY(part_prop_number(part, "variation"));
    pieces.scatter = TRY(part_prop_number(part, "scatter"));
    pieces.depth = TRY(part_prop_number(part, "depth"));
    pieces.drag = TRY(part_prop_number(part, "drag"));
    pieces.collisions = TRY(part_prop_bool(part, "collisions"));
    pieces.bounce = TRY(part_prop_number(part, "bounce"));
    if (pieces.pattern == ShatterConfig::Pattern::Map) pieces.map_layer = TRY(part_prop_text(part, "layer"));
    return pieces;
}

Result<HairConfig, SimError> build_hair_config(const PartNode& part) {
    HairConfig hair;
    hair.seed = TRY(part_prop_count(part, "seed"));
    hair.count = TRY(part_prop_count(part, "count"));
    hair.length = TRY(part_prop_number(part, "length"));
    hair.width = TRY(part_prop_number(part, "width"));
    hair.wind = TRY(part_prop_number(part, "wind"));
    hair.color = TRY(part_prop_color(part, "color"));
    hair.direction = TRY(part_prop_number(part, "direction"));
    hair.inherit = TRY(part_prop_number(part, "inherit"));
    hair.influence = TRY(part_prop_number(part, "influence"));
    std::string_view layer = TRY(part_prop_text(part, "layer"));
    if (!layer.empty()) hair.layer = layer;
    return hair;
}

}  // namespace stage
