/*
 * Rebuilds clips and keyframes from a model's answer by looking up each known member, so members
 * with other names are dropped. read_ai_node calls read_ai_keyframe for each key. Ranges and frame
 * order aren't checked here: check_composition is what refuses a clip that ends before it starts.
 */
#include "composition/ai_node.h"

#include "base/json/member.h"
#include "composition/values.h"

namespace app {

using namespace stage;
using Object = JsonValue::Object;
using Array = JsonValue::Array;

namespace {

// Models write parameters as JSON text, since they differ from module to module.
JsonValue read_params(const JsonValue& node) {
    // The text is tried first. If it doesn't parse, `params` is used, and an empty object if that
    // isn't an object.
    if (const auto* text = json_at<std::string>(node, {"params_json"})) {
        if (auto params = parse_json(*text)) return *std::move(params);
    }
    const JsonValue& params = json_at(node, {"params"});
    return params.get<Object>() ? params : JsonValue(Object());
}

Array read_curve(const JsonValue& key) {
    Array curve;
    for (const JsonValue& each : list_at(key, {"bezier"})) {
        // Entries that aren't numbers are skipped, so [0.2, "a", 0.5, 1] leaves three and gets the
        // default curve.
        if (const auto number = each.number()) curve.push_back(*number);
    }
    return curve.size() == 4 ? curve : Array{0.16, 1.0, 0.3, 1.0};
}

}  // namespace

Object read_ai_keyframe(const JsonValue& key) {
    const double value = read_param_number(json_at(key, {"value"})).value_or(0);
    return {{"frame", whole_at(key, {"frame"})},
            {"prop", text_at(key, {"prop"})},
            {"value", value},
            {"bezier", read_curve(key)}};
}

Object read_ai_node(const JsonValue& node) {
    Array keys;
    for (const JsonValue& key : list_at(node, {"keyframes"})) keys.push_back(read_ai_keyframe(key));
    Object clip = {{"layer", whole_at(node, {"layer"}, 2)},
                   {"start_frame", whole_at(node, {"start_frame"})},
                   {"end_frame", whole_at(node, {"end_frame"}, 180)},
                   {"keyframes", std::move(keys)},
                   {"params", read_params(node)}};
    for (std::string_view name : {"id", "label", "module_id", "kind"}) clip[name] = text_at(node, {name});
    for (std::string_view name : {"muted", "force_wireframe"}) clip[name] = flag_at(node, {name});
    // Copied as they are, whatever their type, unlike the members above.
    for (std::string_view name : {"gizmo_bounds", "transform"}) clip[name] = json_at(node, {name});
    return clip;
}

}  // namespace app
