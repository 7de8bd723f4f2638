// Fills of one colour. Included by simd.h for each instruction set.
#include "stage-paint/raster/sweep.h"

namespace stage::raster::SIMD_SET {

// Each pixel is worked on as two pairs of channels, red and blue, green and alpha, with 8 bits behind the
// point.
SIMD_INLINE Pixels over(Pixels below, Halves red_blue, Halves green_alpha, Halves rest) {
    const Halves rb = multiply_high(Halves(below) << 8, rest) + red_blue;
    const Halves ga = multiply_high(Halves(below) & 0xff00, rest) + green_alpha;
    return Pixels(rb >> 8) | Pixels(ga & 0xff00);
}

struct ColorBrush {
    Halves red_blue, green_alpha, alpha;  // alpha: 65535 is opaque

    SIMD_INLINE explicit ColorBrush(Color color)
        : red_blue(pair(color.r, color.b)),
          green_alpha(pair(color.g, color.a)),
          alpha(Halves{} + uint16_t(color.a + (color.a >> 8))) {}

    static SIMD_INLINE Halves pair(uint32_t low, uint32_t high) { return Halves(Pixels{} + (low | high << 16)); }

    SIMD_INLINE void begin_row(int32_t) {}

    SIMD_INLINE void mixed(uint32_t* pixels, int32_t, Pixels coverage) {
        const Halves part = Halves(coverage | coverage << 16);
        const Halves rb = multiply_high(red_blue, part) + 128, ga = multiply_high(green_alpha, part) + 128;
        store(pixels, over(load<Pixels>(pixels), rb, ga, 65535 - multiply_high(alpha, part)));
    }

    SIMD_INLINE void even(uint32_t* pixels, int32_t, int32_t count, uint32_t coverage) {
        const Halves part = Halves{} + uint16_t(coverage);
        const Halves rb = multiply_high(red_blue, part) + 128, ga = multiply_high(green_alpha, part) + 128;
        const Halves rest = 65535 - multiply_high(alpha, part);
        for (int32_t i = 0; i < count; i += lanes)
            store(pixels + i, over(load<Pixels>(pixels + i), rb, ga, rest));
    }
};

void fill_color(const Outline& outline, int32_t band, Cells& cells, const Canvas& canvas, Color color) {
    ColorBrush brush(color);
    sweep(outline, band, cells, canvas, brush);
}

}  // namespace stage::raster::SIMD_SET
