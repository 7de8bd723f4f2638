#include "stage-3d/instances.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/parallel.h"
#include "stage-core/pixels.h"

namespace stage {
namespace {

constexpr double max_radius = 1023;  // pixels that fit into the shader's integers
constexpr double least_radius = 0.75;
constexpr std::string_view radius_fault = "화면 반지름이 1023픽셀을 넘었다";

// Rounds to the nearest integer, ties to even, and clamps to the range of the type.
int32_t to_int(double value) {
    return int32_t(std::lrint(std::clamp(value, -2147483648.0, 2147483647.0)));
}
uint32_t to_channel(double value) {
    return value > 0 ? uint32_t(std::llrint(std::min(value, 4294967295.0))) : 0;  // also 0 for NaN
}

bool is_amount(double value) {
    return value >= 0 && value <= std::numeric_limits<double>::max();
}
bool is_finite(Vec3 v) {
    return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z);
}

// Shared by everything in one picture.
struct View {
    CameraProjection projection;
    CloudSettings settings;
    double width, height;
    double defocus;  // half the aperture times the blur
    uint32_t point_kind;

    double zoom() const { return projection.camera.zoom; }
    double near() const { return projection.camera.near; }
    double far() const { return projection.camera.far; }
    double attenuation(double depth) const {
        return 1 / (settings.falloff * std::max(depth / zoom() - 1, 0.0) + 1);
    }
};

Result<void, ThreeDError> check_picture(uint32_t width, uint32_t height, size_t records, CloudBlend blend,
                                        const CloudLimits& limits) {
    if (width == 0 || height == 0 || std::max(width, height) > std::min(limits.side, max_texture_side))
        return three_d_fail("3D 화면 크기가 범위를 벗어났다");
    if (blend == CloudBlend::Add && uint64_t(width) * height * 16 > limits.buffer)
        return three_d_fail("더하기 누적 버퍼가 GPU 한도를 넘었다");
    if (records > limits.records()) return three_d_fail("점·선 개수가 GPU 버퍼 한도를 넘었다");
    return {};
}

Result<View, ThreeDError> make_view(uint32_t width, uint32_t height, const CloudSettings& settings) {
    if (!(settings.falloff >= 0 && settings.falloff <= 1)) return three_d_fail("거리 감쇠는 0~1이어야 한다");
    const CameraSpec camera = settings.camera.value_or(default_camera(width, height));
    return View{TRY(build_camera_projection(width, height, camera, settings.transform)),
                settings,
                double(width),
                double(height),
                camera.blur * camera.aperture / 2,
                settings.edge == PointEdge::Glow ? GlowPointKind : SoftPointKind};
}

// Neighbours usually have the same colour, which is then converted only once.
class ColorMemory {
  public:
    Result<LinearColor, ThreeDError> linear(Rgba color) {
        if (!(color.a >= 0 && color.a <= 1)) return three_d_fail("알파 범위는 0~1이다");
        color.a = 1;
        if (!(color == last_)) {
            linear_ = TRY(srgb_to_linear_premul(color));
            last_ = color;
        }
        return linear_;
    }

