#include <algorithm>
#include <array>
#include <vector>

#include "base/parallel.h"
#include "stage-media/video/convert.h"

namespace stage {
namespace {

// The colour planes are enlarged with a bicubic filter (sharpness 0.6), colour samples lying in the middle of
// their four pixels. So each output sample is a quarter of a step from its nearest input: these are the
// weights of the inputs at distances 0.25, 0.75, 1.25 and 1.75.
constexpr float w0 = 0.871875f, w1 = 0.240625f, w2 = -0.084375f, w3 = -0.028125f;
// Rows keep 15 bits, as ffmpeg's scaler does: sharp edges overshoot and are cut there.
constexpr float most = 32767 / 128.f;

// The scaler leaves out the farthest input for the outputs 0 and 2 of each row and column.
float without_far(float a, float b, float c) {
    return (a * w0 + b * w1 + c * w2) / (w0 + w1 + w2);
}

struct Factors {
    float scale, offset;  // of the brightness
    float red_v, green_u, green_v, blue_u;
};

Factors make_factors(const YuvMatrix& matrix, bool full_range) {
    double green = 1 - matrix.red - matrix.blue;
    double y = full_range ? 1 : 255. / 219, c = full_range ? 1 : 255. / 224;
    return {float(y),
            full_range ? 0.f : 16.f,
            float(2 * (1 - matrix.red) * c),
            float(-2 * (1 - matrix.blue) * matrix.blue / green * c),
            float(-2 * (1 - matrix.red) * matrix.red / green * c),
            float(2 * (1 - matrix.blue) * c)};
}

// One row of a colour plane at full width. `padded` has room for two more samples on each side.
[[gnu::target_clones("avx2", "default"), gnu::optimize("O3")]] void widen_row(const uint8_t* row,
                                                                              size_t count,
                                                                              float* __restrict padded,
                                                                              float* __restrict out) {
    float* __restrict in = padded + 2;
    for (size_t i = 0; i < count; ++i) in[i] = float(int(row[i]) - 128);
    in[-2] = in[-1] = in[0];
    in[count] = in[count + 1] = in[count - 1];
    for (size_t i = 0; i < count; ++i) {
        float even = in[i] * w0 + in[i - 1] * w1 + in[i + 1] * w2 + in[i - 2] * w3;
        float odd = in[i] * w0 + in[i + 1] * w1 + in[i - 1] * w2 + in[i + 2] * w3;
        out[2 * i] = std::min(even, most - 128);
        out[2 * i + 1] = std::min(odd, most - 128);
    }
    for (size_t i = 0; i < std::min<size_t>(count, 2); ++i) {
        out[2 * i] = std::min(without_far(in[i], in[i - 1], in[i + 1]), most - 128);
    }
}

// Four rows of each colour plane, the nearest first.
using ColorRows = std::array<const float*, 4>;

[[gnu::target_clones("avx2", "default"), gnu::optimize("O3")]] void write_row(
    const uint8_t* __restrict brightness, const ColorRows& us, const ColorRows& vs, size_t width,
    const Factors& factors, uint32_t* __restrict out) {
    const float* __restrict u0 = us[0], * __restrict u1 = us[1], * __restrict u2 = us[2], * __restrict u3 = us[3];
    const float* __restrict v0 = vs[0], * __restrict v1 = vs[1], * __restrict v2 = vs[2], * __restrict v3 = vs[3];
    const Factors f = factors;
    for (size_t x = 0; x < width; ++x) {
        float u = u0[x] * w0 + u1[x] * w1 + u2[x] * w2 + u3[x] * w3;
        float v = v0[x] * w0 + v1[x] * w1 + v2[x] * w2 + v3[x] * w3;
        float y = (float(int(brightness[x])) - f.offset) * f.scale + 0.5f;
        float red = y + v * f.red_v, green = y + u * f.green_u + v * f.green_v, blue = y + u * f.blue_u;
        int r = int(std::min(std::max(red, 0.f), 255.f));
        int g = int(std::min(std::max(green, 0.f), 255.f));
        int b = int(std::min(std::max(blue, 0.f), 255.f));
        out[x] = uint32_t(r | g << 8 | b << 16) | 0xff000000u;
    }
}

// The last rows of a colour plane at full width: each is widened once for the four rows of pixels around it.
class WideRows {
  public:
    WideRows(const uint8_t* plane, size_t width, size_t height)
        : plane_(plane), width_(width), height_(height), padded_(width + 4), rows_(4 * 2 * width) {}

    const float* row(ptrdiff_t y) {
        size_t at = size_t(std::clamp<ptrdiff_t>(y, 0, ptrdiff_t(height_) - 1)), slot = at % 4;
        float* wide = rows_.data() + slot * 2 * width_;
        if (held_[slot] != at) widen_row(plane_ + at * width_, width_, padded_.data(), wide);
        held_[slot] = at;
        return wide;
    }
    // Around pixel row y.
    ColorRows rows(size_t y) {
        ptrdiff_t near = ptrdiff_t(y / 2), step = y % 2 ? 1 : -1;
        ColorRows rows = {row(near), row(near + step), row(near - step), nullptr};
        if (y != 0 && y != 2) {
            rows[3] = row(near + 2 * step);
            return rows;
        }
        // The mean of the others has no weight of its own.
        mean_.resize(2 * width_);
        for (size_t x = 0; x < 2 * width_; ++x) mean_[x] = without_far(rows[0][x], rows[1][x], rows[2][x]);
        rows[3] = mean_.data();
        return rows;
    }

  private:
    const uint8_t* plane_;
    size_t width_, height_;
    std::vector<float> padded_, rows_, mean_;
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
    parallel_ranges(height, 64, [&](size_t begin, size_t end) {
        WideRows u_rows(u, half_width, half_height), v_rows(v, half_width, half_height);
        for (size_t y = begin; y < end; ++y) {
            write_row(brightness + y * width, u_rows.rows(y), v_rows.rows(y), width, factors,
                      reinterpret_cast<uint32_t*>(rgba.data()) + y * width);
        }
    });
}

}  // namespace stage
