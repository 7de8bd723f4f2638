// link: stage-paint cairo
// Compares the vector renderer with cairo's image surface, using the same draw lists in 1920 x 1080 on eight
// threads. Both draw each scene in turn, and their best times count. `bench_vector NAME` only draws that
// scene.
#include <cairo/cairo.h>

#include <cstring>
#include <numbers>
#include <random>

#include "base/parallel.h"
#include "best_time.h"
#include "curve/rect.h"
#include "stage-paint/raster/raster.h"

using namespace stage;

namespace {

constexpr int width = 1920, height = 1080;

// Every scene makes its own with the same fixed seed, so its shapes are the same in each run and
// don't depend on which scenes were drawn before.
struct Random {
    std::mt19937 engine{1};
    double operator()(double from, double to) { return std::uniform_real_distribution(from, to)(engine); }
    float part() { return float((*this)(0, 1)); }
    Rgba color() {
        const float r = part(), g = part(), b = part();
        return {r, g, b, 0.8f};
    }
    Point point(Point corner, double size) {
        const double x = (*this)(0, size), y = (*this)(0, size);
        return corner + Point{x, y};
    }
    Point corner(double size) {
        // Leaves room for a square of the given size: with 1000, x goes up to 920 and y up to 80.
        // The minimum of 1 keeps the range of y valid for squares as high as the picture.
        const double x = (*this)(0, width - size), y = (*this)(0, std::max(height - size, 1.0));
        return {x, y};
    }
};

// Four cubic curves between random points. All their control points lie in the square, so the
// curves can't leave it, but they may cross themselves.
Path blob(Random& random, Point corner, double size) {
    Path path;
    path.move_to(random.point(corner, size));
    for (int i = 0; i < 4; ++i) {
        // Drawn before the call, since C++ doesn't fix the order in which arguments are evaluated.
        // With all three in the call, the shapes could differ between compilers.
        const Point a = random.point(corner, size), b = random.point(corner, size);
        path.cubic_to(a, b, random.point(corner, size));
    }
    path.close();
    return path;
}

Path ellipse(Point centre, double rx, double ry) {
    // The length of the handles with which a cubic curve comes very close to a quarter of the unit
    // circle, 4/3 * (sqrt(2) - 1).
    constexpr double k = 0.5522847498;
    // Maps the unit circle onto the ellipse, so the four curves below can be written for a radius
    // of 1.
    const auto at = [&](double x, double y) { return centre + Point{x * rx, y * ry}; };
    Path path;
    path.move_to(at(1, 0));
    path.cubic_to(at(1, k), at(k, 1), at(0, 1));
    path.cubic_to(at(-k, 1), at(-1, k), at(-1, 0));
    path.cubic_to(at(-1, -k), at(-k, -1), at(0, -1));
    path.cubic_to(at(k, -1), at(1, -k), at(1, 0));
    path.close();
    return path;
}

// --- Scenes

DrawList cubic_paths() {
    Random random;
    DrawList list;
    for (int i = 0; i < 1000; ++i) {
        const double size = random(20, 300);
        const Point corner = random.corner(size);
        list.push_back(FillItem{blob(random, corner, size), {}, random.color()});
    }
    return list;
}

DrawList strokes() {
    Random random;
    DrawList list;
    for (int i = 0; i < 200; ++i) {
        Path path;
        // A corner for size 0 can be anywhere in the picture, so these strokes run across all of
        // it.
        path.move_to(random.corner(0));
        for (int k = 0; k < 3; ++k) {
            const Point a = random.corner(0), b = random.corner(0);
            path.cubic_to(a, b, random.corner(0));
        }
        // CairoPainter sets round joins and caps itself and doesn't read them from the style, so
        // the two must be changed together.
        const StrokeStyle style{.dashes = {}, .width = random(1, 20), .join = Join::Round, .cap = Cap::Round};
        list.push_back(StrokeItem{path, style, {}, random.color()});
    }
    return list;
}

DrawList gradients() {
    Random random;
    DrawList list;
    for (int i = 0; i < 50; ++i) {
        const double size = random(500, 1000);
        const Point corner = random.corner(size), centre = corner + Point{size / 2, size / 2};
        std::vector<PaintStop> stops;
        for (int k = 0; k < 4; ++k) {
            const Rgba c = random.color();
            // Spreads the four stops evenly, at 0, 1/3, 2/3 and 1.
            stops.push_back({c.r, c.g, c.b, c.a, float(k) / 3});
        }
        ShapeItem shape;
        shape.path = blob(random, corner, size);
        shape.srgb_interpolation = true;
        // Odd items run from corner to corner of their square. Even ones are circles that touch
        // its sides, and the shape is cut off or goes on in the last colour outside them.
        if (i % 2)
            shape.brush = LinearBrush{stops, corner, corner + Point{size, size}};
        else
            shape.brush = RadialBrush{stops, centre, centre, size / 2};
        list.push_back(std::make_shared<ShapeItem>(shape));
    }
    return list;
}

DrawList small_shapes() {
    Random random;
    DrawList list;
    for (int i = 0; i < 10000; ++i) {
        const double w = random(4, 20), h = random(4, 20);
        const Point corner = random.corner(20);
        const Point half{w / 2, h / 2};
        // Rectangles and ellipses take turns. The ellipse gets half the sides as its radii, so
        // both fill the same box of at most 20 by 20.
        const Path path =
            i % 2 ? rect_path(corner, corner + Point{w, h}) : ellipse(corner + half, half.x, half.y);
        list.push_back(FillItem{path, {}, random.color()});
    }
    return list;
}

// Returns letters of an installed font, with an em of one unit.
std::vector<Path> letters() {
    // cairo keeps path coordinates in fixed point with 1/256 as the smallest step, so outlines
    // taken at size 1 would be coarse. They are taken at 1000 and divided by it again below.
    constexpr double size = 1000;
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_A8, 1, 1);
    cairo_t* cairo = cairo_create(surface);
    cairo_select_font_face(cairo, "Noto Sans CJK KR", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
    cairo_set_font_size(cairo, size);
    std::vector<Path> paths;
    for (char letter = 'A'; letter <= 'z'; ++letter) {
        // In ASCII six other characters stand between Z and a. Without them 52 letters remain.
        if (letter > 'Z' && letter < 'a') continue;
        const char text[] = {letter, 0};
        // cairo_text_path adds to the current path, so without this each letter would also contain
        // all those before it.
        cairo_new_path(cairo);
        cairo_text_path(cairo, text);
        cairo_path_t* found = cairo_copy_path(cairo);
        Path& path = paths.emplace_back();
        // The length counts the header and its points, so it leads to the next header: a curve
        // takes 4 entries, and its points are at 1 to 3.
        for (int i = 0; i < found->num_data; i += found->data[i].header.length) {
            const cairo_path_data_t* data = found->data + i;
            const auto p = [&](int k) { return Point{data[k].point.x / size, data[k].point.y / size}; };
            switch (data->header.type) {
                case CAIRO_PATH_MOVE_TO:
                    path.move_to(p(1));
                    break;
                case CAIRO_PATH_LINE_TO:
                    path.line_to(p(1));
                    break;
                case CAIRO_PATH_CURVE_TO:
                    path.cubic_to(p(1), p(2), p(3));
                    break;
                case CAIRO_PATH_CLOSE_PATH:
                    path.close();
                    break;
            }
        }
        // cairo_copy_path gives the path to the caller, who has to free it.
        cairo_path_destroy(found);
    }
    cairo_destroy(cairo);
    cairo_surface_destroy(surface);
    return paths;
}

DrawList glyphs() {
    Random random;
    DrawList list;
    const std::vector<Path> shapes = letters();
    // The check for no shapes also prevents a remainder by zero below.
    for (size_t i = 0; i < 5000 && !shapes.empty(); ++i) {
        const double size = random(12, 40);
        // An em of one unit becomes 12 to 40 pixels. Letters rise from their baseline towards
        // negative y, so the baseline lies 40 below the corner to keep them in the picture.
        const Affine place = Affine::translate(random.corner(40) + Point{0, 40}) * Affine::scale(size, size);
        list.push_back(FillItem{shapes[i % shapes.size()], place, random.color()});
    }
    return list;
}

DrawList star() {
    constexpr int lines = 100'000;
    Path path;
    for (int i = 0; i < lines; ++i) {
        // Points alternate between radius 100 and 500, so every line runs almost straight outwards
        // or inwards. Neighbours on the outer circle are only about 0.03 pixels apart, so a great
        // many edges cross each pixel there. The radius of 500 stays within half the height, 540.
        const double angle = i * 2 * std::numbers::pi / lines, radius = i % 2 ? 500 : 100;
        const Point p{width / 2.0 + radius * std::cos(angle), height / 2.0 + radius * std::sin(angle)};
        if (i)
            path.line_to(p);
        else
            path.move_to(p);
    }
    path.close();
    return {FillItem{path, {}, {0.2f, 0.4f, 0.8f, 0.8f}, FillRule::EvenOdd}};
}

// --- cairo

void add_path(cairo_t* cairo, const Path& path) {
    // Verbs and points are stored apart. This pointer stands at the first point of the current
    // verb and moves on by as many as the verb uses.
    const Point* p = path.points.data();
    Point current;
    for (const Verb verb : path.verbs) {
        switch (verb) {
            case Verb::Move:
                cairo_move_to(cairo, p[0].x, p[0].y);
                break;
            case Verb::Line:
                cairo_line_to(cairo, p[0].x, p[0].y);
                break;
            case Verb::Quad: {
                // cairo has no quadratic curves. The same curve as a cubic has its handles two
                // thirds of the way from each end to the control point: with ends 0 and 6 and
                // control point 3, they are 2 and 4.
                const Point a = lerp(current, p[0], 2 / 3.0), b = lerp(p[1], p[0], 2 / 3.0);
                cairo_curve_to(cairo, a.x, a.y, b.x, b.y, p[1].x, p[1].y);
                break;
            }
            case Verb::Cubic:
                cairo_curve_to(cairo, p[0].x, p[0].y, p[1].x, p[1].y, p[2].x, p[2].y);
                break;
            case Verb::Close:
                cairo_close_path(cairo);
                break;
        }
        p += verb_points(verb);
        // The pointer has already moved on, so the point before it is where this segment ended.
        // The next quadratic curve starts there.
        if (verb != Verb::Close) current = p[-1];
    }
}

void set_color(cairo_t* cairo, Rgba c) {
    cairo_set_source_rgba(cairo, c.r, c.g, c.b, c.a);
}

struct CairoPainter {
    cairo_t* cairo;

