/*
 * Builds the tables of numeric properties for a layer's 3D transform and for the camera. Both get
 * their definitions from camera_prop_label, which looks up the Korean label by name. The transform
 * table is built once and shared; the camera's is built anew for each call, because its defaults
 * depend on the frame size, and it takes its angle properties from the transform table.
 */
#include "stage-core/camera.h"

#include <algorithm>

namespace stage {
namespace {

struct Label {
    std::string_view name, label;
};
// The first 15 rows also define the transform's properties, so a row for anything else must come
// after them.
constexpr Label labels[] = {
    {"position.x", "위치 X"},    {"position.y", "위치 Y"},        {"position.z", "위치 Z"},
    {"anchor.x", "기준점 X"},    {"anchor.y", "기준점 Y"},        {"anchor.z", "기준점 Z"},
    {"scale.x", "배율 X"},       {"scale.y", "배율 Y"},           {"scale.z", "배율 Z"},
    {"orientation.x", "방향 X"}, {"orientation.y", "방향 Y"},     {"orientation.z", "방향 Z"},
    {"rotation.x", "회전 X"},    {"rotation.y", "회전 Y"},        {"rotation.z", "회전 Z"},
    {"target.x", "목표점 X"},    {"target.y", "목표점 Y"},        {"target.z", "목표점 Z"},
    {"zoom", "줌 거리"},         {"near", "가까운 잘림 거리"},    {"far", "먼 잘림 거리"},
    {"aperture", "조리개 지름"}, {"focus_distance", "초점 거리"}, {"blur", "초점 흐림 배율"},
};

}  // namespace

// A name without a row in the table still gets a valid definition, with a general label.
PropDef camera_prop_label(std::string_view name, PropUnit unit, std::optional<PropRange> range,
                          double default_value) {
    auto label = std::ranges::find(labels, name, &Label::name);
    return {.name = name,
            .kind = ValueKind::Number,
            .unit = unit,
            .default_value = default_value,
            .range = range,
            .label = label == std::end(labels) ? "카메라 설정" : label->label};
}

const std::vector<PropDef>& build_camera_prop_defs() {
    static const std::vector<PropDef> defs = [] {
        std::vector<PropDef> out;
        // The table of labels begins with the properties of the transform, in their order.
        for (const Label& row : std::span(labels).first(15)) {
            // Scale starts at 1, since 0 would shrink the layer to nothing.
            bool scale = row.name.starts_with("scale.");
            bool angle = row.name.starts_with("orientation.") || row.name.starts_with("rotation.");
            PropUnit unit = scale ? PropUnit::Ratio : angle ? PropUnit::Degrees : PropUnit::Pixels;
            out.push_back(camera_prop_label(row.name, unit, {}, scale ? 1 : 0));
        }
        return out;
    }();
    return defs;
}

std::vector<PropDef> camera_prop_defs(CameraType type, uint32_t width, uint32_t height) {
    constexpr PropRange positive = {1e-6, 1e9}, not_negative = {0, 1e9};
    const double zoom = double(width) * 50 / 36;  // a 50 mm lens on 36 mm film
    std::vector<PropDef> defs;
    for (const PropDef& def : build_camera_prop_defs()) {
        // Only orientation and rotation are shared. Positions need defaults that depend on the
        // frame, and a camera has no anchor or scale.
        if (def.unit == PropUnit::Degrees) defs.push_back(def);
    }
    auto add = [&](std::string_view name, double default_value, std::optional<PropRange> range = {},
                   PropUnit unit = PropUnit::Pixels) {
        defs.push_back(camera_prop_label(name, unit, range, default_value));
    };
    add("position.x", width / 2.0);
    add("position.y", height / 2.0);
    // The camera stands exactly the zoom distance in front of the plane z = 0, so pixels on that
    // plane keep their size. For a width of 1920 that is 1920 * 50 / 36, about 2666.7.
    add("position.z", -zoom);
    if (type == CameraType::TwoNode) {
        add("target.x", width / 2.0);
        add("target.y", height / 2.0);
        add("target.z", 0);
    }
    // The range starts just above 0, so a distance of 0 is refused, while aperture and blur may be
    // 0.
    add("zoom", zoom, positive);
    add("near", 0.01, positive);
    add("far", 1e9, positive);
    add("aperture", 0, not_negative);
    // Puts the focus on the plane z = 0, where flat layers lie by default.
    add("focus_distance", zoom, positive);
    add("blur", 1, not_negative, PropUnit::Ratio);
    return defs;
}

}  // namespace stage