  private:
    Rgba last_ = {1, 1, 1, 1};
    LinearColor linear_;
};

// ---- Discs: points, particles and pieces of pictures

struct Disc {
    Point at;
    double depth = 0;
    double radius = 0;  // as drawn; larger when out of focus
    double energy = 0;  // less when out of focus, as its light is spread over more pixels
};
// Returns nothing if it can't be seen. The drawn shape may extend `reach` radii from its centre.
Result<std::optional<Disc>, ThreeDError> project_disc(const View& view, Vec3 position, double size,
                                                      double brightness, double reach) {
    const Vec3 p = view.projection.to_camera(position);
    if (!is_finite(p) || !is_amount(size) || !is_amount(brightness))
        return three_d_fail("점의 위치, 크기 또는 밝기가 잘못됐다");
    if (size == 0 || p.z < view.near() || p.z > view.far()) return std::nullopt;
    const Point at = view.projection.to_screen(p);
    if (!std::isfinite(at.x) || !std::isfinite(at.y)) return three_d_fail("점·선 투영 범위를 넘었다");
    const double sharp = size * (view.zoom() / p.z) / 2;
    const double blur = view.defocus * std::abs(1 - view.projection.camera.focus_distance / p.z);
    const double radius = std::max(sharp + blur, least_radius), extent = radius * reach;
    if (!(at.x >= -extent && at.y >= -extent && at.x <= view.width + extent && at.y <= view.height + extent))
        return std::nullopt;
    // Checked last: something that passes the camera unseen must not stop a film.
    if (!(radius <= max_radius)) return three_d_fail(radius_fault);
    return Disc{at, p.z, radius, (sharp / radius) * (sharp / radius)};
}

Instance disc_instance(const Disc& disc, uint32_t kind, LinearColor color, double alpha, double light) {
    Instance made{{to_int(disc.at.x * 16), to_int(disc.at.y * 16)}, {}, {}, 0, kind, {}};
    std::copy_n(made.a, 2, made.b);
    made.radius = std::max(1, to_int(disc.radius * 16));
    const double gain = light * disc.energy * 65536;
    made.color[0] = to_channel(alpha * color.r * gain);
    made.color[1] = to_channel(alpha * color.g * gain);
    made.color[2] = to_channel(alpha * color.b * gain);
    made.color[3] = to_channel(disc.energy * alpha * 65536);
    return made;
}

// Writes the instance and its depth, and returns false if there is nothing to draw.
using Drawn = Result<bool, ThreeDError>;

Drawn draw_record(const View& view, const CloudScenePoint& point, ColorMemory& colors, Instance& to,
                  double& depth) {
    const LinearColor color = TRY(colors.linear(point.color));
    const std::optional<Disc> disc = TRY(project_disc(view, point.position, point.size, point.brightness, 1));
    if (!disc) return false;
    depth = disc->depth;
    to = disc_instance(*disc, view.point_kind, color, point.color.a,
                       point.brightness * view.attenuation(depth));
    return true;
}

// ---- Lines

// Cuts the line to the range between the two depths, and returns false if nothing is left.
bool clip_to_depths(Vec3& near_end, Vec3& far_end, const View& view) {
    if (far_end.z < view.near() || near_end.z > view.far()) return false;
    auto move = [](Vec3& end, Vec3 from, Vec3 to, double depth) {
        const double t = (depth - from.z) / (to.z - from.z);
        end = {from.x + (to.x - from.x) * t, from.y + (to.y - from.y) * t, depth};
    };
    if (near_end.z < view.near()) move(near_end, near_end, far_end, view.near());
    if (far_end.z > view.far()) move(far_end, near_end, far_end, view.far());
    return true;
}

// How far along the whole line its shortened end is, seen on the screen.
double place_on_line(Point start, Point end, Point at) {
    const bool steep = std::abs(end.y - start.y) > std::abs(end.x - start.x);
    const double from = steep ? start.y : start.x, to = steep ? end.y : end.x;
    return from == to ? 0 : std::clamp(((steep ? at.y : at.x) - from) / (to - from), 0.0, 1.0);
}

struct ScreenLine {
    Point start, end;
    int32_t radius = 0, end_radius = 0;
};
Result<std::optional<ScreenLine>, ThreeDError> project_line(const View& view, Vec3 near_end, Vec3 far_end,
                                                            double half_width) {
    const Point whole[] = {view.projection.to_screen(near_end), view.projection.to_screen(far_end)};
    for (Point p : whole)
        if (!std::isfinite(p.x) || !std::isfinite(p.y)) return three_d_fail("점·선 투영 범위를 넘었다");

    const bool perspective = view.settings.width_mode == LineWidthMode::Perspective;
    if (!perspective && half_width > max_radius) return three_d_fail(radius_fault);
    const double near_scale = view.zoom() / near_end.z, far_scale = view.zoom() / far_end.z;
    const double margin = perspective ? std::min(half_width * near_scale, max_radius) : half_width;
    ScreenLine line{whole[0], whole[1]};
    if (!TRY(clip_segment_to_screen(line.start, line.end, uint32_t(view.width), uint32_t(view.height),
                                    margin + 1)))
        return std::nullopt;

    auto radius_at = [&](Point at) {
        if (!perspective) return half_width;
        const double t = place_on_line(whole[0], whole[1], at);
        return half_width * (far_scale * t + near_scale * (1 - t));
    };
    const double start = radius_at(line.start), end = radius_at(line.end);
    if (!(start >= 0 && start <= max_radius && end >= 0 && end <= max_radius))
        return three_d_fail(radius_fault);
    line.radius = std::max(1, to_int(start * 16));
    line.end_radius = std::max(1, to_int(end * 16));
    return line;
}

Instance line_instance(const ScreenLine& line, LinearColor color, double alpha, double light) {
    Instance made{{to_int(line.start.x * 16), to_int(line.start.y * 16)},
                  {to_int(line.end.x * 16), to_int(line.end.y * 16)},
                  {},
                  line.radius,
                  line.radius == line.end_radius ? LineKind : uint32_t(line.end_radius) + 2,
                  {}};
    const double dx = double(made.b[0]) - made.a[0], dy = double(made.b[1]) - made.a[1];
    const double length = std::max(std::sqrt(dx * dx + dy * dy), 1.0);
    made.dir[0] = to_int(65536 * dx / length);
    made.dir[1] = to_int(65536 * dy / length);
    made.color[0] = to_channel(alpha * color.r * (light * 65536));
    made.color[1] = to_channel(alpha * color.g * (light * 65536));
    made.color[2] = to_channel(alpha * color.b * (light * 65536));
    made.color[3] = to_channel(alpha * 65536);
    return made;
}

Drawn draw_record(const View& view, const CloudSceneSegment& segment, ColorMemory& colors, Instance& to,
                  double& depth) {
    const LinearColor color = TRY(colors.linear(segment.color));
    Vec3 near_end = view.projection.to_camera(segment.from), far_end = view.projection.to_camera(segment.to);
    if (!is_finite(near_end) || !is_finite(far_end) || !is_amount(segment.width))
        return three_d_fail("선 위치나 굵기가 잘못됐다");
    if (far_end.z < near_end.z) std::swap(near_end, far_end);
    if (segment.width == 0 || !clip_to_depths(near_end, far_end, view)) return false;
    const auto line = TRY(project_line(view, near_end, far_end, segment.width / 2));
    if (!line) return false;
    depth = (near_end.z + far_end.z) / 2;
    to = line_instance(*line, color, segment.color.a, view.attenuation(depth));
    return true;
}

// ---- Particles

struct ParticleView : View {
    std::optional<FrameSize> source;
};

Result<void, ThreeDError> check_piece(const CloudParticle::Piece& piece,
                                      const std::optional<FrameSize>& source) {
    if (!source) return three_d_fail(no_piece_picture);
    if (piece.width == 0 || piece.height == 0 || uint64_t(piece.x) + piece.width > source->width ||
        uint64_t(piece.y) + piece.height > source->height)
        return three_d_fail("입자 조각이 비었거나 텍스처 범위를 벗어났다");
    return {};
}

void make_sprite(Instance& instance, const CloudParticle& particle) {
    const auto& piece = *particle.piece;
    const double angle = particle.angle * (std::numbers::pi / 180);
    instance.kind = piece.width | piece.height << 16 | SpriteBit;
    instance.b[0] = int32_t(piece.x);
    instance.b[1] = int32_t(piece.y);
    instance.dir[0] = to_int(std::cos(angle) * 65536);
    instance.dir[1] = to_int(std::sin(angle) * 65536);
}

Drawn draw_record(const ParticleView& view, const CloudParticle& particle, ColorMemory& colors, Instance& to,
                  double& depth) {
    if (!std::isfinite(particle.angle)) return three_d_fail("입자 회전이 유한하지 않다");
    if (particle.piece) TRY(check_piece(*particle.piece, view.source));
    const LinearColor color = TRY(colors.linear(particle.color));
    const auto disc = TRY(project_disc(view, particle.position, particle.size, 1, particle.piece ? 2 : 1));
    if (!disc) return false;
    depth = disc->depth;
    to = disc_instance(*disc, view.point_kind, color, particle.color.a, 1);
    if (particle.piece) make_sprite(to, particle);
    return true;
}

// ---- All records of a list

// How many records a thread takes at a time.
constexpr size_t block = 4096;

// Appends an instance for each visible record, in order. If several records are faulty, the first is
// reported.
template <class SomeView, class Record>
Result<void, ThreeDError> append_instances(const SomeView& view, std::span<const Record> records,
                                           CloudDrawList& list) {
    const size_t start = list.instances.size();
    const bool sorted = view.settings.blend == CloudBlend::Normal;
    list.instances.resize(start + records.size());
    if (sorted) list.depths.resize(start + records.size());

    // Each block writes as if everything before it were visible; afterwards the gaps are closed.
    struct Block {
        size_t drawn = 0;
        std::optional<ThreeDError> fault;
    };
    const auto blocks = parallel_map<Block>((records.size() + block - 1) / block, [&](size_t b) {
        Block done;
        ColorMemory colors;
        const size_t begin = b * block, end = std::min(begin + block, records.size());
        for (size_t i = begin; i < end; ++i) {
            const size_t at = start + begin + done.drawn;
            double depth = 0;
            Drawn drawn = draw_record(view, records[i], colors, list.instances[at], depth);
            if (!drawn) {
                done.fault = drawn.error();
                break;
            }
            if (!*drawn) continue;
            if (sorted) list.depths[at] = depth;
            ++done.drawn;
        }
        return done;
    });

    size_t end = start;
    for (size_t b = 0; b < blocks.size(); ++b) {
        if (blocks[b].fault) return fail(*blocks[b].fault);
        const size_t from = start + b * block;
        auto close = [&](auto& all) {
            if (from != end) std::copy_n(all.begin() + from, blocks[b].drawn, all.begin() + end);
        };
        close(list.instances);
        if (sorted) close(list.depths);
        end += blocks[b].drawn;
    }
    list.instances.resize(end);
    if (sorted) list.depths.resize(end);
    return {};
}

// Clips along the first axis, between low and high.
template <double Point::*axis, double Point::*other>
bool clip_axis(Point& start, Point& end, double low, double high) {
    const double least = std::min(start.*axis, end.*axis), most = std::max(start.*axis, end.*axis);
    if (most < low || least > high) return false;
    if (least >= low && most <= high) return true;
    const Point from = start;
    const double slope = (end.*other - from.*other) / (end.*axis - from.*axis);
    for (Point* p : {&start, &end}) {
        if (p->*axis >= low && p->*axis <= high) continue;
        p->*axis = std::clamp(p->*axis, low, high);
        p->*other = from.*other + slope * (p->*axis - from.*axis);
    }
    return true;
}

}  // namespace

