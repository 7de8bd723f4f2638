// Provides colours pixel by pixel: `row(y)` prepares a row, and `at(x)` returns a vector of premultiplied
// pixels. Included once for each instruction set.
namespace stage::raster::SIMD_SET {

// A position that changes evenly along a row. Only the steps within the row use 32-bit floats.
struct Walk {
    double x_step, y_step, origin;
    float start = 0, step = 0;

    SIMD_INLINE Walk(double x, double y, double o) : x_step(x), y_step(y), origin(o), step(float(x)) {}
    SIMD_INLINE void row(int32_t y) { start = float(origin + y_step * y); }
    SIMD_INLINE Floats at(int32_t x) const { return start + (counting() + float(x)) * step; }
};

struct GradientSource {
    const uint32_t* colors;
    float last;
    bool gentle;  // neighbours are less than two colours apart
    Walk x, y;

    SIMD_INLINE explicit GradientSource(const Paint& paint)
        : colors(paint.pixels),
          last(float(paint.last)),
          gentle(lanes > 4 && paint.color_step < 1.99f),
          x(paint.to_brush.a, paint.to_brush.c, paint.to_brush.e),
          y(paint.to_brush.b, paint.to_brush.d, paint.to_brush.f) {}
    SIMD_INLINE void row(int32_t at) {
        x.row(at);
        y.row(at);
    }
    SIMD_INLINE Pixels color(Floats offset) const {
        // Uses the last colour also if the offset is NaN, which happens far outside a tiny circle.
        const Ints near = to_ints(lesser(offset * last + 0.5f, Floats{} + last));
        const Ints places = greater(near, Ints{});
        if (!gentle) return gather(colors, places);
        // Picking from two vectors is much faster than loading each pixel. The border between the vectors is
        // put in the middle of the indices, so that those below it become negative and pick from the second
        // vector.
        const Ints middle = greater(from_lane(places, lanes / 2 - 1), from_lane(places, lanes / 2));
        const uint32_t* border = colors + middle[0];
        return choose(load<Pixels>(border), load<Pixels>(border - lanes), places - middle);
    }
};

struct LinearSource : GradientSource {
    SIMD_INLINE explicit LinearSource(const Paint& paint) : GradientSource(paint) {}
    SIMD_INLINE Pixels at(int32_t i) const { return color(x.at(i)); }
};

struct RadialSource : GradientSource {
    float focus;
    SIMD_INLINE explicit RadialSource(const Paint& paint) : GradientSource(paint), focus(paint.focus) {}
    SIMD_INLINE Pixels at(int32_t i) const {
        const Floats u = x.at(i), v = y.at(i);
        return color(square_root(u * u + v * v) - u * focus);
    }
};

struct DiamondSource : GradientSource {
    SIMD_INLINE explicit DiamondSource(const Paint& paint) : GradientSource(paint) {}
    SIMD_INLINE Pixels at(int32_t i) const { return color(absolute(x.at(i)) + absolute(y.at(i))); }
};

struct ConicSource : GradientSource {
    SIMD_INLINE explicit ConicSource(const Paint& paint) : GradientSource(paint) {}
    SIMD_INLINE Pixels at(int32_t i) const { return color(turn(x.at(i), y.at(i))); }

    // The angle as a fraction of a full turn, accurate to a millionth.
    static SIMD_INLINE Floats turn(Floats u, Floats v) {
        const Floats au = absolute(u), av = absolute(v);
        const Floats less = au < av ? au : av, more = au < av ? av : au;
        const Floats a = less / (more > 0 ? more : Floats{} + 1), s = a * a;
        Floats t = s * -0.00208976521f + 0.00900657587f;
        t = t * s - 0.0191699877f;
        t = t * s + 0.0310903754f;
        t = t * s - 0.0529917699f;
        t = (t * s + 0.159154121f) * a;
        t = av > au ? 0.25f - t : t;
        t = u < 0 ? 0.5f - t : t;
        return v < 0 ? 1 - t : t;
    }
};

// An image that is drawn pixel for pixel.
struct TexelSource {
    const Paint& paint;
    int32_t left, top;
    const uint32_t* line = nullptr;

