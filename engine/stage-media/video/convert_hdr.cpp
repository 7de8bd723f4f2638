/*
 * Turns 16-bit HDR pixels into 8-bit sRGB. Tables with an entry for each 16-bit value replace the
 * costly power functions: one gives the light of a sample, the other encodes the result. In
 * between, each pixel is dimmed by its brightness and converted to sRGB's primaries. The tables
 * are built on first use, before the parallel work starts.
 */
#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "base/parallel.h"
#include "stage-core/pixels.h"
#include "stage-media/video/convert.h"

namespace stage {
namespace {

constexpr size_t levels = 65536;

// Returns the light of an encoded value, where 1 means 100 candela per square metre.
double perceptual_quantizer(double value) {
    constexpr double m1 = 0.1593017578125, m2 = 78.84375, c1 = 0.8359375, c2 = 18.8515625, c3 = 18.6875;
    double p = std::pow(value, 1 / m2);
    return std::pow(std::max(p - c1, 0.) / (c2 - c3 * p), 1 / m1) * 100;
}
double hybrid_log_gamma(double value) {
    double light =
        value <= 0.5 ? value * value / 3 : (std::exp((value - 0.55991073) / 0.17883277) + 0.28466892) / 12;
    // The largest value, 1, gives 10, which is 1000 candela per square metre.
    return std::pow(light, 1.2) * 10;
}

template <class T, class Function>
std::vector<T> make_table(Function value) {
    std::vector<T> table(levels);
    for (size_t i = 0; i < levels; ++i) table[i] = T(value(double(i) / (levels - 1)));
    return table;
}

const std::vector<double>& light_table(std::string_view transfer) {
    if (transfer == "smpte2084") {
        static const auto table = make_table<double>(perceptual_quantizer);
        return table;
    }
    static const auto table = make_table<double>(hybrid_log_gamma);
    return table;
}

const std::vector<uint8_t>& srgb_table() {
    static const auto table = make_table<uint8_t>(
        [](double value) { return std::min(std::round(linear_to_srgb(value) * 255), 255.); });
    return table;
}

}  // namespace

void hdr_to_rgba(std::span<const uint8_t> rgba16, std::string_view transfer, std::span<uint8_t> rgba) {
    const double* light = light_table(transfer).data();
    const uint8_t* srgb = srgb_table().data();
    // Clamping is needed because colours outside sRGB give negative values or values above 1,
    // which would index outside the table.
    auto encode = [&](double value) { return srgb[size_t(std::clamp(value * 65535 + 0.5, 0., 65535.))]; };
    parallel_ranges(rgba.size() / 4, 16384, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            uint16_t in[4];
            std::memcpy(in, &rgba16[i * 8], 8);
            double r = light[in[0]], g = light[in[1]], b = light[in[2]];
            // All three colours get the same factor, which keeps their proportions. White of light
            // 1 is halved, and light 100 becomes 100 / 101, so gray never quite reaches 1.
            double k = 1 / (1 + 0.2627 * r + 0.678 * g + 0.0593 * b);  // makes room for even brighter areas
            rgba[i * 4] = encode((1.66049 * r - 0.58764 * g - 0.07285 * b) * k);
            rgba[i * 4 + 1] = encode((-0.12455 * r + 1.1329 * g - 0.00835 * b) * k);
            rgba[i * 4 + 2] = encode((-0.01815 * r - 0.10058 * g + 1.11873 * b) * k);
            rgba[i * 4 + 3] = uint8_t(in[3] >> 8);
        }
    });
}

}  // namespace stage
