// Animators, which can move the characters of a text, and selectors, which say how much each character is
// affected.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <variant>
#include <vector>

#include "stage-core/value/value.h"
#include "stage-paint/font_file.h"

namespace stage {

// A position on a font's variation axis.
struct AxisValue {
    FontTag tag = 0;
    double value = 0;
    bool operator==(const AxisValue&) const = default;
};

enum class SelectorUnit : uint8_t { Characters, CharactersWithoutSpaces, Words, Lines };
enum class SelectorMode : uint8_t { Add, Subtract, Intersect, Min, Max, Difference };
enum class SelectorShape : uint8_t { Square, RampUp, RampDown, Triangle, Round, Smooth, Custom };

// A curve from (0, 0) to (1, 1) with two control points.
struct SelectorCurve {
    double x1 = 0, y1 = 0, x2 = 1, y2 = 1;
};

// Selects a range of the text's units.
struct RangeSelector {
    double start = 0;
    std::optional<double> end;  // unset for the end of the text
    double offset = 0;          // added to both start and end
    double amount = 1;
    double smoothness = 1;  // below 1, weights get more contrast around a half
    double ease_high = 0, ease_low = 0;
    SelectorShape shape = SelectorShape::Square;
    double falloff_start = 0, falloff_end = 1;  // for a custom shape: the weight is 1 between these
    SelectorCurve falloff;
    bool in_units = false;  // start, end and offset are numbers of units instead of fractions
    bool random_order = false;
    uint32_t seed = 0;
    SelectorUnit unit = SelectorUnit::Characters;
    SelectorMode mode = SelectorMode::Add;
};

// Noise that changes over time.
struct WiggleSelector {
    double max_amount = 1, min_amount = -1;
    double per_second = 2;
    double correlation = 0.5;                      // how much of the noise is the same for all units
    double temporal_phase = 0, spatial_phase = 0;  // degrees
    uint32_t seed = 0;
    bool lock_dimensions = false;
    SelectorUnit unit = SelectorUnit::Characters;
    SelectorMode mode = SelectorMode::Add;
};

using TextSelector = std::variant<RangeSelector, WiggleSelector>;

struct TextVector {
    double x = 0, y = 0;
    std::optional<double> z;
};

struct ColorAdjust {
    std::optional<Rgba> color;  // its alpha is ignored
    std::optional<double> hue;  // degrees
    std::optional<double> saturation, lightness;
    std::optional<double> opacity;
};

// How the value is combined with the character's own opacity.
enum class OpacityMode : uint8_t { Blend, Multiply, Fade };
// How a replacement is aligned within the space of the original character.
enum class ReplacedAlign : uint8_t { Left, Center, Right, Push };

struct TextAnimator {
    bool enabled = true;
    std::optional<uint32_t> span;         // only affects the characters in this span
    std::vector<TextSelector> selectors;  // empty: all characters are fully selected
    bool positive_weights = false;        // otherwise a selector may reverse the effect

    std::optional<TextVector> anchor, position, scale;
    std::optional<double> skew, skew_axis, rotation, x_rotation, y_rotation;  // degrees
    std::optional<double> opacity;
    OpacityMode opacity_mode = OpacityMode::Blend;
    std::optional<ColorAdjust> fill, stroke;
    std::optional<double> stroke_width;
    std::optional<double> letter_spacing;
    std::optional<Point> line_spacing;
    std::optional<double> char_offset;
    bool offset_all_chars = false;  // otherwise only a–z, A–Z and 0–9 are changed
    std::optional<uint32_t> char_value;
    ReplacedAlign replaced_align = ReplacedAlign::Left;
    std::optional<Point> blur;
    std::vector<AxisValue> axes;
    std::optional<double> path_strength;
};

}  // namespace stage
