#include "stage-paint/raster/lines.h"

#include <cmath>
#include <limits>
#include <vector>

namespace stage::raster {

namespace {

typedef double Vec __attribute__((vector_size(16)));  // x and y in units
typedef int64_t VecBits __attribute__((vector_size(16)));

// Adding this rounds to a whole number, which ends up in the low bits.
constexpr double round_magic = 0x1.8p52;

struct Place {
    int32_t x, y;
};
inline Place nearest_unit(Vec p) {
    const VecBits bits = VecBits(p + round_magic);
    return {int32_t(bits[0]), int32_t(bits[1])};
}
inline Vec lesser(Vec a, Vec b) {
    return a < b ? a : b;
}
inline Vec greater(Vec a, Vec b) {
    return a > b ? a : b;
}

// Collects the lines of one outline. Each thread keeps one, so that thousands of outlines allocate nothing.
class Writer {
  public:
    void begin() { count_ = 0; }

    // `end_of(i)` returns the end of line i. All state stays in registers during the loop.
    template <class EndOf>
    Place add(Place from, size_t count, EndOf&& end_of) {
        if (ends_.size() < count_ + count) ends_.resize(2 * (count_ + count));
        Ends* at = ends_.data() + count_;
        for (size_t i = 0; i < count; ++i) {
            const Place to = end_of(i);
            *at = {from, to};
            at += from.y != to.y;
            from = to;
        }
        count_ = size_t(at - ends_.data());
        return from;
    }
    Place add(Place from, Place to) {
        return add(from, 1, [to](size_t) { return to; });
    }

    Outline finish(FillRule rule, const Box& box, Supply& supply) {
        if (count_ == 0) return {};
        Outline outline{.line_count = int32_t(count_), .even_odd = rule == FillRule::EvenOdd, .box = box};
        if (!sort_by_band(outline, supply)) {
            Line* lines = supply.make<Line>(count_);
            for (size_t i = 0; i < count_; ++i) lines[i] = make_line(ends_[i]);
            outline.lines = lines;
        }
        return outline;
    }

  private:
    struct Ends {
        Place from, to;
    };
    struct Bands {
        int32_t first, last;
    };

    static Line make_line(const Ends& ends) {
        const auto [from, to] = ends;
        const int32_t dx = to.x - from.x, dy = to.y - from.y;
        const bool down = dy > 0;
        return {down ? from.x : to.x, down ? from.y : to.y, dy,
                float(std::abs(dy)) / float(std::max(std::abs(dx), 1)), int64_t(double(dx) / dy * 0x1p32)};
    }

    static Bands bands_of(const Ends& ends, int32_t first_band) {
        constexpr int32_t height = band_rows * unit;
        const auto [top, bottom] = std::minmax(ends.from.y, ends.to.y);
        return {top / height - first_band, (bottom - 1) / height - first_band};
    }

    // Gives each band a list of the lines that reach into it. That doesn't pay off if most lines reach into
    // many bands.
    bool sort_by_band(Outline& outline, Supply& supply) {
        const int32_t first_band = outline.box.top / band_rows;
        const int32_t bands = (outline.box.bottom - 1) / band_rows - first_band + 1;
        if (bands == 1) return false;
        int32_t* starts = supply.make<int32_t>(size_t(bands) + 2);
        std::fill_n(starts, bands + 2, 0);
        for (size_t i = 0; i < count_; ++i)
            for (auto [band, last] = bands_of(ends_[i], first_band); band <= last; ++band) ++starts[band + 2];
        for (int32_t i = 0; i <= bands; ++i) starts[i + 1] += starts[i];
        const size_t total = size_t(starts[bands + 1]);
        if (total > 4 * count_ + 1000) return false;

        // While lines are being placed, starts[i + 1] is where the next line of band i goes.
        Line* lines = supply.make<Line>(total);
        for (size_t i = 0; i < count_; ++i) {
            const Line line = make_line(ends_[i]);
            for (auto [band, last] = bands_of(ends_[i], first_band); band <= last; ++band)
                lines[starts[band + 1]++] = line;
        }
        outline.lines = lines;
        outline.starts = starts;
        return true;
    }