    SIMD_INLINE explicit TexelSource(const Paint& p)
        : paint(p), left(int32_t(std::floor(p.to_brush.e))), top(int32_t(std::floor(p.to_brush.f))) {}
    SIMD_INLINE void row(int32_t y) {
        line = paint.pixels + ptrdiff_t(place(y + top, paint.height)) * paint.width;
    }
    SIMD_INLINE int32_t place(int32_t at, int32_t size) const {
        if (uint32_t(at) < uint32_t(size)) return at;
        if (paint.mode == ImageMode::Repeat) return at % size + (at % size < 0 ? size : 0);
        if (paint.mode != ImageMode::Reflect) return at < 0 ? 0 : size - 1;
        const int32_t both = at % (2 * size) + (at % (2 * size) < 0 ? 2 * size : 0);
        return both < size ? both : 2 * size - 1 - both;
    }
    SIMD_INLINE Pixels at(int32_t x) const {
        x += left;
        if (x >= 0 && x + lanes <= paint.width) return load<Pixels>(line + x);
        Pixels pixels = {};
        for (int i = 0; i < lanes; ++i) pixels[i] = line[place(x + i, paint.width)];
        return pixels;
    }
};

// An image with any transform: each pixel is interpolated between the four around its position.
struct ImageSource {
    const uint32_t* pixels;
    int32_t width, height;
    ImageMode mode;
    Walk x, y;

    SIMD_INLINE explicit ImageSource(const Paint& paint)
        : pixels(paint.pixels),
          width(paint.width),
          height(paint.height),
          mode(paint.mode),
          x(paint.to_brush.a, paint.to_brush.c, paint.to_brush.e - 0.5),
          y(paint.to_brush.b, paint.to_brush.d, paint.to_brush.f - 0.5) {}
    SIMD_INLINE void row(int32_t at) {
        start(x, at, width);
        start(y, at, height);
    }
    // Keeps positions on a repeated image small, and so their errors too.
    SIMD_INLINE void start(Walk& walk, int32_t at, int32_t size) const {
        double place = walk.origin + walk.y_step * at;
        if (mode == ImageMode::Repeat || mode == ImageMode::Reflect)
            place -= std::floor(place / (2 * size)) * 2 * size;
        walk.start = float(place);
    }

    struct Pair {
        Ints first, second;
        Halves part;  // how much the second one counts, in both halves of a lane
    };
    SIMD_INLINE Pair pair(Floats at, int32_t size) const {
        float end = float(size);
        if (mode == ImageMode::Repeat || mode == ImageMode::Reflect) {
            if (mode == ImageMode::Reflect) end *= 2;
            at -= to_floats(floor_of(at * (1 / end))) * end;
        }
        // Needed if a position is so far away that its remainder means nothing.
        at = at > -1 ? at : Floats{} - 1;
        at = at < end ? at : Floats{} + end;
        const Ints first = floor_of(at);
        const Pixels part = Pixels(to_ints((at - to_floats(first)) * 65535));
        return {place(first, size), place(first + 1, size), Halves(part | part << 16)};
    }
    SIMD_INLINE Ints place(Ints at, int32_t size) const {
        if (mode == ImageMode::Repeat) {
            at = at >= size ? at - size : at;
        } else if (mode == ImageMode::Reflect) {
            at = at >= 2 * size ? at - 2 * size : at;
            at = at >= size ? 2 * size - 1 - at : at;
        }
        at = at < 0 ? Ints{} : at;
        return at < size ? at : Ints{} + (size - 1);
    }

    struct Mean {
        Halves red_blue, green_alpha;  // with 8 bits after the binary point
    };
    static SIMD_INLINE Halves between(Halves a, Halves b, Halves part) {
        return multiply_high(a, 65535 - part) + multiply_high(b, part);
    }
    static SIMD_INLINE Mean between(Pixels a, Pixels b, Halves part) {
        return {between(Halves(a) << 8, Halves(b) << 8, part),
                between(Halves(a) & 0xff00, Halves(b) & 0xff00, part)};
    }
    SIMD_INLINE Pixels at(int32_t i) const {
        const Pair u = pair(x.at(i), width), v = pair(y.at(i), height);
        const Ints above = v.first * width, below = v.second * width;
        const Mean a = between(gather(pixels, above + u.first), gather(pixels, above + u.second), u.part);
        const Mean b = between(gather(pixels, below + u.first), gather(pixels, below + u.second), u.part);
        const Halves red_blue = between(a.red_blue, b.red_blue, v.part) + 128;
        const Halves green_alpha = between(a.green_alpha, b.green_alpha, v.part) + 128;
        return Pixels(red_blue >> 8) | Pixels(green_alpha & 0xff00);
    }
};

// A group that has been drawn before.
struct CanvasSource {
    const Canvas& canvas;
    const uint32_t* line = nullptr;

    SIMD_INLINE explicit CanvasSource(const Paint& paint) : canvas(paint.canvas) {}
    SIMD_INLINE void row(int32_t y) { line = canvas.row(y) - canvas.box.left; }
    SIMD_INLINE Pixels at(int32_t x) const { return load<Pixels>(line + x); }
};

}  // namespace stage::raster::SIMD_SET
