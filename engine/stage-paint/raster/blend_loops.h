// The blend modes of blend.h. Included once for each instruction set.
//
// All colours are premultiplied. `s` is the group and `d` what is below it. A mix gives the colour where both
// overlap, multiplied by both alphas. So its formulas are those for straight colours with the multiplication
// already done.
#include "stage-paint/raster/rows.h"
#include "stage-paint/raster/simd_types.h"

namespace stage::raster::SIMD_SET {

struct Rgb {
    Floats r, g, b;
};
struct Layer {
    Rgb color;
    Floats a;
};

// Replaces a divisor that is zero or negative by 1. Both sides of a choice are computed in every
// lane, so a division has to stay finite even where its result is then dropped.
SIMD_INLINE Floats safe(Floats divisor) {
    return divisor > 0 ? divisor : Floats{} + 1;
}

// --- Mixes of single channels: (s, alpha of s, d, alpha of d)

struct Multiply {
    static SIMD_INLINE Floats mix(Floats s, Floats, Floats d, Floats) { return s * d; }
};
struct Screen {
    static SIMD_INLINE Floats mix(Floats s, Floats sa, Floats d, Floats da) {
        return s * da + d * sa - s * d;
    }
};
struct HardLight {
    static SIMD_INLINE Floats mix(Floats s, Floats sa, Floats d, Floats da) {
        // A straight colour of at most 0.5 means 2 * s <= sa. With s = 0.3, sa = 0.4, d = 0.5 and
        // da = 1, the second case gives 0.4 - 2 * 0.5 * 0.1 = 0.3: the straight result 0.75 times
        // both alphas.
        return 2 * s <= sa ? 2 * s * d : sa * da - 2 * (da - d) * (sa - s);
    }
};
struct Overlay {
    static SIMD_INLINE Floats mix(Floats s, Floats sa, Floats d, Floats da) {
        return HardLight::mix(d, da, s, sa);
    }
};
struct Darken {
    static SIMD_INLINE Floats mix(Floats s, Floats sa, Floats d, Floats da) { return lesser(s * da, d * sa); }
};
struct Lighten {
    static SIMD_INLINE Floats mix(Floats s, Floats sa, Floats d, Floats da) {
        return greater(s * da, d * sa);
    }
};
struct ColorDodge {
    static SIMD_INLINE Floats mix(Floats s, Floats sa, Floats d, Floats da) {
        const Floats rest = sa - s, lit = sa * lesser(da, d * sa / safe(rest));
        // Black below is tested first, so it stays black even under a fully bright s, where rest
        // is 0.
        return d > 0 ? (rest > 0 ? lit : sa * da) : Floats{};
    }
};
struct ColorBurn {
    static SIMD_INLINE Floats mix(Floats s, Floats sa, Floats d, Floats da) {
        const Floats burnt = sa * (da - lesser(da, (da - d) * sa / safe(s)));
        // White below is tested first and stays white even where s is 0; elsewhere a black s gives
        // black.
        return d < da ? (s > 0 ? burnt : Floats{}) : sa * da;
    }
};
struct SoftLight {
    static SIMD_INLINE Floats mix(Floats s, Floats sa, Floats d, Floats da) {
        // m is the straight colour below; where da is 0, d is 0 too and m becomes 0. The sign of
        // twice decides whether the group darkens or brightens, since way is not negative in
        // either case.
        const Floats m = d / safe(da), twice = 2 * s - sa;
        const Floats curve = m <= 0.25f ? ((16 * m - 12) * m + 4) * m : square_root(m);
        const Floats way = twice <= 0 ? m - m * m : curve - m;
        return d * sa + da * twice * way;
    }
};
struct Difference {
    static SIMD_INLINE Floats mix(Floats s, Floats sa, Floats d, Floats da) {
        return absolute(s * da - d * sa);
    }
};
struct Exclusion {
    static SIMD_INLINE Floats mix(Floats s, Floats sa, Floats d, Floats da) {
        return s * da + d * sa - 2 * s * d;
    }
};

// --- Mixes of whole colours. Both have been scaled so that `most` is white.

SIMD_INLINE Floats least_of(Rgb c) {
    return lesser(lesser(c.r, c.g), c.b);
}
SIMD_INLINE Floats most_of(Rgb c) {
    return greater(greater(c.r, c.g), c.b);
}
SIMD_INLINE Floats luminosity(Rgb c) {
    return 0.3f * c.r + 0.59f * c.g + 0.11f * c.b;
}

// Adds the same amount to each channel. The weights of luminosity add up to 1, so this reaches the
// wanted value, and scaling around that grey keeps it. Red (1, 0, 0) with wanted = 0.59 and most =
// 1 becomes (1.29, 0.29, 0.29), is scaled by 0.41 / 0.7 and ends near (1, 0.41, 0.41).
SIMD_INLINE Rgb with_luminosity(Rgb c, Floats wanted, Floats most) {
    const Floats more = wanted - luminosity(c);
    c = {c.r + more, c.g + more, c.b + more};
    // Colours that leave the range are moved towards their grey.
    const Floats low = least_of(c), high = most_of(c);
    const Floats down = low < 0 ? wanted / safe(wanted - low) : Floats{} + 1;
    const Floats up = high > most ? (most - wanted) / safe(high - wanted) : Floats{} + 1;
    // The smaller factor suits both ends: down brings the lowest channel to 0, up the highest to
    // most.
    const Floats scale = lesser(down, up);
    return {wanted + (c.r - wanted) * scale, wanted + (c.g - wanted) * scale,
            wanted + (c.b - wanted) * scale};
}
// Moves the lowest channel to 0 and the highest to wanted: (0.2, 0.5, 0.8) with 0.3 gives (0,
// 0.15, 0.3). A grey has no differences to scale and becomes black.
SIMD_INLINE Rgb with_saturation(Rgb c, Floats wanted) {
    const Floats low = least_of(c), scale = wanted / safe(most_of(c) - low);
    return {(c.r - low) * scale, (c.g - low) * scale, (c.b - low) * scale};
}
SIMD_INLINE Floats saturation(Rgb c) {
    return most_of(c) - least_of(c);
}

struct Hue {
    static SIMD_INLINE Rgb mix(Rgb s, Rgb d, Floats most) {
        // Saturation goes first because setting it changes the luminosity, which the outer call
        // then sets to that of d.
        return with_luminosity(with_saturation(s, saturation(d)), luminosity(d), most);
    }
};
struct Saturation {
    static SIMD_INLINE Rgb mix(Rgb s, Rgb d, Floats most) {
        return with_luminosity(with_saturation(d, saturation(s)), luminosity(d), most);
    }
};
struct ColorOf {
    static SIMD_INLINE Rgb mix(Rgb s, Rgb d, Floats most) { return with_luminosity(s, luminosity(d), most); }
};
struct Luminosity {
    static SIMD_INLINE Rgb mix(Rgb s, Rgb d, Floats most) { return with_luminosity(d, luminosity(s), most); }
};

// --- How a group is combined with what is below it

template <class Mix>
struct Channelwise {
    static SIMD_INLINE Layer blend(const Layer& s, const Layer& d) {
        const auto channel = [&](Floats from, Floats below) {
            // Adds the part covered by the group alone, the part covered only by what is below,
            // and the overlap. Multiply with s = 0.5, s.a = 0.5 (white) over an opaque d = 0.5
            // gives 0 + 0.25 + 0.25 = 0.5, so white changes nothing.
            return from * (1 - d.a) + below * (1 - s.a) + Mix::mix(from, s.a, below, d.a);
        };
        return {{channel(s.color.r, d.color.r), channel(s.color.g, d.color.g), channel(s.color.b, d.color.b)},
                s.a + d.a - s.a * d.a};
    }
};
template <class Mix>
struct Whole {
    static SIMD_INLINE Layer blend(const Layer& s, const Layer& d) {
        // Multiplying each colour by the other's alpha brings both to the scale s.a * d.a, where
        // luminosity and saturation can be compared. The result already carries both alphas, so
        // channel adds it as it is.
        const Rgb mixed = Mix::mix({s.color.r * d.a, s.color.g * d.a, s.color.b * d.a},
                                   {d.color.r * s.a, d.color.g * s.a, d.color.b * s.a}, s.a * d.a);
        const auto channel = [&](Floats from, Floats below, Floats both) {
            return from * (1 - d.a) + below * (1 - s.a) + both;
        };
        return {{channel(s.color.r, d.color.r, mixed.r), channel(s.color.g, d.color.g, mixed.g),
                 channel(s.color.b, d.color.b, mixed.b)},
                s.a + d.a - s.a * d.a};
    }
};
struct Erase {
    static SIMD_INLINE Layer blend(const Layer& s, const Layer& d) {
        const Floats rest = 1 - s.a;
        return {{d.color.r * rest, d.color.g * rest, d.color.b * rest}, d.a * rest};
    }
};
// How much remains of the group and of what is below it: nothing, everything, the other's alpha, or 1 minus
// that.
enum class Part { None, All, Alpha, Rest };
template <Part above, Part below>
struct Cut {
    template <Part part>
    static SIMD_INLINE Floats factor(Floats other) {
        if (part == Part::Rest) return 1 - other;
        return part == Part::Alpha ? other : Floats{} + (part == Part::All ? 1.0f : 0.0f);
    }
    static SIMD_INLINE Layer blend(const Layer& s, const Layer& d) {
        // Each layer is weighed by the alpha of the other one. With Alpha and Rest the new alpha
        // is s.a * d.a + d.a * (1 - s.a) = d.a, so the shape below is kept.
        const Floats a = factor<above>(d.a), b = factor<below>(s.a);
        return {{s.color.r * a + d.color.r * b, s.color.g * a + d.color.g * b, s.color.b * a + d.color.b * b},
                s.a * a + d.a * b};
    }
};
struct Plus {
    static SIMD_INLINE Layer blend(const Layer& s, const Layer& d) {
        return {{s.color.r + d.color.r, s.color.g + d.color.g, s.color.b + d.color.b}, s.a + d.a};
    }
};

SIMD_INLINE Layer to_layer(Pixels pixels) {
    const auto channel = [&](int shift) { return to_floats(Ints(pixels >> shift & 255)) * (1 / 255.0f); };
    return {{channel(0), channel(8), channel(16)}, channel(24)};
}
// The added half makes dropping the fraction round to the nearest byte: 0.5 becomes 127.5 + 0.5 =
// 128. The limits also catch the sums of Plus that pass 1.
SIMD_INLINE Floats to_byte(Floats value) {
    return lesser(greater(value, Floats{}), Floats{} + 1) * 255 + 0.5f;
}
SIMD_INLINE Pixels to_pixels(const Layer& layer) {
    // No colour may exceed its alpha.
    const Floats alpha = to_byte(layer.a);
    const auto channel = [&](Floats v) { return Pixels(to_ints(lesser(to_byte(v), alpha))); };
    return channel(layer.color.r) | channel(layer.color.g) << 8 | channel(layer.color.b) << 16 |
           Pixels(to_ints(alpha)) << 24;
}

template <class Mode>
struct BlendBrush {
    const Canvas& source;
    const uint32_t* line = nullptr;

