// Shared by the tables of effects.
#pragma once

#include "stage-kinds/effects.h"
#include "stage-kinds/rows.h"

namespace stage {

std::vector<EffectDef> blur_effects();
std::vector<EffectDef> light_effects();
std::vector<EffectDef> picture_effects();
std::vector<EffectDef> material_effects();

namespace rows {

// The names are 3 + 13 + 2 = 18, with the shared ones in the middle. "normal" has to stay first,
// because `choice` takes the first name as the default.
inline constexpr std::span<const std::string_view> design_blends =
    blends<one_of<"normal", "multiply", "screen">, one_of<"linear_burn", "linear_dodge">>;

// The text has to parse: there is no fallback color here.
inline Rgba hex(std::string_view text) {
    return parse_color_hex(text).value();
}

}  // namespace rows

// Rows for parameters, whose names are also their labels.
namespace parameters {

using namespace rows;
using enum PresetSample;

// The `rows::` is needed: the functions of this namespace hide those of the same name that the
// using directive brings in.
inline PropDef number(std::string_view name, double value, PropUnit unit, double min, double max) {
    return rows::number(name, name, value, unit, min, max);
}
inline PropDef flag(std::string_view name, bool value = false) {
    return rows::flag(name, name, value);
}
inline PropDef color(std::string_view name, std::string_view hex) {
    return rows::color(name, name, hex);
}
inline PropDef color(std::string_view name, Rgba value) {
    return of_kind(name, name, value);
}
inline PropDef choice(std::string_view name, std::span<const std::string_view> choices) {
    return rows::choice(name, name, choices);
}

}  // namespace parameters
}  // namespace stage
