/*
 * Writes brightness straight to its plane as each row arrives, but keeps the colours in a ring of
 * eight rows until enough neighbours are there to filter them vertically. Rows must come in order
 * from the top, one add() for each, since the row counter alone decides where brightness goes,
 * which ring slot is overwritten and when write_colors() runs. The last add() also writes the
 * colour rows whose filter reaches below the picture.
 */
#include "stage-media/output/yuv_rows.h"

#include <algorithm>
#include <array>

#define VECTOR_LOOPS gnu::target_clones("avx2", "default"), gnu::optimize("O3")

namespace stage {
namespace {

// Weights of the colours, scaled by 2^15.
struct Weights {
    int32_t red, green, blue;
    constexpr int32_t of(int32_t r, int32_t g, int32_t b) const { return red * r + green * g + blue * b; }
};
constexpr Weights to_y{5983, 20127, 2032}, to_u{-3298, -11094, 14392}, to_v{14392, -13073, -1320};

// A bicubic filter over eight rows halves the height of the colour planes. Its weights are scaled by 2^12.
constexpr int32_t taps = 8;
constexpr std::array<int16_t, taps> filter{-58, -172, 492, 1786, 1786, 492, -172, -58};

[[VECTOR_LOOPS]] void write_brightness(const uint32_t* __restrict pixels, int32_t width,
                                       uint8_t* __restrict out) {
    // Adds the 16 of limited range, a half for rounding and 1/128 of a level. White gives (28142 *
    // 255 + half) >> 15 = 235 and black gives 16, so no clamp is needed.
    constexpr int32_t half = (16 << 15) + (1 << 14) + (1 << 8);
    for (int32_t x = 0; x < width; ++x) {
        const uint32_t p = pixels[x];
        out[x] = uint8_t((to_y.of(p & 255, p >> 8 & 255, p >> 16 & 255) + half) >> 15);
    }
}

// Combines two pixels each. The results have 7 fractional bits.
[[VECTOR_LOOPS]] void read_colors(const uint32_t* __restrict pixels, int32_t count, int16_t* __restrict u,
                                  int16_t* __restrict v) {
    // The sums cover two pixels, so the offset is 2 * 128. Grey, whose weighted sum is about 0,
    // ends as 8192 * 2 = 16384, which is 128 with 7 fractional bits.
    constexpr int32_t middle = (256 << 15) + (1 << 9);
    for (int32_t x = 0; x < count; ++x) {
        const uint32_t a = pixels[2 * x], b = pixels[2 * x + 1];
        // Adds red and blue at once: each sum is at most 510, so red can't carry into blue.
        const int32_t red_blue = (a & 0xff00ff) + (b & 0xff00ff);
        const int32_t red = red_blue & 0xffff, blue = red_blue >> 16;
        const int32_t green = (a >> 8 & 255) + (b >> 8 & 255);
        u[x] = int16_t(std::min((to_u.of(red, green, blue) + middle) >> 10, 16383) * 2);
        v[x] = int16_t(std::min((to_v.of(red, green, blue) + middle) >> 10, 16383) * 2);
    }
}

[[VECTOR_LOOPS]] void filter_rows(const std::array<const int16_t*, taps>& rows,
                                  const std::array<int16_t, taps>& weights, int32_t count,
                                  uint8_t* __restrict out) {
    const auto [a, b, c, d, e, f, g, h] = rows;
    const auto [wa, wb, wc, wd, we, wf, wg, wh] = weights;
    // 7 fractional bits of the value and 12 of the weight, less 16, leave 3. Each part is rounded
    // down, which the 7 below makes up for: grey parts add up to 1022, and 1022 >> 3 would be 127,
    // but 1029 >> 3 is 128.
    const auto part = [](int16_t value, int16_t weight) { return int16_t(value * weight >> 16); };
    for (int32_t x = 0; x < count; ++x) {
        const int16_t sum = int16_t(part(a[x], wa) + part(b[x], wb) + part(c[x], wc) + part(d[x], wd) +
                                    part(e[x], we) + part(f[x], wf) + part(g[x], wg) + part(h[x], wh) + 7);
        out[x] = uint8_t(std::clamp<int16_t>(int16_t(sum >> 3), 0, 255));
    }
}

}  // namespace

YuvRows::YuvRows(FrameSize size, uint8_t* planes)
    : width_(int32_t(size.width)),
      height_(int32_t(size.height)),
      planes_(planes),
      colors_(size_t(taps) * size.width) {}

void YuvRows::add(const uint8_t* rgba) {
    const auto* pixels = reinterpret_cast<const uint32_t*>(rgba);
    // A slot holds one row: u in its first half, v in its second.
    int16_t* colors = colors_.data() + size_t(next_ % taps) * width_;
    write_brightness(pixels, width_, planes_ + size_t(next_) * width_);
    read_colors(pixels, width_ / 2, colors, colors + width_ / 2);
    const int32_t row = next_++;
    // Output row r needs input rows 2r - 3 to 2r + 4, so input row 4 completes output row 0.
    if (row >= taps / 2 && row % 2 == 0) write_colors((row - taps / 2) / 2);
    if (next_ < height_) return;
    for (int32_t last = std::max(height_ / 2 - 2, 0); last < height_ / 2; ++last) write_colors(last);
}

void YuvRows::write_colors(int32_t row) {
    // Beyond the edges, the first and last rows are repeated.
    std::array<int16_t, taps> weights{};
    // Keeps the window on rows that the ring still holds; at the bottom these are the last eight.
    const int32_t first = std::clamp(2 * row - taps / 2 + 1, 0, std::max(height_ - taps, 0));
    for (int32_t i = 0; i < taps; ++i) {
        const int32_t at = std::clamp(2 * row - taps / 2 + 1 + i, 0, height_ - 1);
        // Repeated rows share a slot and add up their weights. For row 0, slots 0 to 4 get 2048,
        // 1786, 492, -172 and -58; slots 5 to 7, not filled yet, keep 0.
        weights[size_t(at - first)] += filter[size_t(i)];
    }
    const size_t half = size_t(width_) / 2, plane = half * size_t(height_ / 2);
    uint8_t* out = planes_ + size_t(width_) * height_ + size_t(row) * half;
    for (size_t offset : {size_t(0), half}) {
        std::array<const int16_t*, taps> rows;
        for (int32_t i = 0; i < taps; ++i)
            rows[size_t(i)] = colors_.data() + size_t((first + i) % taps) * width_ + offset;
        filter_rows(rows, weights, int32_t(half), out);
        out += plane;
    }
}

}  // namespace stage
