// Makes random pictures, and compares the results of the GPU and the processor.
#pragma once

#include <gtest/gtest.h>

#include <bit>
#include <cstring>
#include <functional>
#include <random>

#include "base/simd.h"
#include "stage-gpu/canvas/executor.h"

namespace stage {

inline float half_value(uint16_t bits) {
    return float(std::bit_cast<_Float16>(bits));
}
inline uint16_t half_of(float value) {
    return std::bit_cast<uint16_t>(_Float16(value));
}

// Premultiplied if the representation is. Has transparent, opaque and half-transparent pixels, and some
// colours outside 0 to 1.
inline Picture random_picture(uint32_t width, uint32_t height, PixelRepresentation representation,
                              uint32_t seed) {
    // The seed alone decides the sequence, since the standard fixes what mt19937 returns, so a
    // failing picture can be made again.
    std::mt19937 random(seed);
    // Keeps 24 bits, as many as a float holds exactly, so the result can never round up to 1.
    auto unit = [&] { return float(random() >> 8) / (1 << 24); };
    const size_t count = size_t(width) * height * 4;
    // `count` is in channels, four to a pixel: 8 bytes per pixel give 2 bytes per channel.
    auto bytes = std::make_shared<std::vector<uint8_t>>(count * bytes_per_pixel(representation) / 4);
    for (size_t i = 0; i < count; i += 4) {
        // A fifth of the pixels get alpha 0, a fifth alpha 1, and the rest a random alpha.
        const float kind = unit(), alpha = kind < 0.2f ? 0 : kind < 0.4f ? 1 : unit();
        const float reach = kind > 0.9f ? 2 : 1;
        for (int c = 0; c < 4; ++c) {
            const bool half = bytes_per_pixel(representation) == 8;
            const bool straight = representation == PixelRepresentation::SrgbStraight8;
            // Scaling by alpha keeps a premultiplied colour at or below it, except where `reach`
            // doubles the range: alpha 0.8 then allows colours up to 1.6. Bytes cannot hold that,
            // so only half-floats get it.
            const float value = c == 3 ? alpha : unit() * (straight ? 1 : alpha) * (half ? reach : 1);
            if (half) {
                uint16_t bits = half_of(value);
                std::memcpy(bytes->data() + (i + c) * 2, &bits, 2);
            } else {
                (*bytes)[i + c] = uint8_t(value * 255 + 0.5f);
            }
        }
    }
    // Hands over the shared vector along with the pointer into it, because the pointer alone would
    // dangle after the return.
    return Picture(PixelBytes(bytes, bytes->data()), width, height, representation);
}

// Stores the colour as given, so the caller must premultiply: half-transparent red is {0.5, 0, 0,
// 0.5}.
inline Picture plain_picture(std::array<float, 4> color, uint32_t width = 1, uint32_t height = 1) {
    auto pixels = std::make_shared<std::vector<uint16_t>>();
    for (uint32_t i = 0; i < width * height; ++i)
        for (float c : color) pixels->push_back(half_of(c));
    return Picture(PixelBytes(pixels, reinterpret_cast<uint8_t*>(pixels->data())), width, height,
                   PixelRepresentation::LinearPremul16F);
}

// Creates one device for the whole suite, because every test can share it.
class GpuTest : public testing::Test {
  protected:
    static void SetUpTestSuite() {
        auto made = create_stage_gpu({{}, [](const std::string& text) { ADD_FAILURE() << text; }});
        ASSERT_TRUE(made) << fmt_gpu_error(made.error());
        gpu = *made;
    }
    static void TearDownTestSuite() { gpu = nullptr; }

    using Work = std::function<Result<Picture, GpuResourceError>(const Compositor&)>;

    // Does the work on the GPU, and with the instruction sets of three generations of processors. Texels may
    // differ by `steps` half-float or 8-bit steps.
    static void expect_same(bool gamma, const Work& work, int steps = 1) {
        // Index 0 is the GPU's picture, and 1 to 3 are the processor's.
        Picture made[4];
        for (int i = 0; i < 4; ++i) {
            Compositor compositor = create_compositor(*gpu, i > 0);
            compositor.gamma = gamma;
            // For i = 0, 1, 2, 3 this gives levels 2, 2, 1, 0.
            limit_simd_level(SimdLevel(std::min(3 - i, 2)));
            auto result = work(compositor);
            // Must come before the ASSERT, which returns on failure and would leave the lower
            // limit on for later tests.
            limit_simd_level(SimdLevel::Avx512);
            ASSERT_TRUE(result) << fmt_gpu_resource_error(result.error());
            made[i] = *result;
        }
        compare(made[0], made[1], steps);
        compare(made[0], made[2], steps);
        compare(made[0], made[3], steps);
    }

    // Reads 8 bytes, so the picture must hold half-floats.
    static std::array<float, 4> first_pixel(const Picture& picture) {
        uint16_t bits[4];
        std::memcpy(bits, picture.pixels(*gpu).value().get(), 8);
        return {half_value(bits[0]), half_value(bits[1]), half_value(bits[2]), half_value(bits[3])};
    }

    static void compare(const Picture& a, const Picture& b, int steps) {
        ASSERT_EQ(a.representation(), b.representation());
        ASSERT_EQ(a.bytes(), b.bytes());
        const PixelBytes from_a = a.pixels(*gpu).value(), from_b = b.pixels(*gpu).value();
        const bool half = bytes_per_pixel(a.representation()) == 8;
        size_t far = 0;
        std::string first;
        for (size_t i = 0; i < size_t(a.width()) * a.height() * 4; ++i) {
            auto value = [&](const PixelBytes& p) {
                if (!half) return int(p.get()[i]);
                uint16_t bits;
                std::memcpy(&bits, p.get() + i * 2, 2);
                // Half-floats store a sign and a magnitude. Turning them into signed integers
                // makes neighbours differ by 1 across zero too: 0x8001 becomes -1, 0x0001 becomes
                // 1, and both zeros become 0.
                return bits & 0x8000 ? -int(bits & 0x7fff) : int(bits);
            };
            const int x = value(from_a), y = value(from_b);
            if (std::abs(x - y) <= steps) continue;
            // Counts every mismatch but describes only the first. With a width of 10, i = 53 is
            // channel 1 at column 3, row 1.
            if (far++ == 0)
                first = testing::PrintToString(i % 4) + " of " + std::to_string(i / 4 % a.width()) + ", " +
                        std::to_string(i / 4 / a.width()) + ": GPU " +
                        std::to_string(half ? half_value(uint16_t(x < 0 ? 0x8000 - x : x)) : x) +
                        ", processor " +
                        std::to_string(half ? half_value(uint16_t(y < 0 ? 0x8000 - y : y)) : y);
        }
        EXPECT_EQ(far, 0) << "channel " << first;
    }

    // Null before the suite is set up and after it is torn down.
    inline static SharedGpu gpu;
};

}  // namespace stage
