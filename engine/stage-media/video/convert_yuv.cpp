#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "base/parallel.h"
#include "stage-media/video/convert.h"

// All loops below use 16-bit values, so that one instruction handles sixteen of them.
#define VECTOR_LOOPS gnu::target_clones("avx2", "default"), gnu::optimize("O3")

namespace stage {
namespace {

// A factor below 1, scaled by 2^15, and the rounded product with it. The processor has a single instruction
// for that.
constexpr int16_t factor(double value) {
    return int16_t(value * 32768 + (value < 0 ? -0.5 : 0.5));
}
constexpr int16_t scale(int16_t value, int16_t by) {
    return int16_t(((value * by >> 14) + 1) >> 1);
}

// The colour planes are enlarged with a bicubic filter (sharpness 0.6). Each colour sample is in the middle
// of its four pixels, so each pixel is a quarter of a step from its nearest sample. These are the weights of
// samples at distances 0.25, 0.75, 1.25 and 1.75.
constexpr int16_t w0 = factor(0.871875), w1 = factor(0.240625), w2 = factor(-0.084375),
                  w3 = factor(-0.028125);
// ffmpeg's scaler leaves out the farthest sample for pixels 0 and 2 of each row and column.
constexpr double near_sum = 1 + 0.028125;
constexpr int16_t n0 = factor(0.871875 / near_sum), n1 = factor(0.240625 / near_sum),
                  n2 = factor(-0.084375 / near_sum);

// Colours have 7 fractional bits. The scaler cuts off values above this, which occur at sharp edges.
constexpr int16_t most = 16383;

// Widens a row of a colour plane to full width. `padded` must have room for two more samples on each side.
[[VECTOR_LOOPS]] void widen_row(const uint8_t* row, size_t count, int16_t* __restrict padded,
                                int16_t* __restrict out) {
    int16_t* __restrict in = padded + 2;
    for (size_t i = 0; i < count; ++i) in[i] = int16_t((row[i] - 128) * 128);
    in[-2] = in[-1] = in[0];
    in[count] = in[count + 1] = in[count - 1];
    for (size_t i = 0; i < count; ++i) {
        int16_t even =
            int16_t(scale(in[i], w0) + scale(in[i - 1], w1) + scale(in[i + 1], w2) + scale(in[i - 2], w3));
        int16_t odd =
            int16_t(scale(in[i], w0) + scale(in[i + 1], w1) + scale(in[i - 1], w2) + scale(in[i + 2], w3));
        out[2 * i] = std::min(even, most);
        out[2 * i + 1] = std::min(odd, most);
    }
    for (size_t i = 0; i < std::min<size_t>(count, 2); ++i) {
        int16_t even = int16_t(scale(in[i], n0) + scale(in[i - 1], n1) + scale(in[i + 1], n2));
        out[2 * i] = std::min(even, most);
    }
}

struct Weights {
    int16_t a, b, c, d;
};
// Four rows of each colour plane, nearest first.
struct ColorRows {
    std::array<const int16_t*, 4> u, v;
    Weights weights;
};

// Factors for brightness and colours, with 5 fractional bits.
struct Factors {
    int16_t offset, brightness;
    int16_t red_v, green_u, green_v, blue_u;
};

Factors make_factors(const YuvMatrix& matrix, bool full_range) {
    double green = 1 - matrix.red - matrix.blue;
    double y = full_range ? 1 : 255. / 219, c = full_range ? 1 : 255. / 224;
    double to_red = 2 * (1 - matrix.red) * c, to_blue = 2 * (1 - matrix.blue) * c;
    return {int16_t(full_range ? 0 : 16),
            factor(y / 4),
            factor(to_red / 4),
            factor(-to_blue * matrix.blue / green / 4),
            factor(-to_red * matrix.red / green / 4),
            factor(to_blue / 4)};
}

[[VECTOR_LOOPS]] void write_row(const uint8_t* __restrict brightness, const ColorRows& rows, size_t width,
                                const Factors& factors, uint16_t* __restrict out) {
    const int16_t* __restrict u0 = rows.u[0], * __restrict u1 = rows.u[1], * __restrict u2 = rows.u[2], * __restrict u3 = rows.u[3], * __restrict v0 = rows.v[0], * __restrict v1 = rows.v[1], * __restrict v2 = rows.v[2], * __restrict v3 = rows.v[3];
    const Weights w = rows.weights;
    const Factors f = factors;
    auto to_byte = [](int value) { return uint16_t(std::clamp<int16_t>(int16_t(value) >> 5, 0, 255)); };
    for (size_t x = 0; x < width; ++x) {
        int16_t u = int16_t(scale(u0[x], w.a) + scale(u1[x], w.b) + scale(u2[x], w.c) + scale(u3[x], w.d));
        int16_t v = int16_t(scale(v0[x], w.a) + scale(v1[x], w.b) + scale(v2[x], w.c) + scale(v3[x], w.d));
        int16_t y = int16_t(scale(int16_t((brightness[x] - f.offset) * 128), f.brightness) + 16);  // rounds
        uint16_t red = to_byte(y + scale(v, f.red_v));
        uint16_t green = to_byte(y + scale(u, f.green_u) + scale(v, f.green_v));
        uint16_t blue = to_byte(y + scale(u, f.blue_u));
        out[2 * x] = uint16_t(red | green << 8);
        out[2 * x + 1] = uint16_t(blue | 0xff00);
    }
}

// Keeps the last rows of a colour plane at full width, so that each is widened once for the four rows of
// pixels that use it.
class WideRows {
  public:
    WideRows(const uint8_t* plane, size_t width, size_t height)
        : plane_(plane), width_(width), height_(height), padded_(width + 4), rows_(4 * 2 * width) {}

