/*
 * Draws a flat layer in perspective as a convex polygon on a canvas. render_projected_plane checks
 * its input, inverts the matrix from layer to canvas, and fills a plan with the polygon's edges,
 * the inverse rows and the area to draw; the executor carries it out. project_on_gpu does so with
 * one draw limited to that area. The geometry comes from the matrix and each point's x and y; u, v
 * and depth are merely tested for being finite and quoted in messages.
 */
#include "stage-gpu/passes/plane.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "base/text/debug_text.h"
#include "stage-gpu/canvas/executor.h"
#include "stage-gpu/check.h"
#include "stage-gpu/fullscreen.h"
#include "stage-gpu/shaders/project.wgsl.h"
#include "stage-gpu/shaders/texels.wgsl.h"

namespace stage {
namespace {

using Invalid = GpuResourceError::Invalid;

using PlaneParams = PlanePlan::Params;
// The struct is handed to the shader as raw bytes, so a change of its size needs a matching change
// there.
static_assert(sizeof(PlaneParams) == 160);

// How far off a point may be, in pixels, after two perspective divisions have mapped it back from the canvas.
constexpr double source_tolerance = 0.01;

std::string matrix_text(const PerspectiveMatrix& m) {
    std::vector<std::string> rows;
    for (const auto& row : m) rows.push_back(number_list(row));
    return debug_list(rows, false);
}

std::string points_text(std::span<const PlanePoint> points) {
    std::vector<std::string> forms;
    for (const PlanePoint& p : points) forms.push_back(number_list({p.u, p.v, p.x, p.y, p.depth}));
    return debug_list(forms, false);
}

bool all_finite(std::span<const double> numbers) {
    return std::ranges::all_of(numbers, [](double v) { return std::isfinite(v); });
}

// Points may be missing altogether, but the matrix must be finite even then.
Result<void, GpuResourceError> check_projection(const PlaneProjection& projection) {
    const auto& points = projection.points;
    for (const PlanePoint& p : points)
        if (!all_finite(std::array{p.u, p.v, p.x, p.y, p.depth}))
            return fail(Invalid{fill("평면 좌표에 유한하지 않은 값이 있다. {}", points_text(points))});
    if (!points.empty() && (points.size() < 3 || points.size() > 6))
        return fail(Invalid{fill("절단 평면의 꼭짓점이 {}개다. 0개나 3~6개가 필요하다", points.size())});
    for (const auto& row : projection.matrix)
        if (!all_finite(row))
            return fail(
                Invalid{fill("평면 행렬에 유한하지 않은 값이 있다. {}", matrix_text(projection.matrix))});
    return {};
}

// Fails unless each corner of the polygon maps back into the layer.
Result<void, GpuResourceError> check_way_back(const PerspectiveMatrix& back,
                                              std::span<const PlanePoint> points, const Picture& layer) {
    for (size_t i = 0; i < points.size(); ++i) {
        const PlanePoint& p = points[i];
        double h[3];
        // For a matrix that yields (x * depth, y * depth, depth), the inverse of (x, y, 1) is (u,
        // v, 1) / depth. The third value must therefore be positive, and the negated comparison
        // refuses NaN as well.
        for (int k = 0; k < 3; ++k) h[k] = back[k][0] * p.x + back[k][1] * p.y + back[k][2];
        if (!(h[2] > 0) || !all_finite(h))
            return fail(Invalid{fill("원근 변환점 ({}, {})의 결과가 잘못됐다. 동차 좌표는 ({}, {}, {})", p.x,
                                     p.y, h[0], h[1], h[2])});
        const double u = h[0] / h[2], v = h[1] / h[2];
        if (u < -source_tolerance || v < -source_tolerance || u > layer.width() + source_tolerance ||
            v > layer.height() + source_tolerance)
            return fail(Invalid{fill("절단점 {}의 원본 좌표 ({}, {})가 {}×{} 밖이다", i, u, v, layer.width(),
                                     layer.height())});
    }
    return {};
}

// Finds the lines through neighbouring corners; their values are positive inside.
Result<void, GpuResourceError> find_edges(std::span<const PlanePoint> points, PlaneParams& params) {
    const size_t n = points.size();
    // The index wraps around, so the last corner is joined to the first.
    auto at = [&](size_t i) { return Point{points[i % n].x, points[i % n].y}; };
    double area = 0;
    // Adds up to twice the signed area: a rectangle of 40 by 20 gives 1600 or -1600, depending on
    // its direction. `side` takes out the sign, so corners may run either way round.
    for (size_t i = 0; i < n; ++i) area += cross(at(i) - at(0), at(i + 1) - at(0));
    const double side = area < 0 ? -1 : 1;
    for (size_t i = 0; i < n; ++i) {
        const Point along = at(i + 1) - at(i);
        // The cross product grows with both lengths, so the limit does too and in effect bounds
        // the sine of the angle. Corners on a straight line pass, as does a tiny inward turn from
        // rounding; a length of 0 means two equal neighbours.
        const double size = length(along), turn = cross(along, at(i + 2) - at(i + 1)) * side;
        if (size == 0 || turn < -1e-9 * size * distance(at(i + 1), at(i + 2)))
            return fail(
                Invalid{fill("평면 꼭짓점이 중복되었거나 볼록한 순서가 아니다. {}", points_text(points))});
        // The normal has length 1, so the line's value is a distance in pixels. For the edge from
        // (0, 0) to (40, 0) of that rectangle it is y, and for the opposite edge 20 - y.
        const double a = -along.y / size * side, b = along.x / size * side;
        const float line[] = {float(a), float(b), float(-(a * at(i).x + b * at(i).y))};
        // A finite double can still be too large for a float and become infinite.
        if (!std::isfinite(line[0]) || !std::isfinite(line[1]) || !std::isfinite(line[2]))
            return fail(
                Invalid{fill("평면 경계 {}을 f32로 계산할 수 없다. {}", i, number_list(std::span(line)))});
        std::copy_n(line, 3, params.edges[i]);
    }
    params.count = uint32_t(n);
    return {};
}

// Only the ratios between the rows matter, so they are scaled to stay precise in 32 bits.
void set_rows(const PerspectiveMatrix& back, PlaneParams& params) {
    // Dividing by the largest magnitude brings all entries into -1 to 1. The divisor is positive,
    // so the sign of the third row's result is kept too.
    double largest = 0;
    for (const auto& row : back)
        for (double v : row) largest = std::max(largest, std::abs(v));
    for (int i = 0; i < 3; ++i)
        for (int k = 0; k < 3; ++k) params.rows[i][k] = float(back[i][k] / largest);
}

// The pixels that the polygon can touch; the others stay clear.
CanvasRect touched_area(std::span<const PlanePoint> points, uint32_t width, uint32_t height) {
    // Starts with the bounds reversed, so without points left = width and right = 0, and the
    // maximum below turns that into an empty area instead of an unsigned wraparound. Rounding
    // outwards includes pixels that are partly covered: a right edge at 14.85 gives 15.
    double x0 = width, y0 = height, x1 = 0, y1 = 0;
    for (const PlanePoint& p : points) {
        x0 = std::min(x0, p.x), x1 = std::max(x1, p.x);
        y0 = std::min(y0, p.y), y1 = std::max(y1, p.y);
    }
    // Clamps before the conversion, since a negative double has no defined value as an unsigned
    // integer.
    auto within = [](double v, uint32_t size) { return uint32_t(std::clamp<double>(v, 0, size)); };
    const uint32_t left = within(std::floor(x0), width), right = within(std::ceil(x1), width);
    const uint32_t top = within(std::floor(y0), height), bottom = within(std::ceil(y1), height);
    return {left, top, std::max(left, right) - left, std::max(top, bottom) - top};
}

// A software driver runs every branch of a shader, so it gets one in which the texels' encoding is a
// constant.
std::string_view plane_shader(const StageGpu& gpu, uint32_t encoding) {
    // Built once. Texts 0 to 6 return their own index as the encoding; the last reads it from the
    // parameters and serves all encodings on other drivers.
    static const auto texts = [] {
        std::array<std::string, 8> texts;
        for (size_t i = 0; i < texts.size(); ++i)
            texts[i] =
                fill("fn encoding() -> u32 { return {}; }\n", i < 7 ? std::to_string(i) : "p.encoding") +
                std::string(shaders::texels) + std::string(shaders::project);
        return texts;
    }();
    return texts[gpu.software ? encoding : 7];
}

}  // namespace

Result<PerspectiveMatrix, GpuResourceError> invert_perspective(const PerspectiveMatrix& m) {
    // The cofactor at row i, column k, including its sign.
    auto cofactor = [&](int i, int k) {
        // Taking the indices in a cycle supplies the sign: for row 0, column 1 this is m[1][2] *
        // m[2][0] - m[1][0] * m[2][2], already the negative of the plain minor.
        const auto &a = m[(i + 1) % 3], &b = m[(i + 2) % 3];
        return a[(k + 1) % 3] * b[(k + 2) % 3] - a[(k + 2) % 3] * b[(k + 1) % 3];
    };
    const double det = m[0][0] * cofactor(0, 0) + m[0][1] * cofactor(0, 1) + m[0][2] * cofactor(0, 2);
    if (!std::isfinite(det) || det == 0)
        return fail(Invalid{fill("원근 행렬 {}의 행렬식 {}으로 역변환할 수 없다", matrix_text(m), det)});
    PerspectiveMatrix inverse;
    // The inverse is the transposed matrix of cofactors over the determinant, hence the swapped
    // indices.
    for (int i = 0; i < 3; ++i)
        for (int k = 0; k < 3; ++k) inverse[i][k] = cofactor(k, i) / det;
    return inverse;
}

CanvasExecutor::Made project_on_gpu(const Compositor& compositor, const Picture& layer,
                                    const PlanePlan& plan) {
    StageGpu& gpu = *compositor.gpu;
    GpuCommands commands(gpu);
    // The target has the size of the whole canvas, although the draw below is confined to the
    // touched area.
    StageTexture drawn = TRY(create_stage_texture(gpu, "projected plane", plan.width, plan.height));
    const GpuPipeline* pipeline =
        TRY(fullscreen_pipeline(gpu, plane_shader(gpu, plan.params.encoding), "project"));
    const GpuBuffer params = TRY(commands.parameters(bytes_of(plan.params)));
    const StageTexture source = TRY(layer.texture(gpu));
    const GpuBinding bindings[] = {params, source};
    const CanvasRect& t = plan.touched;
    const GpuDraw draw{pipeline,
                       TRY(create_bind_group(commands, pipeline->layout, bindings)),
                       {t.x, t.y, t.width, t.height}};
    record_pass(commands, drawn, {}, {&draw, 1});
    TRY(commands.submit());
    return Picture(drawn, compositor.working());
}

Result<Picture, GpuResourceError> render_projected_plane(const Compositor& compositor, uint32_t width,
                                                         uint32_t height, const PlaneProjection& projection,
                                                         const Picture& layer, bool final_quality) {
    TRY(check_canvas_size(*compositor.gpu, width, height));
    TRY(check_projection(projection));
    TRY(check_picture(layer, texture_format_of(layer.representation())));
    PlanePlan plan{width, height, touched_area(projection.points, width, height), {}};
    // Without points there is nothing to map, and a default matrix could not be inverted. The
    // executor still runs, with an empty area, and makes a clear canvas.
    if (!projection.points.empty()) {
        const PerspectiveMatrix back = TRY(invert_perspective(projection.matrix));
        TRY(check_way_back(back, projection.points, layer));
        TRY(find_edges(projection.points, plan.params));
        set_rows(back, plan.params);
        plan.params.encoding = texel_encoding(layer.representation(), compositor.gamma);
        plan.params.taps = final_quality ? 32 : 4;
    }
    return compositor.executor->project(compositor, layer, plan);
}

}  // namespace stage
