/*
 * Builds the JSON schemas that tell models which shape an answer must have. Small helpers make the
 * schemas of single values, and closed() joins them into objects that allow no missing and no
 * extra member. The module schema is read from an embedded file, and the clip, patch, scene and
 * composition schemas take it over whole or in parts. Each public function builds its schema on
 * the first call and returns the same object from then on.
 */
#include "foundry/answer_schemas.h"

#include "base/json/member.h"
#include "system/embedded.h"

EMBEDDED_FILE(foundry_module_schema, "foundry/data/module_schema.json")

namespace app {

using namespace stage;
using Object = JsonValue::Object;
using Array = JsonValue::Array;

namespace {

using Members = std::vector<std::pair<std::string_view, JsonValue>>;

JsonValue of_type(std::string_view type) {
    return Object{{"type", type}};
}
JsonValue one_of(Array texts) {
    return Object{{"type", "string"}, {"enum", std::move(texts)}};
}
JsonValue array_of(JsonValue items) {
    return Object{{"type", "array"}, {"items", std::move(items)}};
}
// An object with exactly these members, all of them required.
JsonValue closed(Members members) {
    // The member `id` with the schema `text` becomes properties.id = {"type": "string"} and the
    // entry "id" in `required`. Since every name goes into both, an optional member cannot be
    // expressed: a schema that needs one has to add a flag, or allow an empty value.
    Object properties;
    Array required;
    for (auto& [name, schema] : members) {
        required.push_back(name);
        properties[name] = std::move(schema);
    }
    return Object{{"type", "object"},
                  {"properties", std::move(properties)},
                  {"required", std::move(required)},
                  {"additionalProperties", false}};
}

// These are set up when the program starts, in the order of this file. The public functions use
// them, so none of those may be called while another file's globals are being set up.
const JsonValue text = of_type("string"), whole = of_type("integer"), number = of_type("number"),
                flag = of_type("boolean");

const JsonValue& module_member(std::string_view name) {
    // Takes the schema of one member out of the module schema, so that a clip's `kind` allows the
    // same values as a module's. The reference stays valid, since the module schema is a static
    // that is never destroyed before the program ends.
    return json_at(foundry_module_output_schema(), {"properties", name});
}

JsonValue transform() {
    Members members;
    // Each of these ten members is a plain number without limits. Ranges such as an opacity from 0
    // to 1 are not part of the schema, so code that reads an answer cannot rely on them.
    for (std::string_view name : {"x", "y", "widthPct", "heightPct", "scaleX", "scaleY", "rotation",
                                  "opacity", "anchorX", "anchorY"}) {
        members.emplace_back(name, number);
    }
    members.emplace_back("blendMode", one_of({"normal", "multiply", "screen", "overlay", "plus-lighter"}));
    return closed(std::move(members));
}

JsonValue keyframe() {
    // `bezier` is required like the rest, but its length is open: an empty array fits the schema,
    // and so does one with five numbers.
    return closed({{"frame", whole},
                   {"prop", one_of({"x", "y", "scale", "scaleX", "scaleY", "rotation", "opacity"})},
                   {"value", number},
                   {"bezier", array_of(number)}});
}

JsonValue screen() {
    return closed(
        {{"id", text},
         {"name", text},
         {"role", text},
         {"start_frame", whole},
         {"end_frame", whole},
         {"layout_preset", one_of({"hero-center", "dual-split", "top-device-bottom-bento", "3d-showcase",
                                   "countdown-cta", "custom"})},
         {"transition_out", one_of({"match-cut-flip", "whip-pan", "cross-zoom", "iris-wipe", "hard-cut"})},
         {"notes", text},
         {"accent", text}});
}

Members scene_settings() {
    // Returns the bare list and not a finished object, because closed() forbids further members.
    // Callers add their own first and close the list last.
    return {{"title", text},
            {"aspect_ratio", one_of({"9:16", "16:9", "1:1"})},
            {"width", whole},
            {"height", whole},
            {"fps", whole},
            {"total_frames", whole},
            {"background_color", text},
            {"accent_color", text},
            {"new_modules", array_of(foundry_module_output_schema())}};
}

}  // namespace

const JsonValue& foundry_module_output_schema() {
    // The embedded text is parsed once. Schemas that contain this one hold their own copy, so each
    // of them is complete without references.
    static const JsonValue schema = embedded_json(embedded::foundry_module_schema());
    return schema;
}

const JsonValue& foundry_node_output_schema() {
    // Clips in scenes and in patches share this schema, so a member added here becomes required in
    // both answers. For `params_json` the schema only asks for a string; it says nothing about
    // what the string contains.
    static const JsonValue schema = closed(
        {{"id", text},
         {"label", text},
         {"module_id", text},
         {"kind", module_member("kind")},
         {"layer", whole},
         {"start_frame", whole},
         {"end_frame", whole},
         {"muted", flag},
         {"force_wireframe", flag},
         {"gizmo_bounds", closed({{"xPct", number}, {"yPct", number}, {"wPct", number}, {"hPct", number}})},
         {"transform", transform()},
         {"keyframes", array_of(keyframe())},
         {"motion_channels", module_member("motion_channels")},
         {"params_json", text}});
    return schema;
}

const JsonValue& foundry_node_patch_schema() {
    // `new_module` is required even if `has_new_module` is false, so a reader must look at the
    // flag before using the module.
    static const JsonValue schema = closed({{"summary", text},
                                            {"has_new_module", flag},
                                            {"new_module", foundry_module_output_schema()},
                                            {"patched_node", foundry_node_output_schema()}});
    return schema;
}

const JsonValue& foundry_scene_output_schema() {
    static const JsonValue schema = [] {
        Members members = scene_settings();
        // Put in front so that `required` begins with it. The order of the other settings stays as
        // scene_settings() gives it.
        members.emplace(members.begin(), "summary", text);
        members.emplace_back("screens", array_of(screen()));
        members.emplace_back("tracks", array_of(foundry_node_output_schema()));
        return closed(std::move(members));
    }();
    return schema;
}

const JsonValue& foundry_composition_schema() {
    static const JsonValue schema = [] {
        Members members = scene_settings();
        // Unlike the clips of foundry_node_output_schema(), these have no muted, force_wireframe,
        // gizmo_bounds, transform or keyframes. The object is closed, so an answer that does
        // contain one of them breaks the schema.
        members.emplace_back("tracks", array_of(closed({{"id", text},
                                                        {"label", text},
                                                        {"module_id", text},
                                                        {"kind", module_member("kind")},
                                                        {"layer", whole},
                                                        {"start_frame", whole},
                                                        {"end_frame", whole},
                                                        {"motion_channels", module_member("motion_channels")},
                                                        {"params_json", text}})));
        return closed(std::move(members));
    }();
    return schema;
}

}  // namespace app