    // Shifts the pointer so that x of the canvas can index it: with a left edge of 10, x = 12
    // reads the third pixel of the row. Has to run before even, which reads line.
    SIMD_INLINE void row(int32_t y) { line = source.row(y) - source.box.left; }
    SIMD_INLINE void even(uint32_t* pixels, int32_t x, int32_t count, uint32_t) {
        // Works on whole vectors, so the last step may read and write past count; the rows need
        // room there, or a caller that handles the end.
        for (int32_t i = 0; i < count; i += lanes) {
            const Layer above = to_layer(load<Pixels>(line + x + i)),
                        below = to_layer(load<Pixels>(pixels + i));
            store(pixels + i, to_pixels(Mode::blend(above, below)));
        }
    }
};

template <class Mode>
void blend_with(const Canvas& source, const Canvas& canvas) {
    BlendBrush<Mode> brush{source};
    const Box box = source.box.common(canvas.box);
    for (int32_t y = box.top; y < box.bottom; ++y) {
        brush.row(y);
        canvas_row(canvas, y).even(box.left, box.right, opaque, brush);
    }
}

void blend_canvas(const Canvas& source, const Canvas& canvas, PaintBlend mode) {
    // Indexed by the number of the mode, so the order must match PaintBlend exactly, and a new
    // mode needs its entry at the same place. Normal must be handled before, as its entry cannot
    // be called.
    constexpr decltype(&blend_with<Erase>) modes[] = {
        blend_with<Erase>,
        nullptr,  // normal: see draw_canvas
        blend_with<Channelwise<Multiply>>,
        blend_with<Channelwise<Screen>>,
        blend_with<Channelwise<Overlay>>,
        blend_with<Channelwise<Darken>>,
        blend_with<Channelwise<Lighten>>,
        blend_with<Channelwise<ColorDodge>>,
        blend_with<Channelwise<ColorBurn>>,
        blend_with<Channelwise<HardLight>>,
        blend_with<Channelwise<SoftLight>>,
        blend_with<Channelwise<Difference>>,
        blend_with<Channelwise<Exclusion>>,
        blend_with<Whole<Hue>>,
        blend_with<Whole<Saturation>>,
        blend_with<Whole<ColorOf>>,
        blend_with<Whole<Luminosity>>,
        blend_with<Plus>,
        blend_with<Cut<Part::Rest, Part::All>>,
        blend_with<Cut<Part::Alpha, Part::None>>,
        blend_with<Cut<Part::None, Part::Alpha>>,
        blend_with<Cut<Part::Rest, Part::None>>,
        blend_with<Cut<Part::Alpha, Part::Rest>>,
        blend_with<Cut<Part::Rest, Part::Alpha>>,
        blend_with<Cut<Part::Rest, Part::Rest>>,
    };
    modes[int(mode)](source, canvas);
}

}  // namespace stage::raster::SIMD_SET
