// Computes the colour tables of gradients.
#include <array>
#include <bit>
#include <cmath>

#include "stage-core/pixels.h"
#include "stage-paint/raster/paint.h"

namespace stage::raster {

namespace {

typedef float Channels __attribute__((vector_size(16)));  // premultiplied, alpha last
typedef int32_t Ints __attribute__((vector_size(16)));

// Interpolates the transfer curve between 4,097 exact values. It is straight where it is steepest, so the
// error stays below a hundredth of an 8-bit step.
Channels encode_srgb(Channels linear) {
    constexpr int steps = 4096;
    static const std::array<float, steps + 2> curve = [] {
        std::array<float, steps + 2> values;
        for (int i = 0; i < steps + 2; ++i)
            values[size_t(i)] = float(linear_to_srgb(std::min(double(i) / steps, 1.0)));
        return values;
    }();
    const Channels at = linear * steps;
    const Ints places = __builtin_convertvector(at, Ints);
    const float *r = &curve[size_t(places[0])], *g = &curve[size_t(places[1])],
                *b = &curve[size_t(places[2])];
    const Channels from = {r[0], g[0], b[0], 1}, to = {r[1], g[1], b[1], 1};
    return from + (to - from) * (at - __builtin_convertvector(places, Channels));
}

struct StopColor {
    float offset;
    Channels channels;
};

StopColor stop_color(const PaintStop& stop, bool linear) {
    const float alpha = std::clamp(stop.a, 0.0f, 1.0f) * std::clamp(stop.alpha_factor, 0.0f, 1.0f);
    StopColor color{stop.offset, {stop.r, stop.g, stop.b, alpha}};
    for (int i = 0; i < 3; ++i) {
        float channel = std::clamp(color.channels[i], 0.0f, 1.0f);
        if (linear) channel = float(srgb_to_linear(channel));
        color.channels[i] = channel * alpha;
    }
    return color;
}

uint32_t table_pixel(Channels channels, bool linear) {
    typedef uint8_t Bytes __attribute__((vector_size(4)));
    const float alpha = channels[3];
    if (!(alpha > 0)) return 0;
    channels = channels < alpha ? channels : Channels{} + alpha;
    if (linear) channels = encode_srgb(channels / alpha) * alpha;
    const Ints levels = __builtin_convertvector(channels * 255 + 0.5f, Ints);
    return std::bit_cast<uint32_t>(__builtin_convertvector(levels, Bytes));
}

}  // namespace

void fill_gradient_table(const std::vector<PaintStop>& stops, bool srgb_interpolation, uint32_t* colors,
                         int32_t count) {
    const bool linear = !srgb_interpolation;
    const float last = float(count - 1);
    StopColor from = stop_color(stops.front(), linear);
    int32_t i = 0;
    // Goes from stop to stop and then beyond the last one. If several stops share the first offset, the
    // colour before it is that of the first one.
    for (size_t next = 0; i < count; ++next) {
        const bool ends = next < stops.size();
        const StopColor to = ends ? stop_color(stops[next], linear) : from;
        const float width = to.offset - from.offset;
        const Channels way = to.channels - from.channels;
        for (; i < count; ++i) {
            const float t = float(i) / last;
            if (ends && (next ? t >= to.offset : t > to.offset)) break;
            const float part = width > 0 ? (t - from.offset) / width : 0;
            colors[i] = table_pixel(from.channels + way * part, linear);
        }
        from = to;
    }
}

}  // namespace stage::raster
