// Handles rows of pixels with four channels of 16 bits, 8 of them after the binary point. Included once for
// each instruction set. Rows may be read and written by up to a whole vector beyond their end.
#include "stage-paint/raster/simd_types.h"

namespace stage::raster::SIMD_SET {

constexpr int pairs = SIMD_BYTES / 8;                             // such pixels in a vector
typedef uint64_t Longs __attribute__((vector_size(SIMD_BYTES)));  // one pixel in each lane

// Take the pixels of a followed by those of b: every second one, or both interleaved.
#if SIMD_BYTES == 16
SIMD_INLINE Longs evens(Longs a, Longs b) {
    return __builtin_shuffle(a, b, Longs{0, 2});
}
SIMD_INLINE Longs odds(Longs a, Longs b) {
    return __builtin_shuffle(a, b, Longs{1, 3});
}
SIMD_INLINE Longs zip_low(Longs a, Longs b) {
    return __builtin_shuffle(a, b, Longs{0, 2});
}
SIMD_INLINE Longs zip_high(Longs a, Longs b) {
    return __builtin_shuffle(a, b, Longs{1, 3});
}
#elif SIMD_BYTES == 32
SIMD_INLINE Longs evens(Longs a, Longs b) {
    return __builtin_shuffle(a, b, Longs{0, 2, 4, 6});
}
SIMD_INLINE Longs odds(Longs a, Longs b) {
    return __builtin_shuffle(a, b, Longs{1, 3, 5, 7});
}
SIMD_INLINE Longs zip_low(Longs a, Longs b) {
    return __builtin_shuffle(a, b, Longs{0, 4, 1, 5});
}
SIMD_INLINE Longs zip_high(Longs a, Longs b) {
    return __builtin_shuffle(a, b, Longs{2, 6, 3, 7});
}
#else
SIMD_INLINE Longs evens(Longs a, Longs b) {
    return __builtin_shuffle(a, b, Longs{0, 2, 4, 6, 8, 10, 12, 14});
}
SIMD_INLINE Longs odds(Longs a, Longs b) {
    return __builtin_shuffle(a, b, Longs{1, 3, 5, 7, 9, 11, 13, 15});
}
SIMD_INLINE Longs zip_low(Longs a, Longs b) {
    return __builtin_shuffle(a, b, Longs{0, 8, 1, 9, 2, 10, 3, 11});
}
SIMD_INLINE Longs zip_high(Longs a, Longs b) {
    return __builtin_shuffle(a, b, Longs{4, 12, 5, 13, 6, 14, 7, 15});
}
#endif

typedef uint32_t Narrow __attribute__((vector_size(SIMD_BYTES / 2)));  // as many 8-bit pixels

void widen(const uint32_t* from, uint16_t* to, int32_t count) {
    for (int32_t i = 0; i < count; i += pairs) {
        Longs pixels = __builtin_convertvector(load<Narrow>(from + i), Longs);
        pixels = (pixels | pixels << 16) & 0x0000ffff0000ffff;
        pixels = (pixels | pixels << 8) & 0x00ff00ff00ff00ff;
        store(to + 4 * i, pixels << 8);
    }
}

void narrow(const uint16_t* from, uint32_t* to, int32_t count) {
    for (int32_t i = 0; i < count; i += pairs) {
        Longs pixels = Longs(load<Halves>(from + 4 * i) + 128) >> 8 & 0x00ff00ff00ff00ff;
        pixels = (pixels | pixels >> 8) & 0x0000ffff0000ffff;
        store(to + i, __builtin_convertvector(pixels | pixels >> 16, Narrow));
    }
}

// Averages squares of two by two pixels.
void halve(const uint16_t* above, const uint16_t* below, uint16_t* to, int32_t count) {
    const auto column = [&](int32_t i) {
        return Longs((load<Halves>(above + 4 * i) >> 2) + (load<Halves>(below + 4 * i) >> 2));
    };
    for (int32_t i = 0; i < count; i += pairs) {
        const Longs a = column(2 * i), b = column(2 * i + pairs);
        store(to + 4 * i, Halves(evens(a, b)) + Halves(odds(a, b)));
    }
}

// Doubles the number of pixels. Each lies between two old ones and takes three parts of the near one and one
// part of the far one. Reads an extra pixel on both sides.
void stretch(const uint16_t* near, const uint16_t* far, uint16_t* to, int32_t count) {
    const auto column = [&](int32_t i) {
        const Halves a = load<Halves>(near + 4 * i), b = load<Halves>(far + 4 * i);
        return a - (a >> 2) + (b >> 2);
    };
    for (int32_t i = 0; i < count; i += pairs) {
        const Halves before = column(i - 1) >> 2, here = column(i), after = column(i + 1) >> 2;
        const Halves most = here - (here >> 2);
        const Longs first = Longs(most + before), second = Longs(most + after);
        store(to + 8 * i, zip_low(first, second));
        store(to + 8 * i + 4 * pairs, zip_high(first, second));
    }
}

// Each channel becomes the weighted sum of `taps` channels that are `step` apart, beginning at its own
// position.
void weigh(const uint16_t* from, ptrdiff_t step, const uint16_t* weights, int32_t taps, uint16_t* to,
           int32_t count) {
    constexpr int block = 4;
    const uint16_t rounding = uint16_t(taps / 2);  // makes up for each product being rounded down
    for (int32_t i = 0; i < count; i += pairs * block) {
        Halves sums[block];
        for (Halves& sum : sums) sum = Halves{} + rounding;
        for (int32_t tap = 0; tap < taps; ++tap) {
            const uint16_t* at = from + 4 * i + tap * step;
            const Halves weight = Halves{} + weights[tap];
            for (int k = 0; k < block; ++k)
                sums[k] += multiply_high(load<Halves>(at + 4 * pairs * k), weight);
        }
        for (int k = 0; k < block; ++k) store(to + 4 * (i + pairs * k), sums[k]);
    }
}

}  // namespace stage::raster::SIMD_SET
