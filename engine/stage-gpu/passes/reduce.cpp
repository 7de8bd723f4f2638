#include "stage-gpu/passes/reduce.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstring>

#include "base/memory.h"
#include "base/parallel.h"

namespace stage {
namespace {

// The canvas reads between the pixels, which blurs them if there is less than this left to reduce.
constexpr double least_reduction = 1.5;
// Smaller pictures are cheap to draw as they are.
constexpr uint64_t largest_as_it_is = 4 << 20;  // pixels

typedef float F4 [[gnu::vector_size(16)]];
typedef int32_t I4 [[gnu::vector_size(16)]];
typedef uint16_t H4 [[gnu::vector_size(8)]];

// A sharper cubic than the usual one, to make up for the softening when the canvas reads between the pixels.
double weight_at(double distance) {
    constexpr double a = -1.1;
    const double x = std::abs(distance);
    if (x < 1) return ((a + 2) * x - (a + 3)) * x * x + 1;
    return x < 2 ? a * (((x - 5) * x + 8) * x - 4) : 0;
}

// The weights of the pixels that one output pixel is made of; `first` is the first of them.
struct Taps {
    uint32_t first;
    std::vector<float> weights;
};

std::vector<Taps> make_taps(uint32_t from, uint32_t to) {
    const double ratio = double(from) / to;
    std::vector<Taps> all(to);
    for (uint32_t i = 0; i < to; ++i) {
        const double center = ratio * (i + 0.5);
        const double begin = std::max(std::floor(center - 2 * ratio), 0.0);
        const double end = std::min(std::ceil(center + 2 * ratio), double(from));
        Taps& taps = all[i];
        taps.first = uint32_t(begin);
        double sum = 0;
        for (double at = begin; at < end; ++at) {
            taps.weights.push_back(float(weight_at((at + 0.5 - center) / ratio)));
            sum += taps.weights.back();
        }
        for (float& weight : taps.weights) weight = float(weight / sum);
    }
    return all;
}

std::array<float, 256> channel_values(bool gamma) {
    std::array<float, 256> values;
    for (int i = 0; i < 256; ++i) values[i] = float(gamma ? i / 255.0 : srgb_to_linear(i / 255.0));
    return values;
}

// Converts a row to the working space, premultiplied.
void decode_row(const uint8_t* from, std::span<F4> to, const std::array<float, 256>& values) {
    for (F4& pixel : to) {
        const float alpha = float(from[3]) * (1 / 255.f);
        pixel = F4{values[from[0]], values[from[1]], values[from[2]], 1} * alpha;
        from += 4;
    }
}

void reduce_row(std::span<const F4> from, std::span<const Taps> columns, F4* to) {
    for (const Taps& taps : columns) {
        const F4* pixel = &from[taps.first];
        F4 sum = {};
        for (const float weight : taps.weights) sum += weight * *pixel++;
        *to++ = sum;
    }
}

// Rounds values from 0 to 1 to half floats. Not every processor has an instruction for that, and the
// compiler's replacement takes longer than everything else here.
H4 to_halves(F4 v) {
    const I4 bits = std::bit_cast<I4>(v), odd = bits >> 13 & 1;
    const I4 normal = (bits - (112 << 23) + 0xfff + odd) >> 13;
    const I4 tiny = std::bit_cast<I4>(v + 0.5f) - std::bit_cast<int32_t>(0.5f);
    return __builtin_convertvector(v < 0x1p-14f ? tiny : normal, H4);
}

// The cubic overshoots next to hard edges.
void write_pixel(F4 sum, uint16_t* to) {
    const float alpha = std::clamp(sum[3], 0.f, 1.f);
    const F4 most = F4{} + alpha;
    sum = sum < 0 ? F4{} : sum;
    const H4 halves = to_halves(sum > most ? most : sum);
    std::memcpy(to, &halves, sizeof halves);
}

}  // namespace

std::optional<FrameSize> size_to_keep(FrameSize size, double times_smaller) {
    if (uint64_t(size.width) * size.height <= largest_as_it_is || !(times_smaller > least_reduction))
        return {};
    // Sizes go in steps, so that a picture that slowly grows isn't reduced anew for every frame.
    const double step = std::floor(2 * std::log2(std::min(times_smaller, 1e6) / least_reduction));
    if (step < 1) return {};
    const double factor = std::exp2(-step / 2);
    const auto side = [&](uint32_t whole) { return uint32_t(std::max(std::round(whole * factor), 1.0)); };
    return FrameSize{side(size.width), side(size.height)};
}

PixelBytes reduce_picture(const uint8_t* from, FrameSize size, FrameSize wanted, bool gamma) {
    const std::vector<Taps> rows = make_taps(size.height, wanted.height);
    const std::vector<Taps> columns = make_taps(size.width, wanted.width);
    const std::array<float, 256> values = channel_values(gamma);
    const size_t pixels = size_t(wanted.width) * wanted.height;
    const std::shared_ptr<uint16_t> made(static_cast<uint16_t*>(allocate_memory(pixels * 8)), &std::free);
    if (!made) throw std::bad_alloc();

    // Neighbouring bands both read the rows around their border.
    parallel_ranges(wanted.height, 32, [&](size_t begin, size_t end) {
        const uint32_t first = rows[begin].first;
        const size_t count = rows[end - 1].first + rows[end - 1].weights.size() - first;
        std::vector<F4> decoded(size.width), reduced(count * wanted.width), sum(wanted.width);
        for (size_t y = 0; y < count; ++y) {
            decode_row(from + (first + y) * size.width * 4, decoded, values);
            reduce_row(decoded, columns, &reduced[y * wanted.width]);
        }
        for (size_t y = begin; y < end; ++y) {
            std::ranges::fill(sum, F4{});
            const F4* row = &reduced[size_t(rows[y].first - first) * wanted.width];
            for (const float weight : rows[y].weights)
                for (F4& pixel : sum) pixel += weight * *row++;
            uint16_t* to = made.get() + y * wanted.width * 4;
            for (const F4& pixel : sum) write_pixel(pixel, std::exchange(to, to + 4));
        }
    });
    return PixelBytes(made, reinterpret_cast<const uint8_t*>(made.get()));
}

}  // namespace stage
