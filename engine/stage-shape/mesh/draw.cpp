// Draws a mesh of triangles.
//
// Two triangles that share an edge must agree on which side of it a pixel's centre lies. So this is always
// computed from the same end of the edge, and rounding can never give a pixel to both triangles or to
// neither.
#include <algorithm>
#include <cstring>

#include "base/parallel.h"
#include "curve/measure.h"
#include "stage-shape/mesh/mesh.h"

namespace stage {

namespace {

// The sides are compared with >=, so a box 65536 pixels wide is already refused. The area may
// reach its limit exactly, such as 4096 × 4096 pixels.
constexpr double max_side = 65536, max_output_pixels = 16'777'216;
constexpr uint64_t max_output_total = 134'217'728;  // for all meshes of a draw list: half a gigabyte
// This bounds the work and not the memory: triangles that lie on top of each other cost time again
// and again while the output stays small.
constexpr double max_triangle_pixels = 134'217'728;
constexpr size_t band_rows = 32;

// The ends x1 and y1 are exclusive. Coordinates count from the canvas's upper left corner.
struct PixelBox {
    int x0 = 0, y0 = 0, x1 = 0, y1 = 0;
};

// Tells on which side of an edge pixels lie; its triangle is inside.
class EdgeSide {
  public:
    // Neighbours that are both clockwise run along their shared edge in opposite directions, so
    // exactly one of them owns centres that lie precisely on it. For an upright edge that is the
    // triangle for which it runs upwards. This has to be decided before the ends are swapped
    // below.
    EdgeSide(Point from, Point to) : owns_line_(to.y < from.y || (to.y == from.y && to.x > from.x)) {
        // Sorting the ends by y and then x gives both triangles the same from_ and way_, and so
        // the same rounding. The flag remembers to reverse the sign for the triangle that came
        // from the other end.
        flipped_ = to.y < from.y || (to.y == from.y && to.x < from.x);
        if (flipped_) std::swap(from, to);
        from_ = from;
        way_ = to - from;
    }

    // Reduces the pixels x0 … x1 of a row to those inside.
    void cut(double y, int& x0, int& x1) const {
        // The side is the cross product of way_ and the vector from from_ to the pixel's centre;
        // this is the part that stays the same along a row. For an edge from (0, 0) to (4, 0) and
        // y = 0.5 it is 2, which is positive and therefore inside: below the top edge.
        const double row = (y - from_.y) * way_.x;
        // On a horizontal edge x has no influence, so the row is kept or emptied as a whole.
        if (way_.y == 0) {
            if (!inside(row)) x1 = x0;
            return;
        }
        // After the sorting way_.y is positive, so the value falls as x grows and changes sign at
        // most once per row.
        const auto is_inside = [&](int x) { return inside(row - (x + 0.5 - from_.x) * way_.y); };
        // Starts close to where the edge crosses the row; the exact test decides from there.
        const double crossing = from_.x + row / way_.y - 0.5;
        // Clamping keeps the conversion to int in range, and the division's rounding is harmless
        // because the loops walk both ways. For an edge from (2, 0) to (2, 4) and y = 0.5,
        // crossing is 1.5 and x starts at 1; pixel 1 is inside and pixel 2 is not, so x1 becomes
        // 2.
        int x = int(std::clamp(crossing, double(x0), double(x1)));
        if (flipped_) {  // the inside is to the right
            while (x > x0 && is_inside(x - 1)) --x;
            while (x < x1 && !is_inside(x)) ++x;
            x0 = x;
        } else {
            while (x < x1 && is_inside(x)) ++x;
            while (x > x0 && !is_inside(x - 1)) --x;
            x1 = x;
        }
    }

  private:
    bool inside(double side) const {
        if (flipped_) side = -side;
        return side > 0 || (side == 0 && owns_line_);
    }

    Point from_, way_;
    bool flipped_, owns_line_;
};

// The point in the source for a pixel's centre, which changes linearly over the triangle.
struct Placement {
    // `origin` is the source point for the canvas's corner (0, 0), not for a corner of the
    // triangle.
    Point origin, per_x, per_y;
    Point at(double x, double y) const { return origin + per_x * x + per_y * y; }
};

struct Triangle {
    Point a, b, c;  // clockwise on the screen
    Placement uv;
    PixelBox box;
};

// The four channels of a pixel, handled at once.
using Bytes = uint8_t __attribute__((vector_size(4)));
using Ints = int32_t __attribute__((vector_size(16)));
using Floats = float __attribute__((vector_size(16)));

// The channels are widened to 32 bits so that the products with 255 in Sampler::draw fit.
Ints load_pixel(const uint8_t* from) {
    Bytes bytes;
    std::memcpy(&bytes, from, sizeof(bytes));
    return __builtin_convertvector(bytes, Ints);
}
Floats load_floats(const uint8_t* from) {
    return __builtin_convertvector(load_pixel(from), Floats);
}

// Keeps a bare pointer into the picture's pixels, so the picture must outlive it. Colours are
// premultiplied, which lets all four channels share the same arithmetic.
class Sampler {
  public:
    explicit Sampler(const ShapePicture& picture)
        : pixels_(picture.pixels->data()), width_(int(picture.width)), height_(int(picture.height)) {}