    void operator()(const FillItem& item) const {
        set_color(cairo, item.color);
        const bool even_odd = item.fill_rule == FillRule::EvenOdd;
        // Set for every item, since the context keeps the rule of the item before.
        cairo_set_fill_rule(cairo, even_odd ? CAIRO_FILL_RULE_EVEN_ODD : CAIRO_FILL_RULE_WINDING);
        const Affine& t = item.transform;
        // cairo takes the numbers in the order xx, yx, xy, yy, x0, y0, so x becomes a * x + c * y
        // + e.
        const cairo_matrix_t matrix{t.a, t.b, t.c, t.d, t.e, t.f};
        cairo_set_matrix(cairo, &matrix);
        add_path(cairo, item.path);
        // cairo transforms points when they are added, so the path stays in place when the matrix
        // is reset. The next item then starts without a transform.
        cairo_identity_matrix(cairo);
        cairo_fill(cairo);
    }
    // Relies on strokes() making only round strokes without dashes or a transform, since it uses
    // none of these from the item.
    void operator()(const StrokeItem& item) const {
        set_color(cairo, item.color);
        cairo_set_line_width(cairo, item.stroke.width);
        cairo_set_line_join(cairo, CAIRO_LINE_JOIN_ROUND);
        cairo_set_line_cap(cairo, CAIRO_LINE_CAP_ROUND);
        add_path(cairo, item.path);
        cairo_stroke(cairo);
    }
    void operator()(const std::shared_ptr<const ShapeItem>& item) const {
        cairo_pattern_t* pattern;
        const std::vector<PaintStop>* stops;
        if (const auto* linear = std::get_if<LinearBrush>(&item->brush)) {
            pattern =
                cairo_pattern_create_linear(linear->start.x, linear->start.y, linear->end.x, linear->end.y);
            stops = &linear->stops;
        } else {
            const RadialBrush& radial = std::get<RadialBrush>(item->brush);
            const Point c = radial.centre;
            // Starts from a circle of radius 0 at the same centre, which fits the brushes of
            // gradients(), as they name their centre twice.
            pattern = cairo_pattern_create_radial(c.x, c.y, 0, c.x, c.y, radial.radius);
            stops = &radial.stops;
        }
        for (const PaintStop& stop : *stops)
            cairo_pattern_add_color_stop_rgba(pattern, stop.offset, stop.r, stop.g, stop.b, stop.a);
        cairo_set_source(cairo, pattern);
        // The context holds its own reference to the pattern, so this one can be given up before
        // the fill.
        cairo_pattern_destroy(pattern);
        add_path(cairo, item->path);
        cairo_fill(cairo);
    }
    // std::visit needs a case for every kind of item. No scene here makes the kinds that end up in
    // this one, and they would draw nothing.
    void operator()(const auto&) const {}
};

void draw_with_cairo(const DrawList& list, cairo_surface_t* surface) {
    cairo_t* cairo = cairo_create(surface);
    for (const DrawItem& item : list) std::visit(CairoPainter{cairo}, item);
    cairo_destroy(cairo);
    // Finishes any drawing that is still pending, so that it counts in the measured time.
    cairo_surface_flush(surface);
}

// ---

void compare(const char* name, const DrawList& list, double wanted, double best_known) {
    VectorRenderer renderer;
    std::vector<uint8_t> pixels(4 * width * height);
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height);
    double ours = 1e9, cairos = 1e9, spent = 0;
    // At least one round, at most 12, and no new one after cairo has used 2 seconds: at 900 ms a
    // draw there are three. Only cairo's time is added up.
    for (int run = 0; run < 12 && spent < 2000; ++run) {
        double time = 1e9;
        keep_best(time, [&] { draw_with_cairo(list, surface); });
        cairos = std::min(cairos, time);
        spent += time;
        // Draws eight times for each time cairo does. Clearing the pixels stays outside the
        // measurement.
        for (int i = 0; i < 8; ++i) {
            std::ranges::fill(pixels, 0);
            keep_best(ours, [&] {
                const auto drawn = renderer.draw(list, {}, {pixels.data(), width, height, 4 * width});
                if (!drawn) std::puts("failed"), std::abort();
            });
        }
    }
    cairo_surface_destroy(surface);
    std::printf("%-32s %9.2f ms %9.2f ms %7.1fx   (at least %.0f, best known %.0f)\n", name, cairos, ours,
                cairos / ours, wanted, best_known);
}

}  // namespace

int main(int count, char** arguments) {
    set_parallel_threads(8);
    const struct {
        const char* name;
        // Holds functions instead of finished lists, so that a scene that isn't chosen is never
        // built.
        DrawList (*make)();
        double wanted, best_known;
    } scenes[] = {
        {"1,000 cubic paths", cubic_paths, 20, 35}, {"200 strokes", strokes, 12, 21},
        {"50 large gradients", gradients, 30, 56},  {"10,000 small shapes", small_shapes, 6, 9},
        {"5,000 glyph outlines", glyphs, 12, 19},   {"star of 100,000 lines", star, 40, 90},
    };
    std::printf("%-32s %12s %12s\n", "", "cairo", "here");
    // Part of a name is enough, in the same case: "glyph" draws the glyph outlines. Without an
    // argument all scenes are drawn.
    for (const auto& scene : scenes)
        if (count < 2 || std::strstr(scene.name, arguments[1]))
            compare(scene.name, scene.make(), scene.wanted, scene.best_known);
}
