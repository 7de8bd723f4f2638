/*
 * Recovers colour and alpha from pairs of captures and, for motion blur, averages several pairs
 * into one frame. render_shutter_frame requests the pairs in order; a single pair is matted
 * directly, while several go through add, which sums them, and take, which divides the sums and
 * clears them. Pixels are processed in parallel ranges that write to separate elements, so the
 * sums need no lock.
 */
#include "html_movies/shutter.h"

#include <cmath>

#include "base/parallel.h"
#include "stage-core/pixels.h"

namespace app {

using namespace stage;

namespace {

constexpr size_t grain = 1 << 16;  // pixels

// Frame buffers are cast to this type, so it must stay four bytes in this order.
struct Matted {
    uint8_t red, green, blue, alpha;
};

// Captured pixels are in the order blue, green, red.
inline Matted matte(const uint8_t* black, const uint8_t* white) {
    uint32_t difference = 0;
    // In each channel, white minus black is 255 - alpha. Small negative differences count as zero.
    for (int i = 0; i < 3; ++i) difference += uint32_t(std::max(0, white[i] - black[i]));
    // Adding 1 rounds to the nearest third: a sum of 1 gives 0, 2 gives 1, and 381 gives 127.
    const uint32_t behind = ((difference + 1) * 21846) >> 16;  // a third of the sum
    // Returning here also avoids a division by an alpha of zero below.
    if (behind == 255) return {0, 0, 0, 0};
    if (behind == 0) return {black[2], black[1], black[0], 255};
    const uint32_t alpha = 255 - behind;
    const auto straight = [alpha](uint32_t value) {
        // Undoes the premultiplication: 64 at alpha 128 gives (16320 + 64) / 128 = 128. The limit
        // is for colours greater than their alpha.
        return uint8_t(std::min(255u, (value * 255 + (alpha >> 1)) / alpha));
    };
    return {straight(black[2]), straight(black[1]), straight(black[0]), uint8_t(alpha)};
}

MattedFrame new_frame(size_t pixels) {
    // The memory is uninitialised, so callers have to write each pixel, including clear ones.
    return {std::make_shared_for_overwrite<uint8_t[]>(pixels * 4), pixels * 4};
}

const std::array<uint32_t, 256>& srgb_to_linear16_table() {
    static const auto table = [] {
        std::array<uint32_t, 256> made;
        for (size_t i = 0; i < made.size(); ++i)
            made[i] = uint32_t(std::round(srgb_to_linear(double(i) / 255) * 65535));
        return made;
    }();
    return table;
}

const std::vector<uint8_t>& linear16_to_srgb_table() {
    static const auto table = [] {
        // One entry for each 16-bit value, so a mean of linear values can be used as an index
        // directly.
        std::vector<uint8_t> made(65536);
        for (size_t i = 0; i < made.size(); ++i) {
            made[i] = uint8_t(std::min(255.0, std::round(linear_to_srgb(double(i) / 65535) * 255)));
        }
        return made;
    }();
    return table;
}

std::span<const uint8_t> bytes_of(const CapturePtr& capture) {
    return {capture->data(), capture->size()};
}

}  // namespace

void lay_over_white(std::span<const uint8_t> clear, uint8_t* white) {
    parallel_ranges(clear.size() / 4, grain, [&](size_t begin, size_t end) {
        // i | 3 is the index of the alpha byte of the same pixel. A colour of 64 at alpha 128
        // becomes 64 + 127 = 191, and the alpha byte itself becomes 255.
        for (size_t i = begin * 4; i < end * 4; ++i)
            white[i] = uint8_t(std::min(255, clear[i] + 255 - clear[i | 3]));
    });
}

MattedFrame matte_from_black_white_pair(std::span<const uint8_t> black, std::span<const uint8_t> white) {
    const MattedFrame frame = new_frame(std::min(black.size(), white.size()) / 4);
    parallel_ranges(frame.size / 4, grain, [&](size_t begin, size_t end) {
        auto* out = reinterpret_cast<Matted*>(frame.pixels.get());
        for (size_t i = begin; i < end; ++i) out[i] = matte(&black[i * 4], &white[i * 4]);
    });
    return frame;
}

ShutterAccumulator::ShutterAccumulator(size_t samples, size_t pixels)
    : samples_(samples), pixels_(pixels), sums_(samples > 1 ? pixels : 0) {}

void ShutterAccumulator::add(std::span<const uint8_t> black, std::span<const uint8_t> white) {
    const auto& linear = srgb_to_linear16_table();
    parallel_ranges(pixels_, grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Matted pixel = matte(&black[i * 4], &white[i * 4]);
            if (pixel.alpha == 0) continue;
            // Colours are weighted by alpha, so clear samples don't darken the result. A sample
            // adds at most 255 * 65535, so 257 samples fit into 32 bits.
            sums_[i].red += pixel.alpha * linear[pixel.red];
            sums_[i].green += pixel.alpha * linear[pixel.green];
            sums_[i].blue += pixel.alpha * linear[pixel.blue];
            sums_[i].alpha += pixel.alpha;
        }
    });
}

// Returns the average, and starts again for the next frame.
MattedFrame ShutterAccumulator::take() {
    const auto& srgb = linear16_to_srgb_table();
    const MattedFrame frame = new_frame(pixels_);
    const auto samples = uint32_t(samples_);
    parallel_ranges(pixels_, grain, [&](size_t begin, size_t end) {
        auto* out = reinterpret_cast<Matted*>(frame.pixels.get());
        for (size_t i = begin; i < end; ++i) {
            const Sums sums = std::exchange(sums_[i], {});
            const uint32_t alpha = (sums.alpha + (samples >> 1)) / samples;
            // Called only if the rounded alpha isn't zero, which means that sums.alpha isn't zero
            // either.
            const auto mean = [&](uint32_t sum) { return srgb[(sum + (sums.alpha >> 1)) / sums.alpha]; };
            out[i] = alpha == 0 ? Matted{0, 0, 0, 0}
                                : Matted{mean(sums.red), mean(sums.green), mean(sums.blue), uint8_t(alpha)};
        }
    });
    return frame;
}

HtmlResult<MattedFrame> render_shutter_frame(ShutterAccumulator& accumulator, const CaptureWaiter& wait,
                                             uint32_t frame) {
    const auto samples = uint32_t(accumulator.samples_);
    for (uint32_t i = 0; i < samples; ++i) {
        // Each sample takes two numbers: frame 3 with 4 samples begins with 2 * 12 = 24.
        const uint32_t seq = 2 * (frame * samples + i);
        const CapturePtr black = TRY(wait(seq)), white = TRY(wait(seq + 1));
        if (samples == 1) return matte_from_black_white_pair(bytes_of(black), bytes_of(white));
        // add reads pixels_ pixels from both pictures without checking their length.
        if (black->size() != accumulator.pixels_ * 4 || white->size() != black->size()) {
            return fail(std::string("표본 화면 크기가 일치하지 않습니다."));
        }
        accumulator.add(bytes_of(black), bytes_of(white));
    }
    return accumulator.take();
}

}  // namespace app