    std::vector<Ends> ends_;
    size_t count_ = 0;
};
thread_local Writer writer;

// Draws curves as lines whose corners lie slightly outside the curve, so that the area stays the same. A
// chord over a step h misses the curve by at most h²/8 of the second derivative, and by two thirds of that on
// average. The corners make up for this, except for the two fixed ones at the ends. How far they move is
// itself a cubic in t.
struct Curve {
    Vec c3, c2, c1, c0;
    size_t count;

    Place at(size_t i, double step) const {
        const double t = double(i) * step;
        return nearest_unit(((c3 * t + c2) * t + c1) * t + c0);
    }
};

inline double length_squared(Vec a) {
    const Vec b = a * a;
    return b[0] + b[1];
}

inline size_t line_count(double second_difference_squared, double factor) {
    constexpr double tolerance = 1.25 * flatten_tolerance * unit;  // errors go both ways
    const double count =
        std::ceil(std::sqrt(std::sqrt(second_difference_squared) * (factor / (8 * tolerance))));
    return count > 1 ? size_t(count) : 1;
}

// How far corners are moved, as a part of the second derivative.
inline double corner_shift(size_t count) {
    return count > 1 ? 1 / (12 * double(count) * double(count - 1)) : 0;
}

Curve quad_curve(const Vec* p) {
    const Vec c2 = p[0] - 2 * p[1] + p[2], c1 = 2 * (p[1] - p[0]);
    const size_t count = line_count(length_squared(c2), 2);
    return {Vec{}, c2, c1, p[0] - c2 * (2 * corner_shift(count)), count};
}

Curve cubic_curve(const Vec* p) {
    const Vec a = p[0] - 2 * p[1] + p[2], b = p[1] - 2 * p[2] + p[3];
    const Vec c3 = b - a, c2 = 3 * a, c1 = 3 * (p[1] - p[0]);
    const size_t count = line_count(std::max(length_squared(a), length_squared(b)), 6);
    const double shift = corner_shift(count);
    return {c3, c2, c1 - c3 * (6 * shift), p[0] - c2 * (2 * shift), count};
}

void add_curve(Place& from, const Curve& curve, Vec end) {
    const double step = 1 / double(curve.count);
    from = writer.add(from, curve.count - 1, [&](size_t i) { return curve.at(i + 1, step); });
    from = writer.add(from, nearest_unit(end));
}

// For paths within the region.
struct PlainTracer {
    Place from = {}, start = {};

    void move(Vec to) { from = start = nearest_unit(to); }
    void close() { from = writer.add(from, start); }
    void line(const Vec* p) { from = writer.add(from, nearest_unit(p[1])); }
    void quad(const Vec* p) { add_curve(from, quad_curve(p), p[2]); }
    void cubic(const Vec* p) { add_curve(from, cubic_curve(p), p[3]); }
};

// For paths that leave the region. Whatever is above, below or to the right has no effect; whatever is to the
// left is drawn along the left border.
struct ClippingTracer {
    Vec low, high;  // the region
    Vec from, start;

