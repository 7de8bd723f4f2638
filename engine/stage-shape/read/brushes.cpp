// Reads the parts that describe a paint's look: a colour, a gradient or a picture.
#include <algorithm>

#include "base/message.h"
#include "stage-core/id.h"
#include "stage-core/pixels.h"
#include "stage-shape/read/reader.h"

namespace stage {

namespace {

using Read = Result<ShapeBrush, ShapeError>;

// Turns degrees into radians for the sine and cosine in read_radial: 90 * radians is pi / 2.
constexpr double radians = std::numbers::pi / 180;
// Compared with a squared length, so no square root is needed. The limit is a length of about
// 1.41e-6: ends 0.000001 apart give 1e-12 and are refused, while ends 0.00001 apart give 1e-10 and
// pass.
constexpr double least_distance_squared = 2e-12;  // between the ends of a linear gradient

// Returns a pointer into the looked-up property value instead of a copy, so the result must not
// outlive that value. A property of another kind becomes an error that names both the wanted and
// the actual kind.
Result<const GradientValue*, ShapeError> read_gradient(const PartNode& part) {
    const PropValue* value = TRY(part_prop_lookup(part, "gradient"));
    if (const auto* gradient = std::get_if<GradientValue>(value)) return gradient;
    return fail(PartPropError{part.id,
                              PartPropError::WrongKind{"gradient", ValueKind::Gradient, value_kind(*value)}});
}

double distance_squared(Point a, Point b) {
    return dot(b - a, b - a);
}

Read read_solid(const PartResources&, const PartNode& part) {
    return TRY(part_prop_color(part, "color"));
}

// A gradient with a single colour becomes that colour, and its geometry isn't read.
template <class Brush>
Read read_stops(const PartNode& part, Result<Brush, ShapeError> (*read_geometry)(const PartNode& part)) {
    // Binding a reference here is fine because the pointer from read_gradient refers to the stored
    // property, not to a temporary.
    const std::vector<GradientStop>& stops = TRY(read_gradient(part))->stops;
    // Leaving before read_geometry means that a one-colour linear gradient passes even if its two
    // ends coincide. The result is a plain Rgba, which use_straight_alpha later leaves alone.
    if (stops.size() == 1) return stops[0].color;
    Brush brush = TRY(read_geometry(part));
    // The colour's own alpha goes into a, and alpha_factor starts at 1 so that effective_alpha,
    // which multiplies the two, gives the same alpha back.
    for (const auto& [offset, c] : stops) brush.stops.push_back({c.r, c.g, c.b, c.a, float(offset), 1});
    return brush;
}

Result<LinearBrush, ShapeError> read_linear(const PartNode& part) {
    LinearBrush brush;
    TRY(read_part_props(part, {{"start", &brush.start}, {"end", &brush.end}}));
    if (distance_squared(brush.start, brush.end) <= least_distance_squared)
        return fail(fmt_part_issue(part, "두 끝점이 겹친 선형 그러데이션"));
    return brush;
}

Result<RadialBrush, ShapeError> read_radial(const PartNode& part) {
    RadialBrush brush;
    TRY(read_part_props(part, {{"center", &brush.centre}, {"radius", &brush.radius}}));
    // In highlight mode the focus is given as an angle and a share of the radius, and the focus
    // property isn't read. In the other mode, angle and highlight aren't read.
    if (TRY(part_prop_text(part, "focus_mode")) == "highlight") {
        const double angle = TRY(part_prop_number(part, "angle")) * radians;
        // With centre 0,0, radius 10, highlight 0.5 and angle 0 the reach is 5 and the focus lands
        // on 5,0.
        const double reach = brush.radius * TRY(part_prop_number(part, "highlight"));
        brush.focus = brush.centre + Point{std::cos(angle), std::sin(angle)} * reach;
    } else {
        brush.focus = TRY(read_vec2_prop(part, "focus"));
    }
    // The focus must lie strictly inside the circle: with radius 10 and a focus 10 away, 100 < 100
    // is false and the part is refused. A zero radius fails even with the focus at the centre.
    // Negating the comparison also refuses NaN, which would slip through a plain >=.
    if (!(distance_squared(brush.centre, brush.focus) < brush.radius * brush.radius))
        return fail(fmt_part_issue(part, "반지름 밖의 방사형 초점"));
    return brush;
}

Result<ConicBrush, ShapeError> read_conic(const PartNode& part) {
    ConicBrush brush;
    TRY(read_part_props(part, {{"center", &brush.centre}, {"angle", &brush.angle}}));
    return brush;
}

Result<DiamondBrush, ShapeError> read_diamond(const PartNode& part) {
    DiamondBrush brush;
    TRY(read_part_props(part,
                        {{"center", &brush.centre}, {"radius", &brush.radius}, {"angle", &brush.angle}}));
    return brush;
}

// Makes a function with the signature the brushes table needs out of a geometry reader. The reader
// is a template argument, so each gradient kind gets its own plain function pointer without a
// capture.
template <auto read_geometry>
Read read_stops_of(const PartResources&, const PartNode& part) {
    return read_stops(part, read_geometry);
}

Read read_pattern(const PartResources& resources, const PartNode& part) {
    constexpr Choice<ImageMode> modes[] = {{"repeat", ImageMode::Repeat},
                                           {"mirror", ImageMode::Reflect},
                                           {"fit", ImageMode::Fit},
                                           {"pad", ImageMode::Pad}};
    const ShapePicture picture = TRY(read_picture_prop(resources, part));
    const ImageMode mode = TRY(read_choice(part, "mode", modes, "이미지 반복 방식"));
    return ImageBrush{picture.pixels, picture.width, picture.height, mode};
}

// Both is_brush and read_brush_part search this table, so a kind added here is recognised and read
// without further changes to either.
constexpr struct {
    std::string_view kind;
    Read (*read)(const PartResources& resources, const PartNode& part);
} brushes[] = {
    {"shape_solid", read_solid},
    {"shape_linear", read_stops_of<read_linear>},
    {"shape_radial", read_stops_of<read_radial>},
    {"shape_conic", read_stops_of<read_conic>},
    {"shape_diamond", read_stops_of<read_diamond>},
    {"shape_pattern", read_pattern},
};

}  // namespace

bool is_brush(std::string_view kind) {
    return std::ranges::any_of(brushes, [&](const auto& brush) { return brush.kind == kind; });
}

// Callers needn't ask is_brush first: read_freehand's tool reader passes its single child straight
// in, and relies on the refusal below for kinds such as shape_feather.
Result<ShapeBrush, ShapeError> read_brush_part(const PartResources& resources, const PartNode& part) {
    for (const auto& brush : brushes)
        if (brush.kind == part.kind) return brush.read(resources, part);
    return fail(fmt_part_issue(part, "붓이 아니다"));
}

// True means that encoded sRGB values are mixed directly. The project choice takes its value from
// the resources, so this table has to be built at run time, unlike the others.
Result<bool, ShapeError> read_srgb_interpolation(const PartResources& resources, const PartNode& part) {
    const Choice<bool> spaces[] = {{"project", resources.gamma}, {"linear", false}, {"gamma", true}};
    return read_choice(part, "space", spaces, "보간 공간");
}

Result<ShapePicture, ShapeError> read_picture_prop(const PartResources& resources, const PartNode& part) {
    const std::string_view text = TRY(part_prop_text(part, "image"));
    // The text must be a valid ID before it is looked up, which gives two different messages:
    // Photo is refused for its characters, while other is well formed but names no picture.
    const auto id = check_id(std::string(text));
    if (!id) return fail(fmt_part_issue(part, fmt_id_error(id.error())));
    const auto picture = resources.pictures.find(*id);
    if (picture == resources.pictures.end()) return fail(fmt_part_issue(part, fill("이미지 {} 없음", *id)));
    return picture->second;
}

// ---- Straight alpha

namespace {

// Yields 31 extra stops between two originals, since the loop runs from 1 to 31.
constexpr int steps_between = 32;

// Clamps each factor before multiplying, so an alpha of 2 with a factor of 0.5 gives 0.5 and not
// 1.
float effective_alpha(const PaintStop& stop) {
    return std::clamp(stop.a, 0.f, 1.f) * std::clamp(stop.alpha_factor, 0.f, 1.f);
}

// Mixes one channel. Halfway from 1 to 0 the result is 0.5 when encoded values are mixed, but
// about 0.735 when the mixing is done in linear light and encoded again.
float mix(float from, float to, float t, bool srgb_interpolation) {
    from = std::clamp(from, 0.f, 1.f);
    to = std::clamp(to, 0.f, 1.f);
    if (srgb_interpolation) return from + (to - from) * t;
    const double a = srgb_to_linear(from), b = srgb_to_linear(to);
    return float(linear_to_srgb(a + (b - a) * double(t)));
}

}  // namespace

// Approximates a mix in which colour and alpha change independently, by sampling it between
// neighbouring stops. Opaque red to transparent blue becomes 1 + 31 + 1 = 33 stops. An empty list
// stays empty.
std::vector<PaintStop> expand_straight_alpha(std::span<const PaintStop> stops, bool srgb_interpolation) {
    std::vector<PaintStop> expanded;
    for (size_t i = 0; i < stops.size(); ++i) {
        // For the first stop both references name the same element, so the offset test below fails
        // and it is copied without anything before it.
        const PaintStop &from = stops[i ? i - 1 : 0], &to = stops[i];
        const float alpha = effective_alpha(from), change = effective_alpha(to) - alpha;
        // Stops at the same offset form a hard edge with no room between them. Where alpha stays
        // the same, weighting the colours by alpha doesn't alter the mix, so extra stops would add
        // nothing.
        if (to.offset > from.offset && std::abs(change) > 1e-6f) {
            for (int k = 1; k < steps_between; ++k) {
                const float t = float(k) / steps_between;
                // The new alpha already contains both factors, so alpha_factor is 1 here; copying
                // it from a neighbour would apply it twice.
                expanded.push_back({mix(from.r, to.r, t, srgb_interpolation),
                                    mix(from.g, to.g, t, srgb_interpolation),
                                    mix(from.b, to.b, t, srgb_interpolation), alpha + change * t,
                                    from.offset + (to.offset - from.offset) * t, 1});
            }
        }
        // The original stop is kept as it was, with its own alpha_factor and without clamping.
        expanded.push_back(to);
    }
    return expanded;
}

}  // namespace stage
