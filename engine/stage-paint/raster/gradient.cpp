// The colour tables of gradients.
#include <array>
#include <cmath>

#include "stage-core/pixels.h"
#include "stage-paint/raster/paint.h"

namespace stage::raster {

namespace {

// The transfer curve between 4,097 exact places. It is straight where it is steepest, so this misses by less
// than a hundredth of an 8-bit step.
float encode_srgb(float linear) {
    constexpr int steps = 4096;
    static const std::array<float, steps + 2> curve = [] {
        std::array<float, steps + 2> values;
        for (int i = 0; i < steps + 2; ++i)
            values[size_t(i)] = float(linear_to_srgb(std::min(double(i) / steps, 1.0)));
        return values;
    }();
    const float at = linear * steps;
    const size_t i = size_t(at);
    return curve[i] + (curve[i + 1] - curve[i]) * (at - float(i));
}

struct StopColor {
    float offset;
    float channels[4];  // premultiplied, alpha last
};

StopColor stop_color(const PaintStop& stop, bool linear) {
    const float alpha = std::clamp(stop.a, 0.0f, 1.0f) * std::clamp(stop.alpha_factor, 0.0f, 1.0f);
    StopColor color{stop.offset, {stop.r, stop.g, stop.b, alpha}};
    for (int i = 0; i < 3; ++i) {
        float& channel = color.channels[i];
        channel = std::clamp(channel, 0.0f, 1.0f);
        if (linear) channel = float(srgb_to_linear(channel));
        channel *= alpha;
    }
    return color;
}

uint32_t table_pixel(const float* channels, bool linear) {
    const float alpha = channels[3];
    if (!(alpha > 0)) return 0;
    uint32_t pixel = 0;
    for (int i = 0; i < 4; ++i) {
        float value = std::min(channels[i], alpha);
        if (linear && i < 3) value = encode_srgb(value / alpha) * alpha;
        pixel |= uint32_t(std::min(value * 255 + 0.5f, 255.0f)) << (8 * i);
    }
    return pixel;
}

}  // namespace

void fill_gradient_table(const std::vector<PaintStop>& stops, bool srgb_interpolation, uint32_t* colors,
                         int32_t count) {
    const bool linear = !srgb_interpolation;
    const float last = float(count - 1);
    StopColor from = stop_color(stops.front(), linear), to = from;
    size_t next = 0;  // the stop `to`
    for (int32_t i = 0; i < count; ++i) {
        const float t = float(i) / last;
        while (t > stops.front().offset && next < stops.size() && stops[next].offset <= t) {
            from = stop_color(stops[next++], linear);
            to = next < stops.size() ? stop_color(stops[next], linear) : from;
        }
        const float width = to.offset - from.offset;
        const float part = width > 0 ? std::clamp((t - from.offset) / width, 0.0f, 1.0f) : 0;
        float channels[4];
        for (int c = 0; c < 4; ++c)
            channels[c] = from.channels[c] + (to.channels[c] - from.channels[c]) * part;
        colors[i] = table_pixel(channels, linear);
    }
}

}  // namespace stage::raster
