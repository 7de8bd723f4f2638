// The brushes of fill.h. Included once for each instruction set.
#include "stage-paint/raster/simd_types.h"
#include "stage-paint/raster/sources.h"
#include "stage-paint/raster/sweep.h"

namespace stage::raster::SIMD_SET {

// Each pixel is handled as two pairs of channels: red and blue, green and alpha, with 8 bits after the binary
// point. `rest` is how much of what is below remains visible, with 65535 for all of it.
SIMD_INLINE Pixels over(Pixels below, Halves red_blue, Halves green_alpha, Halves rest) {
    // Red and blue lie in the low bytes of their halves and are shifted up, while green and alpha
    // already lie in the high ones. The sums have to fit in 16 bits, or they wrap around.
    const Halves rb = multiply_high(Halves(below) << 8, rest) + red_blue;
    const Halves ga = multiply_high(Halves(below) & 0xff00, rest) + green_alpha;
    return Pixels(rb >> 8) | Pixels(ga & 0xff00);
}

struct ColorBrush {
    Halves red_blue, green_alpha, alpha;

    // Full alpha of 65280 becomes 65280 + 255 = 65535. With full coverage, `rest` is then 1, too
    // little to leave anything of what is below. Without the addition it would be 256, and white
    // over white would add up to 65279 + 128 + 255 = 65662, which overflows.
    SIMD_INLINE explicit ColorBrush(Color color)
        : red_blue(pair(color.r, color.b)),
          green_alpha(pair(color.g, color.a)),
          alpha(Halves{} + uint16_t(color.a + (color.a >> 8))) {}
    static SIMD_INLINE Halves pair(uint32_t low, uint32_t high) {
        return Halves(Pixels{} + (low | high << 16));
    }

    SIMD_INLINE void row(int32_t) {}
    SIMD_INLINE void mixed(uint32_t* pixels, int32_t, Pixels coverage) {
        // Copies the coverage into both halves, so that one multiplication serves two channels. It
        // has to fit in 16 bits.
        const Halves part = Halves(coverage | coverage << 16);
        // The 128 is for rounding. With zero coverage, white below becomes 65279 + 128 = 65407,
        // which still gives 255 after the shift instead of 254.
        const Halves rb = multiply_high(red_blue, part) + 128, ga = multiply_high(green_alpha, part) + 128;
        store(pixels, over(load<Pixels>(pixels), rb, ga, 65535 - multiply_high(alpha, part)));
    }
    // The whole run shares one coverage, so the brush's part is computed once. Writes whole
    // vectors: with 8 lanes, a count of 20 touches 24 pixels.
    SIMD_INLINE void even(uint32_t* pixels, int32_t, int32_t count, uint32_t coverage) {
        const Halves part = Halves{} + uint16_t(coverage);
        const Halves rb = multiply_high(red_blue, part) + 128, ga = multiply_high(green_alpha, part) + 128;
        const Halves rest = 65535 - multiply_high(alpha, part);
        for (int32_t i = 0; i < count; i += lanes)
            store(pixels + i, over(load<Pixels>(pixels + i), rb, ga, rest));
    }
};

template <class Source>
struct SourceBrush {
    Source source;
    Halves opacity;

    SIMD_INLINE SourceBrush(const Paint& paint, uint16_t o) : source(paint), opacity(Halves{} + o) {}

    // `at` only receives x, so the row has to be set before anything is drawn in it.
    SIMD_INLINE void row(int32_t y) { source.row(y); }
    SIMD_INLINE void draw(uint32_t* pixels, Pixels colors, Halves part) {
        const Halves rb = multiply_high(Halves(colors) << 8, part) + 128;
        const Halves ga = multiply_high(Halves(colors) & 0xff00, part) + 128;
        const Halves rest = 65535 - multiply_high(alpha_of(colors), part);
        store(pixels, over(load<Pixels>(pixels), rb, ga, rest));
    }
    SIMD_INLINE void mixed(uint32_t* pixels, int32_t x, Pixels coverage) {
        draw(pixels, source.at(x), multiply_high(Halves(coverage | coverage << 16), opacity));
    }
    SIMD_INLINE void even(uint32_t* pixels, int32_t x, int32_t count, uint32_t coverage) {
        const Halves part = multiply_high(Halves{} + uint16_t(coverage), opacity);
        if constexpr (std::is_base_of_v<GradientSource, Source>)
            draw_ahead(pixels, x, count, part);
        else
            for (int32_t i = 0; i < count; i += lanes) draw(pixels + i, source.at(x + i), part);
    }
    // The colour of a gradient takes many steps, each of which waits for the one before. With nothing else in
    // between, the processor can work on more colours at a time.
    SIMD_INLINE void draw_ahead(uint32_t* pixels, int32_t x, int32_t count, Halves part) {
        constexpr int32_t block = 16 * lanes;
        Pixels colors[block / lanes];
        // With 8 lanes a block has 128 pixels, and a count of 300 is drawn as 128, 128 and 44. The
        // last block uses 6 of the 16 vectors.
        for (; count > 0; pixels += block, x += block, count -= block) {
            const int32_t now = std::min(count, block);
            for (int32_t i = 0; i < now; i += lanes) colors[i / lanes] = source.at(x + i);
            for (int32_t i = 0; i < now; i += lanes) draw(pixels + i, colors[i / lanes], part);
        }
    }
};

void fill_color(const Outline& outline, Cells& cells, const Canvas& canvas, Color color) {
    ColorBrush brush(color);
    sweep(outline, cells, canvas, brush);
}

template <class Source>
void fill_source(const Outline& outline, Cells& cells, const Canvas& canvas, const Paint& paint,
                 uint16_t opacity) {
    SourceBrush<Source> brush(paint, opacity);
    sweep(outline, cells, canvas, brush);
}

void fill_paint(const Outline& outline, Cells& cells, const Canvas& canvas, const Paint& paint,
                uint16_t opacity) {
    // Indexed by the paint's kind, so the order has to match the values of that enum. The source
    // is chosen once per fill, not per pixel.
    constexpr decltype(&fill_source<CanvasSource>) fills[] = {
        fill_source<LinearSource>,  fill_source<RadialSource>, fill_source<ConicSource>,
        fill_source<DiamondSource>, fill_source<ImageSource>,  fill_source<TexelSource>,
        fill_source<CanvasSource>,
    };
    fills[int(paint.kind)](outline, cells, canvas, paint, opacity);
}

// Needs no outline or cells, since coverage is full: each row of the overlap is a single even run.
// Both boxes use the same coordinates.
void draw_canvas(const Canvas& source, const Canvas& canvas, uint16_t opacity) {
    Paint paint;
    paint.canvas = source;
    SourceBrush<CanvasSource> brush(paint, opacity);
    const Box box = source.box.common(canvas.box);
    for (int32_t y = box.top; y < box.bottom; ++y) {
        brush.row(y);
        canvas_row(canvas, y).even(box.left, box.right, opaque, brush);
    }
}

}  // namespace stage::raster::SIMD_SET