    void move(Vec to) { from = start = to; }
    void close() {
        add(from, start);
        from = start;
    }
    void line(const Vec* p) { line_to(p[1]); }
    void quad(const Vec* p) {
        const Vec cubic[] = {p[0], p[0] + (p[1] - p[0]) * (2 / 3.0), p[2] + (p[1] - p[2]) * (2 / 3.0), p[2]};
        this->cubic(cubic);
    }
    // Splits large curves in halves, so that parts outside cost nothing, however large they are.
    void cubic(const Vec* p) {
        const Vec least = lesser(lesser(p[0], p[1]), lesser(p[2], p[3]));
        const Vec most = greater(greater(p[0], p[1]), greater(p[2], p[3]));
        if (most[0] <= low[0] || least[0] >= high[0] || most[1] <= low[1] || least[1] >= high[1]) {
            line_to(p[3]);
            return;
        }
        const Curve curve = cubic_curve(p);
        if (curve.count > 64) {
            const Vec a = (p[0] + p[1]) / 2, b = (p[1] + p[2]) / 2, c = (p[2] + p[3]) / 2;
            const Vec ab = (a + b) / 2, bc = (b + c) / 2, middle = (ab + bc) / 2;
            const Vec first[] = {p[0], a, ab, middle}, second[] = {middle, bc, c, p[3]};
            cubic(first);
            cubic(second);
            return;
        }
        for (size_t i = 1; i < curve.count; ++i) {
            const double t = double(i) / double(curve.count);
            line_to(((curve.c3 * t + curve.c2) * t + curve.c1) * t + curve.c0);
        }
        line_to(p[3]);
    }

    void line_to(Vec to) {
        add(from, to);
        from = to;
    }

    void add(Vec a, Vec b) {
        if (a[1] == b[1] || std::max(a[1], b[1]) <= low[1] || std::min(a[1], b[1]) >= high[1]) return;
        const Vec slope = (b - a) / (b[1] - a[1]), back = (b - a) / (b[0] - a[0]);
        const auto at_y = [&](Vec p, double y) {
            return y == p[1] ? p : Vec{a[0] + slope[0] * (y - a[1]), y};
        };
        Vec c = at_y(a, std::clamp(a[1], low[1], high[1])), d = at_y(b, std::clamp(b[1], low[1], high[1]));
        // One piece for each side of the left and right border. Neighbouring pieces share their ends.
        const auto at_x = [&](double x) {
            const double y = a[1] + back[1] * (x - a[0]);
            return Vec{x, std::clamp(y, std::min(c[1], d[1]), std::max(c[1], d[1]))};
        };
        const bool right = d[0] > c[0];
        const double borders[] = {right ? low[0] : high[0], right ? high[0] : low[0]};
        for (const double x : borders) {
            if (!(std::min(c[0], d[0]) < x && x < std::max(c[0], d[0]))) continue;
            const Vec middle = at_x(x);
            add_piece(c, middle);
            c = middle;
        }
        add_piece(c, d);
    }
    void add_piece(Vec a, Vec b) {
        if (std::min(a[0], b[0]) >= high[0]) return;
        a[0] = std::clamp(a[0], low[0], high[0]);
        b[0] = std::clamp(b[0], low[0], high[0]);
        writer.add(nearest_unit(a), nearest_unit(b));
    }
};

template <class Tracer>
void trace(std::span<const Verb> verbs, const Vec* next, Tracer tracer) {
    Vec p[4] = {}, start = {};  // p[0] is the current point
    bool open = false;
    for (const Verb verb : verbs) {
        const int count = verb_points(verb);
        for (int i = 1; i <= count; ++i) p[i] = *next++;
        if ((verb == Verb::Move || verb == Verb::Close) && open) tracer.close();
        switch (verb) {
            case Verb::Move:
                tracer.move(start = p[1]);
                break;
            case Verb::Line:
                tracer.line(p);
                break;
            case Verb::Quad:
                tracer.quad(p);
                break;
            case Verb::Cubic:
                tracer.cubic(p);
                break;
            case Verb::Close:
                break;
        }
        open = verb != Verb::Move && verb != Verb::Close;
        p[0] = verb == Verb::Close ? start : p[count];
    }
    if (open) tracer.close();
}

struct Bounds {
    Vec low = {1e300, 1e300}, high = {-1e300, -1e300};