    // Blends the four texels around a point and draws them over `target`.
    void draw(Point uv, uint8_t* target) const {
        // Texel centres lie at halves, so 0.5 is taken off to make whole numbers mean centres.
        // Clamping repeats the border texels for points closer to the border than half a texel.
        const double u = std::clamp(uv.x - 0.5, 0.0, double(width_ - 1));
        const double v = std::clamp(uv.y - 0.5, 0.0, double(height_ - 1));
        // In the last column the right neighbour is the texel itself, so nothing is read past the
        // row; `bottom` does the same for the last row.
        const int x = int(u), y = int(v), right = x + 1 < width_ ? 4 : 0;
        const float fx = float(u - x), fy = float(v - y);
        const uint8_t* top = pixels_ + (size_t(y) * size_t(width_) + size_t(x)) * 4;
        const uint8_t* bottom = y + 1 < height_ ? top + size_t(width_) * 4 : top;
        const Floats top_left = load_floats(top), bottom_left = load_floats(bottom);
        const Floats above = top_left + (load_floats(top + right) - top_left) * fx;
        const Floats below = bottom_left + (load_floats(bottom + right) - bottom_left) * fx;
        // The conversion cuts off the fraction, so adding 0.5 rounds to the nearest value.
        Ints pixel = __builtin_convertvector(above + (below - above) * fy + 0.5f, Ints);
        if (target[3] != 0) {
            // What is already there shows through by 255 minus the new alpha, and 127 rounds the
            // division. Drawing 100 over 100 with alpha 100 gives 100 + (100 · 155 + 127) / 255 =
            // 161.
            pixel += (load_pixel(target) * (255 - pixel[3]) + 127) / 255;
            pixel = pixel < 255 ? pixel : Ints{} + 255;
        }
        const Bytes bytes = __builtin_convertvector(pixel, Bytes);
        std::memcpy(target, &bytes, sizeof(bytes));
    }

  private:
    const uint8_t* pixels_;
    int width_, height_;
};

// Triangles are first collected with add() and then drawn together. The order of the calls matters
// where triangles overlap, since later ones are blended over earlier ones.
class MeshCanvas {
  public:
    MeshCanvas(const Box& box, const ShapePicture& source)
        : origin_(box.min), width_(size_t(box.width())), height_(size_t(box.height())), sampler_(source) {}

    // Takes the triangle's corners and the matching points in the source.
    void add(std::array<Point, 3> at, std::array<Point, 3> uv) {
        for (Point& p : at) p = p - origin_;
        // This is twice the signed area. A mirroring transform makes it negative; swapping two
        // corners together with their source points restores the clockwise order that EdgeSide
        // relies on. Without area there is nothing to draw, and 1 / area would not be finite.
        double area = cross(at[1] - at[0], at[2] - at[0]);
        if (area == 0) return;
        if (area < 0) {
            std::swap(at[1], at[2]);
            std::swap(uv[1], uv[2]);
            area = -area;
        }
        // Solves for the change of the source point per output pixel. With corners (0, 0), (4, 0),
        // (0, 4) and source points (0, 0), (2, 0), (0, 2), area is 16 and per_x is (2, 0) · 4 / 16
        // = (0.5, 0).
        const Point b = at[1] - at[0], c = at[2] - at[0], to_b = uv[1] - uv[0], to_c = uv[2] - uv[0];
        Placement placement;
        placement.per_x = (to_b * c.y - to_c * b.y) * (1 / area);
        placement.per_y = (to_c * b.x - to_b * c.x) * (1 / area);
        placement.origin = uv[0] - placement.per_x * at[0].x - placement.per_y * at[0].y;
        triangles_.push_back({at[0], at[1], at[2], placement, pixel_box(at)});
    }

    std::vector<uint8_t> draw() const {
        std::vector<uint8_t> pixels(width_ * height_ * 4);
        // Each range writes only its own rows and goes through the triangles in the same order, so
        // neither locks nor the number of threads affect the result.
        parallel_ranges(height_, band_rows, [&](size_t from, size_t to) {
            for (const Triangle& triangle : triangles_)
                draw_rows(triangle, std::max(triangle.box.y0, int(from)), std::min(triangle.box.y1, int(to)),
                          pixels.data());
        });
        return pixels;
    }

  private:
    static PixelBox pixel_box(std::span<const Point> at) {
        Box box;
        for (const Point& p : at) box.add(p);
        // The canvas's origin is a whole pixel, so rounding outwards here can't leave the canvas.
        return {int(std::floor(box.min.x)), int(std::floor(box.min.y)), int(std::ceil(box.max.x)),
                int(std::ceil(box.max.y))};
    }

