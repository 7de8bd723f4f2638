// The values that a property can hold.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "base/result.h"
#include "curve/affine.h"

namespace stage {

// sRGB with straight alpha, each component nominally 0 to 1.
struct Rgba {
    float r = 0, g = 0, b = 0, a = 1;
    bool operator==(const Rgba&) const = default;
};

struct PathPoint {
    Point pos, handle_in, handle_out;  // handles are relative to pos
    bool operator==(const PathPoint&) const = default;
};

struct PathValue {
    bool closed = false;
    std::vector<PathPoint> points;
    bool operator==(const PathValue&) const = default;
};

struct GradientStop {
    double offset = 0;
    Rgba color;
    bool operator==(const GradientStop&) const = default;
};

struct GradientValue {
    std::vector<GradientStop> stops;
    bool operator==(const GradientValue&) const = default;
};

enum class ValueKind : uint8_t { Bool, Number, Color, Text, Path, Gradient };

// Alternatives stand in the order of ValueKind. `==` compares numbers as IEEE does.
using PropValue = std::variant<bool, double, Rgba, std::string, PathValue, GradientValue>;

inline ValueKind value_kind(const PropValue& value) {
    return ValueKind(value.index());
}
std::string_view value_kind_label(ValueKind kind);

// "#rrggbb" or "#rrggbbaa". The error is the text itself: the caller forms the message.
Result<Rgba, std::string> parse_color_hex(std::string_view text);
// "#rrggbbaa".
std::string color_hex(Rgba color);
Rgba clamp_color_unit(Rgba color);
Rgba quantize_color_8bit(Rgba color);

// No property holds a number beyond this.
constexpr double max_magnitude = 1e9;

// The form in which edits store a checked value: no negative zero, colours in steps of 1/255.
PropValue prop_value_canonical_copy(const PropValue& value);
bool prop_value_is_finite(const PropValue& value);
bool prop_value_points_in_range(const PropValue& value);

}  // namespace stage