    const int16_t* row(ptrdiff_t y) {
        size_t at = size_t(std::clamp<ptrdiff_t>(y, 0, ptrdiff_t(height_) - 1)), slot = at % 4;
        int16_t* wide = rows_.data() + slot * 2 * width_;
        if (held_[slot] != at) widen_row(plane_ + at * width_, width_, padded_.data(), wide);
        held_[slot] = at;
        return wide;
    }
    // Returns the rows around a row of pixels.
    std::array<const int16_t*, 4> rows(size_t y) {
        ptrdiff_t near = ptrdiff_t(y / 2), step = y % 2 ? 1 : -1;
        return {row(near), row(near + step), row(near - step), row(near + 2 * step)};
    }

  private:
    const uint8_t* plane_;
    size_t width_, height_;
    std::vector<int16_t> padded_, rows_;
    std::array<size_t, 4> held_ = {SIZE_MAX, SIZE_MAX, SIZE_MAX, SIZE_MAX};
};

}  // namespace

void yuv420_to_rgba(const Yuv420& frame, std::span<uint8_t> rgba) {
    size_t width = frame.size.width, height = frame.size.height;
    size_t half_width = width / 2, half_height = height / 2;
    const uint8_t* brightness = frame.bytes.data();
    const uint8_t* u = brightness + width * height;
    const uint8_t* v = u + half_width * half_height;
    Factors factors = make_factors(frame.matrix, frame.full_range);
    parallel_ranges(height, 256, [&](size_t begin, size_t end) {
        WideRows u_rows(u, half_width, half_height), v_rows(v, half_width, half_height);
        for (size_t y = begin; y < end; ++y) {
            bool whole = y != 0 && y != 2;
            ColorRows rows{u_rows.rows(y), v_rows.rows(y),
                           whole ? Weights{w0, w1, w2, w3} : Weights{n0, n1, n2, 0}};
            write_row(brightness + y * width, rows, width, factors,
                      reinterpret_cast<uint16_t*>(rgba.data()) + 2 * y * width);
        }
    });
}

}  // namespace stage
