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

// sRGB with straight alpha. Each component normally ranges from 0 to 1.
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

// The alternatives are in the order of ValueKind. `==` compares numbers by IEEE rules.
using PropValue = std::variant<bool, double, Rgba, std::string, PathValue, GradientValue>;

inline ValueKind value_kind(const PropValue& value) {
    return ValueKind(value.index());
}
std::string_view value_kind_label(ValueKind kind);

// Reads "#rrggbb" or "#rrggbbaa". The error is the faulty text; the caller forms the message.
Result<Rgba, std::string> parse_color_hex(std::string_view text);
// Returns "#rrggbbaa".
std::string color_hex(Rgba color);
Rgba clamp_color_unit(Rgba color);
Rgba quantize_color_8bit(Rgba color);

// No property may have a larger number than this.
constexpr double max_magnitude = 1e9;

// The form in which edits store a checked value: no negative zero, and colours in steps of 1/255.
PropValue prop_value_canonical_copy(const PropValue& value);
bool prop_value_is_finite(const PropValue& value);
bool prop_value_points_in_range(const PropValue& value);

}  // namespace stage
