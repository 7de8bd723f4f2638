/*
 * Implements the operations on property values: labels, colours as hex text, the stored form, and
 * tests of size and finiteness. Colours pass through one rounding to bytes, shared by the hex
 * writer and the quantizer, so both agree on the nearest step. The functions on whole values pick
 * their work by the alternative held, and kinds with nothing to do fall to a last catch-all arm.
 */
#include "stage-core/value/value.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/match.h"

namespace stage {

// The order of the variant must match ValueKind.
template <class T>
constexpr ValueKind kind_of = ValueKind(place_among<PropValue, T>);
// value_kind casts the variant's index straight to the enum, so reordering just one of the two
// would mislabel values. This stops the build instead.
static_assert(kind_of<bool> == ValueKind::Bool && kind_of<double> == ValueKind::Number &&
              kind_of<Rgba> == ValueKind::Color && kind_of<std::string> == ValueKind::Text &&
              kind_of<PathValue> == ValueKind::Path && kind_of<GradientValue> == ValueKind::Gradient);

std::string_view value_kind_label(ValueKind kind) {
    // Indexed by the enum's number, so the labels must keep its order and a new kind needs a label
    // here.
    static constexpr std::string_view labels[] = {"참거짓", "숫자", "색", "글", "경로", "그러데이션"};
    return labels[size_t(kind)];
}

namespace {

int hex_digit(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'a' && c <= 'f') return c - 'a' + 10;
    if (c >= 'A' && c <= 'F') return c - 'A' + 10;
    return -1;
}

// NaN counts as 0.
uint8_t component_byte(float value) {
    // Capping at 255 comes before the cast, because converting a float too large for the byte is
    // undefined. 0.5 gives 127.5, which rounds to 128.
    return value > 0 ? uint8_t(std::min(std::round(value * 255), 255.0f)) : 0;
}

template <class Change>
Rgba each_component(Rgba color, Change change) {
    return {change(color.r), change(color.g), change(color.b), change(color.a)};
}

}  // namespace

Result<Rgba, std::string> parse_color_hex(std::string_view text) {
    if (!text.starts_with('#') || (text.size() != 7 && text.size() != 9)) return fail(std::string(text));
    // Alpha starts at 1 and keeps that value when the text has only six digits.
    std::array<float, 4> components = {0, 0, 0, 1};
    // The length is 7 or 9, so digits come in full pairs and the second index stays inside. Length
    // 7 gives three rounds, length 9 four. The pair 80 becomes 8 * 16 + 0 = 128, then 128/255.
    for (size_t i = 0; 2 * i + 1 < text.size(); ++i) {
        int high = hex_digit(text[2 * i + 1]), low = hex_digit(text[2 * i + 2]);
        if (high < 0 || low < 0) return fail(std::string(text));
        components[i] = float(high * 16 + low) / 255;
    }
    return Rgba{components[0], components[1], components[2], components[3]};
}

std::string color_hex(Rgba color) {
    std::string out = "#";
    for (float component : {color.r, color.g, color.b, color.a}) {
        uint8_t byte = component_byte(component);
        out += "0123456789abcdef"[byte >> 4];
        out += "0123456789abcdef"[byte & 15];
    }
    return out;
}

// NaN passes through unchanged, as both comparisons in the clamp are false; quantizing turns it
// into 0 instead.
Rgba clamp_color_unit(Rgba color) {
    return each_component(color, [](float c) { return std::clamp(c, 0.0f, 1.0f); });
}

// Yields the same floats as parsing hex text, so a quantized colour survives being written and
// read back.
Rgba quantize_color_8bit(Rgba color) {
    return each_component(color, [](float c) { return float(component_byte(c)) / 255; });
}

// Only the copy changes. Values aren't clamped to a property's range here, though quantizing does
// bring colour components into 0~1. Bools and texts are left as they are.
PropValue prop_value_canonical_copy(const PropValue& value) {
    PropValue copy = value;
    auto clean = [](double& x) { x += 0.0; };  // -0 becomes 0
    match(
        copy, [&](double& number) { clean(number); }, [](Rgba& color) { color = quantize_color_8bit(color); },
        [&](PathValue& path) {
            for (PathPoint& point : path.points) {
                for (Point* p : {&point.pos, &point.handle_in, &point.handle_out}) clean(p->x), clean(p->y);
            }
        },
        [&](GradientValue& gradient) {
            for (GradientStop& stop : gradient.stops) {
                clean(stop.offset);
                stop.color = quantize_color_8bit(stop.color);
            }
        },
        [](auto&) {});
    return copy;
}

namespace {

bool is_finite_color(Rgba c) {
    return std::isfinite(c.r) && std::isfinite(c.g) && std::isfinite(c.b) && std::isfinite(c.a);
}

// True for a path without points. Handles are tested as stored, relative to their point, so the
// sum of the two isn't bounded.
template <class Test>
bool all_coordinates(const PathValue& path, Test test) {
    return std::ranges::all_of(path.points, [&](const PathPoint& p) {
        return test(p.pos.x) && test(p.pos.y) && test(p.handle_in.x) && test(p.handle_in.y) &&
               test(p.handle_out.x) && test(p.handle_out.y);
    });
}

}  // namespace

bool prop_value_is_finite(const PropValue& value) {
    return match(
        value, [](double number) { return std::isfinite(number); },
        [](Rgba color) { return is_finite_color(color); },
        [](const PathValue& path) {
            return all_coordinates(path, [](double x) { return std::isfinite(x); });
        },
        [](const GradientValue& gradient) {
            return std::ranges::all_of(gradient.stops, [](const GradientStop& stop) {
                return std::isfinite(stop.offset) && is_finite_color(stop.color);
            });
        },
        [](const auto&) { return true; });
}

bool prop_value_points_in_range(const PropValue& value) {
    auto in_range = [](double x) { return std::abs(x) <= max_magnitude; };  // false for NaN
    return match(
        value, [&](double number) { return in_range(number); },
        [&](const PathValue& path) { return all_coordinates(path, in_range); },
        [&](const GradientValue& gradient) {
            // Looks only at offsets, and only at their size: an offset of 5 passes here and is
            // left to the stop check.
            return std::ranges::all_of(gradient.stops, in_range, &GradientStop::offset);
        },
        [](const auto&) { return true; });
}

}  // namespace stage
