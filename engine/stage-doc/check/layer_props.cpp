// Checks the properties of a layer: each against its table, then the rules between them.
#include "stage-kinds/layer_props.h"
#include "base/message.h"
#include "base/text/clusters.h"
#include "stage-doc/check/props.h"
#include "stage-doc/check/text.h"

namespace stage {
namespace {

// Works on entries of both maps, since each has its name first. The dot is part of the prefix, so
// a name like "timeline" doesn't count.
bool starts_with_time(const auto& entry) {
    return entry.first.starts_with("time.");
}

void check_time_props(Issues& issues, const DocLayer& layer) {
    bool has_time = std::ranges::any_of(layer.props, starts_with_time<PropMap::value_type>) ||
                    std::ranges::any_of(layer.channels, starts_with_time<ChannelMap::value_type>);
    if (!has_time) return;

    if (has_prop(layer, "media.speed") || has_prop(layer, "media.source_in")) {
        push_error(issues, layer.id, "time", "time 속성과 기존 미디어 시간 속성을 함께 쓸 수 없다");
    }
    // Looks at the fixed values alone; a time.remap that has keys in a channel passes.
    if (layer.props.contains("time.remap")) {
        push_error(issues, layer.id, "time.remap", "remap은 키로만 지정한다");
    }
    if (has_prop(layer, "time.loop_start") || has_prop(layer, "time.loop_end")) {
        // Both ends must be fixed numbers. An end given only by keys is missing from props and
        // counts as absent.
        const double* start = fixed_value<double>(layer.props, "time.loop_start");
        const double* end = fixed_value<double>(layer.props, "time.loop_end");
        // The negated comparison also refuses equal ends, such as 2 and 2, and NaN.
        if (!start || !end || !(*start < *end)) {
            push_error(issues, layer.id, "time.loop_end",
                       "반복 시작과 끝을 함께 적고 시작이 끝보다 앞서야 한다");
        }
    }
}

}  // namespace

// The order of the calls is the order of the issues, which the tests compare. The table check
// comes first and the rules between properties follow.
void check_layer_props(Issues& issues, std::span<const DocFont> fonts, const DocLayer& layer) {
    LayerType type = layer_type(layer.kind);
    check_props_against_defs(issues, layer.id, {"{} 레이어", layer_type_name(type)}, layer.props,
                             layer.channels,
                             [type](std::string_view name) { return find_layer_prop_def(type, name); });
    check_time_props(issues, layer);
    check_char_channels(issues, layer);
    check_text_styles(issues, fonts, layer);
    if (type == LayerType::Text) {
        check_text_box(issues, layer);
        check_layer_font(issues, fonts, layer);
    }
    auto* shape = std::get_if<layer_kind::Shape>(&layer.kind);
    // A radius given only by keys brings the warning too.
    if (shape && shape->shape == ShapeKind::Ellipse && has_prop(layer, "corner.radius")) {
        push_warning(issues, layer.id, "corner.radius", "타원에는 모서리 반지름을 쓰지 않는다");
    }
}

}  // namespace stage
