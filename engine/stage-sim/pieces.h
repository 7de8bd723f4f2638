// Effects that take a layer's picture apart or cover it: moving cards, flying pieces and growing hair.
#pragma once

#include <optional>

#include "stage-sim/error.h"
#include "stage-sim/vec.h"

namespace stage {

struct CardsConfig {
    uint32_t columns = 0, rows = 0;
    double strength = 0;
    // How the map that moves the cards is placed over them.
    Vec3 offset, angles;
    Point scale;
    std::string layer;
};
Result<CardsConfig, SimError> build_cards_config(const PartNode& part);

struct ShatterConfig {
    enum class Pattern : uint8_t { Grid, Brick, Glass, Map };

    std::string_view kind;  // "polly" or "shatter"
    uint32_t columns = 0, rows = 0;
    double strength = 0;  // the speed of the burst
    double gravity = 0;
    uint32_t seed = 0;
    Pattern pattern = Pattern::Grid;
    Point origin;  // of the burst, relative to the size of the picture
    double spin = 0, variation = 0, scatter = 0, depth = 0, drag = 0;
    bool collisions = false;
    double bounce = 0;
    std::string map_layer;  // for the pattern Map
};
Result<ShatterConfig, SimError> build_shatter_config(const PartNode& part);

struct HairConfig {
    uint32_t seed = 0, count = 0;
    double length = 0, width = 0, wind = 0;
    Rgba color;
    double direction = 0;
    double inherit = 0;    // how much of the picture's colour the strands have
    double influence = 0;  // how much the map changes their length
    std::optional<std::string> layer;
};
Result<HairConfig, SimError> build_hair_config(const PartNode& part);

}  // namespace stage
