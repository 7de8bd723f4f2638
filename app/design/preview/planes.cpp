// Draws groups that are turned in space.
#include <algorithm>

#include "design/preview/effects.h"
#include "design/preview/layer_builder.h"
#include "stage-engine/error.h"
#include "stage-engine/render/depth.h"
#include "stage-engine/scene/stages.h"

namespace app::preview {

using namespace stage;

namespace {

using Matrix = std::array<double, 9>;  // row by row

// A projected point before the division: it is seen at x / w, y / w, and only where w is above 0.
struct Seen {
    double x, y, w;
};
// Leaves the division by w to the callers, since visible_part has to cut while w may still be 0 or
// negative.
Seen project(const Matrix& m, Point p) {
    return {m[0] * p.x + m[1] * p.y + m[2], m[3] * p.x + m[4] * p.y + m[5], m[6] * p.x + m[7] * p.y + m[8]};
}

// Returns the part of the plane's rectangle that the target can show. The target's edges are straight lines
// on the plane too, so each of them cuts off a piece.
Box visible_part(const Plane& plane, const Target& target) {
    const Affine& view = target.view;
    const Matrix& m = plane.matrix;
    const Box& rect = plane.rect;
    // Listed around the rectangle, so that neighbours in the list, with the last joined to the
    // first, are its edges.
    std::vector<Point> corners = {rect.min, {rect.max.x, rect.min.y}, rect.max, {rect.min.x, rect.max.y}};
    // Walks around the outline once and replaces it by what is left. The distance is linear on the
    // plane, so an edge that changes sides is cut at a / (a - b): with 3 at one end and -1 at the
    // other, at 0.75 of its length. The signs differ there, so the divisor can't be 0.
    const auto keep = [&](const auto& distance) {  // keeps the side where the distance is above 0
        std::vector<Point> kept;
        for (size_t i = 0; i < corners.size(); ++i) {
            const Point from = corners[i], to = corners[(i + 1) % corners.size()];
            const double a = distance(from), b = distance(to);
            if (a >= 0) kept.push_back(from);
            if ((a >= 0) != (b >= 0)) kept.push_back(lerp(from, to, a / (a - b)));
        }
        corners = std::move(kept);
    };
    const double margin = 4;  // pixels
    const auto x = [&](Point p) {
        const Seen s = project(m, p);
        return std::pair(view.a * s.x + view.c * s.y + view.e * s.w, s.w);
    };
    const auto y = [&](Point p) {
        const Seen s = project(m, p);
        return std::pair(view.b * s.x + view.d * s.y + view.f * s.w, s.w);
    };
    // For a positive w this is the same as x / w >= -margin, but it needs no division and stays
    // linear.
    keep([&](Point p) {
        const auto [at, w] = x(p);
        return at + margin * w;
    });
    // Together with the cut before, this demands (width + 2 * margin) * w >= 0, so whatever lies
    // behind the viewer is removed as well.
    keep([&](Point p) {
        const auto [at, w] = x(p);
        return (target.size.width + margin) * w - at;
    });
    keep([&](Point p) {
        const auto [at, w] = y(p);
        return at + margin * w;
    });
    keep([&](Point p) {
        const auto [at, w] = y(p);
        return (target.size.height + margin) * w - at;
    });
    Box part;
    for (const Point p : corners) part.add(p);
    return part;
}

// Returns how many texels a unit of the plane gets: enough for the size at which it is seen, within the
// limits of a picture.
double plane_resolution(const Plane& plane, const Box& part, const Box& shown, const Target& target) {
    const Box seen = map_box(target.view, shown);
    // The root of the ratio of areas is a mean stretch in length: a plane of 100 by 100 seen as
    // 200 by 200 gives 2, so 3 texels per unit are wanted.
    const double stretched =
        std::sqrt(seen.width() * seen.height() / (plane.rect.width() * plane.rect.height()));
    const double wanted = std::clamp(std::max(1.5 * stretched, view_scale(target.view)), 0.25, 4.0);
    // Length of the range that lies within 0 to side, or 0 if they don't meet: -50 to 30 with a
    // side of 100 gives 30.
    const auto common = [](double from, double to, uint32_t side) {
        return std::max(std::min<double>(to, side) - std::max(from, 0.0), 0.0);
    };
    const double visible = common(seen.min.x, seen.max.x, target.size.width) *
                           common(seen.min.y, seen.max.y, target.size.height);
    const double max_area = std::clamp(4 * visible, 65'536.0, 12e6);
    // Leaves room for add_plane, which rounds both sides up to whole texels. This limit may push
    // the result below the 0.25 above. The caller has already dropped parts without width or
    // height, which would divide by zero here.
    const double fits = std::min((max_side - 1) / std::max(part.width(), part.height()),
                                 std::sqrt(max_area / (part.width() * part.height())) * 0.99);
    return std::min(wanted, fits);
}

}  // namespace

// Draws the group flat into a sheet that covers just the visible part of the plane, then attaches
// the projection to that layer as a stage. Adds no layer if nothing of the plane can be seen.
Drawn<void> LayerBuilder::add_plane(Layers& layers, const Plane& plane, Run group, const Target& target) {
    const Box shown = TRY(project_plane(plane));
    const Box part = visible_part(plane, target);
    if (part.empty() || part.width() <= 0 || part.height() <= 0) return {};
    const double factor = plane_resolution(plane, part, shown, target);
    const auto texels = [&](double length) { return std::max(uint32_t(std::ceil(length * factor)), 1u); };
    // Moves first and scales second, so part.min becomes texel 0, 0. With a factor of 2 and
    // part.min.x at 10, the plane's x of 15 becomes 10.
    const Affine to_texels = Affine::scale(factor, factor) * Affine::translate(-part.min);
    const Sheet sheet = {{to_texels, {texels(part.width()), texels(part.height())}, target.level + 1}, {}};

    // Maps the texels to the canvas.
    const Matrix& m = plane.matrix;
    LayerPlane seen{.projection = {}, .view = {}};
    for (size_t row = 0; row < 3; ++row) {
        const double* r = &m[row * 3];
        // Puts part.min + texel / factor into the plane's matrix, which undoes to_texels: texel 10
        // with a factor of 2 and a minimum of 10 is 15 on the plane again.
        seen.projection.matrix[row] = {r[0] / factor, r[1] / factor,
                                       r[0] * part.min.x + r[1] * part.min.y + r[2]};
    }
    const double width = sheet.target.size.width, height = sheet.target.size.height;
    for (const Point corner : {Point{0, 0}, {width, 0}, {width, height}, {0, height}}) {
        const Seen at = project(m, part.min + corner * (1 / factor));
        // The sheet's size was rounded up, so its corners can lie slightly outside the part that
        // was cut, and w has to be tested again before the division. The negated comparisons
        // refuse NaN too.
        if (!(at.w > 1e-9) || !(std::max(std::abs(at.x), std::abs(at.y)) <= max_number * at.w))
            return refuse("3D 투영 영역 오류");
        seen.projection.points.push_back({corner.x, corner.y, at.x / at.w, at.y / at.w, at.w});
    }

    SceneLayer layer = TRY(draw_sheet(group, sheet));
    Stages stages;
    stages.plane = std::make_shared<const LayerPlane>(std::move(seen));
    auto staged = attach_layer_stages(std::move(layer), std::move(stages));
    if (!staged) return refuse(fmt_engine_error(staged.error()));
    // The projection ends on the canvas, and the view takes it from there to the target's pixels.
    staged->transform = target.view;
    layers.push_back(*std::move(staged));
    return {};
}

// ---- Planes that cut through each other

namespace {

constexpr uint64_t max_texels = 16'777'216;  // for all planes and their result

// Depth at a point as a * x + b * y + c.
struct Equation {
    double a, b, c;
};
// Converts a depth given over points of the canvas to one over pixels of a view.
Equation over_pixels(const std::array<double, 3>& depth, const Affine& view) {
    // The depth expects canvas points, so pixels go back through the inverse view and the factors
    // of x and y are collected. Under a view that doubles, 3x + 1 becomes 1.5x + 1.
    const Affine back = inverse(view);
    return {depth[0] * back.a + depth[1] * back.b, depth[0] * back.c + depth[1] * back.d,
            depth[0] * back.e + depth[1] * back.f + depth[2]};
}

}  // namespace

// Splits the group into runs of items that share a plane, draws each run flat, and lets the engine
// combine the layers pixel by pixel from their depth equations.
Drawn<void> LayerBuilder::add_depth(Layers& layers, Run group, const Target& target) {
    const Sheet sheet = fit_sheet(group, target);
    if (sheet.empty()) return {};
    const auto [width, height] = sheet.target.size;
    struct Cut {
        SceneLayer layer;
        Equation depth;
    };
    std::vector<Cut> planes;
    const auto scope_of = [&](uint32_t index) { return scope_at(items_.all[index], sheet.target.level); };
    for (size_t i = 0, end = 0; i < group.size(); i = end) {
        // Scopes are compared by address. The first item of a run always matches itself, so end
        // moves on at least once per round.
        const Group* scope = scope_of(group[i]);
        while (end < group.size() && scope_of(group[end]) == scope) ++end;
        const Plane* plane = scope ? std::get_if<Plane>(&scope->scope) : nullptr;
        if (!plane) return refuse("깊이 평면 누락");
        if (!plane->depth) return refuse("깊이 식 누락");
        if (planes.size() == max_planes) return refuse("깊이 평면 한도 초과");
        Layers drawn = TRY(build(group.subspan(i, end - i), sheet.target));
        if (drawn.size() > 1) return refuse("깊이 평면 묶음 오류");
        if (!drawn.empty())
            planes.push_back({std::move(drawn.front()), over_pixels(*plane->depth, sheet.target.view)});
    }
    if (planes.empty()) return {};

    // Drawn in bands, since all planes are in the device's memory at once.
    FrameRenderer& engine = *TRY(find_engine(tools_));
    // Each plane takes a picture of the band's size, and the result takes one more. Three planes
    // with a width of 2000 need 8000 texels per row, which allows bands of 2097 rows.
    const uint64_t row = width * (planes.size() + 1);
    const uint32_t rows = uint32_t(std::min<uint64_t>(height, max_texels / row));
    for (uint32_t top = 0; top < height; top += rows) {
        const FrameSpec frame{
            .width = width, .height = std::min(rows, height - top), .transparent = true, .gamma = true};
        std::vector<DepthPlane> cut;
        for (const auto& [layer, depth] : planes) {
            // Rows count from 0 again in each band, so the depth's constant takes over the rows
            // above: with b at 0.5 and top at 100 it grows by 50. The layer moves up by the same
            // distance. Both changes are made to a copy, as the next band starts from the
            // original.
            cut.push_back({layer, float(depth.a), float(depth.b), float(depth.c + depth.b * top)});
            cut.back().layer.transform = Affine::translate({0, -double(top)}) * layer.transform;
        }
        auto picture = compose_planes_by_depth(engine, frame, cut);
        if (!picture) return refuse(fmt_engine_error(picture.error()));
        layers.push_back(wrap_layer_content({PictureContent{*std::move(picture)}}));
        layers.back().transform = Affine::translate(sheet.corner + Point{0, double(top)});
    }
    return {};
}

}  // namespace app::preview