    void add(Vec p) {
        low = lesser(low, p);
        high = greater(high, p);
    }
};

// Larger by a pixel, since the corners of curves lie slightly outside.
Box pixel_box(const Bounds& bounds, const Box& region) {
    const auto pixel = [](double units, double more) {
        return int32_t(std::clamp(std::floor(units / unit) + more, -1e9, 1e9));
    };
    return Box{pixel(bounds.low[0], 0), pixel(bounds.low[1], 0), pixel(bounds.high[0], 1),
               pixel(bounds.high[1], 1)}
        .common(region);
}

// The points of one path in units. Each thread keeps one, so that thousands of paths allocate nothing.
struct Points {
    std::vector<Vec> all;
    Bounds bounds;
    bool finite = true;

    void read(PathView path, const Affine& to_pixels) {
        all.resize(path.points.size());
        bounds = {};
        const Vec x_axis = Vec{to_pixels.a, to_pixels.b} * unit,
                  y_axis = Vec{to_pixels.c, to_pixels.d} * unit,
                  origin = Vec{to_pixels.e, to_pixels.f} * unit;
        Vec sum = {};  // a sum of zeros, or else NaN
        for (size_t i = 0; i < all.size(); ++i) {
            const Point p = path.points[i];
            all[i] = x_axis * p.x + y_axis * p.y + origin;
            sum += all[i] * 0;
            bounds.add(all[i]);
        }
        finite = sum[0] == 0 && sum[1] == 0;
    }
};
thread_local Points points;

void add_points(std::span<const Verb> verbs, const Box& region) {
    const Vec low = Vec{double(region.left), double(region.top)} * unit,
              high = Vec{double(region.right), double(region.bottom)} * unit;
    const Bounds& b = points.bounds;
    const bool inside =
        b.low[0] >= low[0] && b.low[1] >= low[1] && b.high[0] <= high[0] && b.high[1] <= high[1];
    if (inside)
        trace(verbs, points.all.data(), PlainTracer{});
    else
        trace(verbs, points.all.data(), ClippingTracer{low, high, {}, {}});
}

}  // namespace

std::optional<Outline> outline_path(PathView path, const Affine& to_pixels, FillRule rule, const Box& region,
                                    Supply& supply) {
    points.read(path, to_pixels);
    if (!points.finite) return {};
    const Box box = pixel_box(points.bounds, region);
    if (box.empty()) return Outline{};
    writer.begin();
    add_points(path.verbs, region);
    return writer.finish(rule, box, supply);
}

std::optional<Outline> outline_outside(PathView path, const Affine& to_pixels, FillRule rule,
                                       const Box& region, Supply& supply) {
    points.read(path, to_pixels);
    if (!points.finite) return {};
    writer.begin();
    if (!pixel_box(points.bounds, region).empty()) add_points(path.verbs, region);
    Outline outline = writer.finish(rule, region, supply);
    outline.inverse = true;
    outline.box = region;
    return outline;
}

Outline outline_polylines(const Polylines& lines, FillRule rule, const Box& region, Supply& supply) {
    Bounds bounds;
    for (const Point p : lines.points) bounds.add(Vec{p.x, p.y} * unit);
    const Box box = pixel_box(bounds, region);
    if (box.empty()) return {};
    writer.begin();
    const Vec low = Vec{double(region.left), double(region.top)} * unit,
              high = Vec{double(region.right), double(region.bottom)} * unit;
    ClippingTracer clipping{low, high, {}, {}};
    const bool inside = bounds.low[0] >= low[0] && bounds.low[1] >= low[1] && bounds.high[0] <= high[0] &&
                        bounds.high[1] <= high[1];
    for (size_t i = 0; i < lines.size(); ++i) {
        const std::span<const Point> line = lines[i];
        const auto end_of = [&](size_t j) { return Vec{line[j].x, line[j].y} * unit; };
        if (inside) {
            const Place last = nearest_unit(end_of(line.size() - 1));
            writer.add(last, line.size(), [&](size_t j) { return nearest_unit(end_of(j)); });
        } else {
            clipping.move(end_of(line.size() - 1));
            for (size_t j = 0; j < line.size(); ++j) clipping.line_to(end_of(j));
        }
    }
    return writer.finish(rule, box, supply);
}

}  // namespace stage::raster
