// What can move the characters of a text: animators, and the selectors that say how much each character
// takes.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <variant>
#include <vector>

#include "stage-core/value/value.h"
#include "stage-paint/font_file.h"

namespace stage {

// A coordinate on a variation axis of a font.
struct AxisValue {
    FontTag tag = 0;
    double value = 0;
    bool operator==(const AxisValue&) const = default;
};

enum class SelectorUnit : uint8_t { Characters, CharactersWithoutSpaces, Words, Lines };
enum class SelectorMode : uint8_t { Add, Subtract, Intersect, Min, Max, Difference };
enum class SelectorShape : uint8_t { Square, RampUp, RampDown, Triangle, Round, Smooth, Custom };

// A curve from (0, 0) over two control points to (1, 1).
struct SelectorCurve {
    double x1 = 0, y1 = 0, x2 = 1, y2 = 1;
};

// A window over the units of the text.
struct RangeSelector {
    double start = 0;
    std::optional<double> end;  // none: the end of the text
    double offset = 0;          // added to both
    double amount = 1;
    double smoothness = 1;  // below 1 weights are sharpened around a half
    double ease_high = 0, ease_low = 0;
    SelectorShape shape = SelectorShape::Square;
    double falloff_start = 0, falloff_end = 1;  // of a custom shape: between them the weight is 1
    SelectorCurve falloff;
    bool in_units = false;  // start, end and offset count units; else they are shares of all units
    bool random_order = false;
    uint32_t seed = 0;
    SelectorUnit unit = SelectorUnit::Characters;
    SelectorMode mode = SelectorMode::Add;
};

// Noise that changes with time.
struct WiggleSelector {
    double max_amount = 1, min_amount = -1;
    double per_second = 2;
    double correlation = 0.5;                      // what all units share of the noise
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
    std::optional<Rgba> color;  // its alpha isn't used
    std::optional<double> hue;  // degrees
    std::optional<double> saturation, lightness;
    std::optional<double> opacity;
};

// How the value meets the character's own opacity.
enum class OpacityMode : uint8_t { Blend, Multiply, Fade };
// Where a character that replaces another one sits in its place.
enum class ReplacedAlign : uint8_t { Left, Center, Right, Push };

struct TextAnimator {
    bool enabled = true;
    std::optional<uint32_t> span;         // only the characters of this span
    std::vector<TextSelector> selectors;  // none: all characters, wholly
    bool positive_weights = false;        // else a selector may turn the effect around

    std::optional<TextVector> anchor, position, scale;
    std::optional<double> skew, skew_axis, rotation, x_rotation, y_rotation;  // degrees
    std::optional<double> opacity;
    OpacityMode opacity_mode = OpacityMode::Blend;
    std::optional<ColorAdjust> fill, stroke;
    std::optional<double> stroke_width;
    std::optional<double> letter_spacing;
    std::optional<Point> line_spacing;
    std::optional<double> char_offset;
    bool offset_all_chars = false;  // else only within a–z, A–Z and 0–9
    std::optional<uint32_t> char_value;
    ReplacedAlign replaced_align = ReplacedAlign::Left;
    std::optional<Point> blur;
    std::vector<AxisValue> axes;
    std::optional<double> path_strength;
};

}  // namespace stage