    void draw_rows(const Triangle& triangle, int from, int to, uint8_t* pixels) const {
        if (from >= to) return;
        const EdgeSide edges[] = {
            {triangle.a, triangle.b}, {triangle.b, triangle.c}, {triangle.c, triangle.a}};
        for (int y = from; y < to; ++y) {
            int x0 = triangle.box.x0, x1 = triangle.box.x1;
            // Each edge narrows what the previous ones left. If they leave nothing, x0 equals x1
            // and the loop below doesn't run.
            for (const EdgeSide& edge : edges) edge.cut(y + 0.5, x0, x1);
            uint8_t* target = pixels + (size_t(y) * width_ + size_t(x0)) * 4;
            for (int x = x0; x < x1; ++x, target += 4)
                sampler_.draw(triangle.uv.at(x + 0.5, y + 0.5), target);
        }
    }

    Point origin_;
    size_t width_, height_;
    Sampler sampler_;
    std::vector<Triangle> triangles_;
};

bool is_vertex_valid(const MeshSpec::Vertex& vertex, Point at, const ShapePicture& picture) {
    // A coordinate that is NaN fails these comparisons and is refused. A uv exactly on the right
    // or lower border is allowed, as the sampler clamps it.
    return std::abs(at.x) <= max_coordinate && std::abs(at.y) <= max_coordinate && vertex.uv.x >= 0 &&
           vertex.uv.x <= picture.width && vertex.uv.y >= 0 && vertex.uv.y <= picture.height;
}

Result<std::vector<Point>, ShapeError> place_vertices(const MeshSpec& mesh, const Affine& transform) {
    if (mesh.vertices.size() > max_mesh_vertices || mesh.triangles.size() > max_mesh_triangles)
        return fail("메시 크기 초과");
    std::vector<Point> placed;
    placed.reserve(mesh.vertices.size());
    for (const MeshSpec::Vertex& vertex : mesh.vertices) {
        placed.push_back(transform * vertex.position);
        if (!is_vertex_valid(vertex, placed.back(), mesh.picture)) return fail("메시 정점 또는 원본 좌표");
    }
    return placed;
}

Box whole_pixels(const Box& box) {
    // For example, -3.5 … 4.5 becomes -4 … 5, which is nine pixels.
    return {{std::floor(box.min.x), std::floor(box.min.y)}, {std::ceil(box.max.x), std::ceil(box.max.y)}};
}

// Checks that all triangles fit before the first pixel is drawn.
Result<void, ShapeError> check_triangle_pixels(const MeshSpec& mesh, std::span<const Point> placed) {
    double pixels = 0;
    for (const auto& triangle : mesh.triangles) {
        const Point a = placed[triangle[0]], b = placed[triangle[1]], c = placed[triangle[2]];
        if (cross(b - a, c - a) == 0) continue;
        Box box;
        for (const uint32_t i : triangle) box.add(placed[i]);
        pixels += whole_pixels(box).width() * whole_pixels(box).height();
        if (pixels > max_triangle_pixels) return fail("삼각형 픽셀 수 초과");
    }
    return {};
}

}  // namespace

Result<std::optional<MeshPicture>, ShapeError> draw_mesh(const MeshSpec& mesh, const Affine& transform,
                                                         uint64_t& pixel_total) {
    TRY(check_mesh_picture(mesh.picture));
    const std::vector<Point> placed = TRY(place_vertices(mesh, transform));
    Box used;
    for (const auto& triangle : mesh.triangles) {
        for (const uint32_t i : triangle) {
            // The vertex numbers must be checked here, because check_triangle_pixels and the calls
            // of canvas.add use them without a check.
            if (i >= placed.size()) return fail("삼각형 정점 번호");
            used.add(placed[i]);
        }
    }
    if (used.empty()) return std::nullopt;
    const Box box = whole_pixels(used);
    const double pixels = box.width() * box.height();
    if (pixels == 0) return std::nullopt;
    // The limits on a single mesh come first, so that `pixels` is small enough to convert when the
    // total is tested.
    if (box.width() >= max_side || box.height() >= max_side || pixels > max_output_pixels ||
        pixel_total + uint64_t(pixels) > max_output_total)
        return fail("메시 출력 크기 초과");
    pixel_total += uint64_t(pixels);
    TRY(check_triangle_pixels(mesh, placed));

    MeshCanvas canvas(box, mesh.picture);
    for (const auto& [a, b, c] : mesh.triangles)
        canvas.add({placed[a], placed[b], placed[c]},
                   {mesh.vertices[a].uv, mesh.vertices[b].uv, mesh.vertices[c].uv});
    return MeshPicture{{std::make_shared<const std::vector<uint8_t>>(canvas.draw()), uint32_t(box.width()),
                        uint32_t(box.height())},
                       box.min.x,
                       box.min.y};
}

}  // namespace stage
