/*
 * Checks the cloud of a layer, which is either drawn from listed points and lines or made by a
 * generator. check_cloud compares the layer's type with the presence of a cloud, then tests the
 * content and, if there is one, the generator's properties. check_content stops at its first
 * fault, but the generator is checked even after one, so a layer can get issues from several
 * steps.
 */
#include <cmath>

#include "base/message.h"
#include "stage-anim/expr/surface.h"
#include "stage-doc/check/layers.h"
#include "stage-doc/check/props.h"
#include "stage-kinds/clouds.h"

namespace stage {
namespace {

// These are all false for NaN.
bool is_size(double value) {
    return value >= 0 && value <= max_magnitude;
}
bool is_position(Vec3 v) {
    return std::abs(v.x) <= max_magnitude && std::abs(v.y) <= max_magnitude && std::abs(v.z) <= max_magnitude;
}
bool is_color(Rgba color) {
    // A colour is good if clamping leaves it as it is. NaN fails because it equals nothing, not
    // even itself.
    return clamp_color_unit(color) == color;
}

bool is_good_point(const CloudPoint& point) {
    return is_position(point.position) && is_size(point.size) && is_size(point.brightness) &&
           is_color(point.color);
}
bool is_good_line(const CloudLine& line) {
    // A line needs two vertices to have any length to draw.
    return line.vertices.size() >= 2 && std::ranges::all_of(line.vertices, is_position) &&
           is_size(line.width) && is_color(line.color);
}

Result<void, std::string> check_expressions(const CloudGenerator& generator) {
    // True in both wrong cases: a surface without expressions and another generator with them.
    if ((generator.name == "surface") != generator.expressions.has_value()) {
        return fail(std::string("surface에만 x,y,z 식 세 개를 적는다"));
    }
    if (!generator.expressions) return {};
    for (const std::string& text : *generator.expressions) {
        auto parsed = parse_surface_expression(text);
        if (!parsed) return fail(std::string(fmt_surface_expr_error(parsed.error())));
    }
    return {};
}

Result<void, std::string> check_content(const Cloud& cloud) {
    bool has_shapes = !cloud.points.empty() || !cloud.lines.empty();
    // The two are equal if the cloud has both shapes and a generator, or neither.
    if (has_shapes == cloud.generator.has_value()) {
        return fail(std::string("생성기 또는 점·선 중 한 쪽만 적는다"));
    }
    // Written as a negated range so that NaN is refused too. Testing for below 0 or above 1 would
    // let it through.
    if (!(cloud.falloff >= 0 && cloud.falloff <= 1)) return fail(std::string("falloff는 0~1이어야 한다"));
    auto point = std::ranges::find_if_not(cloud.points, is_good_point);
    if (point != cloud.points.end()) {
        // The distance from the start is the index, counted from 0: a bad third point is named
        // points[2].
        return fail(fill("points[{}]의 좌표, 크기, 밝기 또는 색이 잘못되었다", point - cloud.points.begin()));
    }
    auto line = std::ranges::find_if_not(cloud.lines, is_good_line);
    if (line != cloud.lines.end()) {
        return fail(fill("lines[{}]의 정점, 너비 또는 색이 잘못되었다", line - cloud.lines.begin()));
    }
    return cloud.generator ? check_expressions(*cloud.generator) : Result<void, std::string>();
}

void check_generator(Issues& issues, const DocLayer& layer, const CloudGenerator& generator) {
    auto found = find_cloud_generator(generator.name);
    if (!found) {
        // Without a known generator there are no definitions to hold the properties against, so
        // the check ends here.
        push_error(issues, layer.id, "cloud.generator.name", std::move(found).error());
        return;
    }
    check_props_against_defs(
        issues, layer.id, {"구름 생성기"}, generator.props, generator.channels,
        [&](std::string_view name) { return find_prop_def_in_list((*found)->params, name); });
}

}  // namespace

void check_cloud(Issues& issues, const DocLayer& layer) {
    // Covers both a cloud layer without a cloud and a cloud on another kind of layer. In the
    // second case the cloud is still checked below.
    if ((layer_type(layer.kind) == LayerType::Cloud) != layer.cloud.has_value()) {
        push_error(issues, layer.id, "cloud", "구름 레이어에만 cloud가 필요하다");
    }
    if (!layer.cloud) return;
    if (auto checked = check_content(*layer.cloud); !checked) {
        push_error(issues, layer.id, "cloud", std::move(checked).error());
    }
    if (layer.cloud->generator) check_generator(issues, layer, *layer.cloud->generator);
}

}  // namespace stage