Result<LinearColor, ThreeDError> srgb_to_linear_premul(Rgba color) {
    if (color == Rgba{1, 1, 1, 1}) return LinearColor{};
    for (float c : {color.r, color.g, color.b, color.a})
        if (!(c >= 0 && c <= 1)) return three_d_fail("점과 선의 sRGB 색은 0~1이어야 한다");
    const double a = color.a;
    return LinearColor{srgb_to_linear(color.r) * a, srgb_to_linear(color.g) * a, srgb_to_linear(color.b) * a,
                       a};
}

Result<bool, ThreeDError> clip_segment_to_screen(Point& start, Point& end, uint32_t width, uint32_t height,
                                                 double margin) {
    if (!clip_axis<&Point::x, &Point::y>(start, end, -margin, width + margin)) return false;
    if (!clip_axis<&Point::y, &Point::x>(start, end, -margin, height + margin)) return false;
    for (double v : {start.x, start.y, end.x, end.y})
        if (!(v >= -1025 && v <= 9217)) return three_d_fail("선의 화면 잘림 계산 범위를 넘었다");
    return true;
}

Result<CloudDrawList, ThreeDError> list_cloud_instances(const CloudScene& scene, const CloudLimits& limits) {
    const size_t records = scene.points.size() + scene.segments.size();
    TRY(check_picture(scene.width, scene.height, records, scene.settings.blend, limits));
    const View view = TRY(make_view(scene.width, scene.height, scene.settings));
    CloudDrawList list;
    list.instances.reserve(records);
    if (scene.settings.blend == CloudBlend::Normal) list.depths.reserve(records);
    TRY(append_instances<View, CloudScenePoint>(view, scene.points, list));
    TRY(append_instances<View, CloudSceneSegment>(view, scene.segments, list));
    return list;
}

Result<CloudDrawList, ThreeDError> list_particle_instances(uint32_t width, uint32_t height,
                                                           const CloudSettings& settings,
                                                           std::span<const CloudParticle> particles,
                                                           std::optional<FrameSize> source,
                                                           const CloudLimits& limits) {
    TRY(check_picture(width, height, particles.size(), settings.blend, limits));
    const ParticleView view{TRY(make_view(width, height, settings)), source};
    CloudDrawList list;
    TRY(append_instances(view, particles, list));
    return list;
}

}  // namespace stage
