/*
 * Changes a colour by weighted amounts: first towards a target colour, then in hue, saturation and
 * value, and last in opacity. The middle step goes through HSV and back, starting from the already
 * mixed colour.
 */
#include <algorithm>
#include <cmath>

#include "stage-text/anim/animate.h"

namespace stage {
namespace {

struct Hsv {
    double hue, saturation, value;  // all from 0 to 1
};

Hsv to_hsv(const Rgba& color) {
    const double r = color.r, g = color.g, b = color.b;
    const double most = std::max({r, g, b}), range = most - std::min({r, g, b});
    double hue = 0;
    if (range > 0) {
        // Counts in sixths of the circle from red, so red with more blue than green comes out
        // negative. The `floor` below wraps it: (1, 0, 0.5) gives -0.5 / 6, which becomes about
        // 0.917.
        hue = most == r ? (g - b) / range : most == g ? 2 + (b - r) / range : 4 + (r - g) / range;
        hue /= 6;
    }
    return {hue - std::floor(hue), most > 0 ? range / most : 0, most};
}

void set_hsv(Rgba& color, const Hsv& hsv) {
    const auto part = [&](double offset) {
        // For pure red, offset 5 gives full value, while 3 and 1 give 0.
        const double at = std::fmod(offset + hsv.hue * 6, 6);
        return float(hsv.value * (1 - hsv.saturation * std::clamp(std::min(at, 4 - at), 0.0, 1.0)));
    };
    color.r = part(5);
    color.g = part(3);
    color.b = part(1);
}

float towards(double from, double to, double weight) {
    return float(std::clamp(from + weight * (to - from), 0.0, 1.0));
}

}  // namespace

void adjust_colour(Rgba& color, const ColorAdjust& adjust, double weight) {
    if (adjust.color) {
        color.r = towards(color.r, adjust.color->r, weight);
        color.g = towards(color.g, adjust.color->g, weight);
        color.b = towards(color.b, adjust.color->b, weight);
    }
    if (adjust.hue || adjust.saturation || adjust.lightness) {
        Hsv hsv = to_hsv(color);
        hsv.hue += weight * adjust.hue.value_or(0) / 360;
        // Wraps the hue into one turn: red moved by -120 degrees becomes 2/3, which is blue.
        hsv.hue -= std::floor(hsv.hue);
        hsv.saturation = std::clamp(hsv.saturation + weight * adjust.saturation.value_or(0), 0.0, 1.0);
        hsv.value = std::clamp(hsv.value + weight * adjust.lightness.value_or(0), 0.0, 1.0);
        set_hsv(color, hsv);
    }
    if (adjust.opacity) color.a = towards(color.a, *adjust.opacity, weight);
}

}  // namespace stage
