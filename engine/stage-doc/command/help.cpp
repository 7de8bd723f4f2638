/*
 * Builds the help for the commands as JSON from the tables that define operations, types and
 * properties, so that an entry added to a table shows up here by itself. The small writers each
 * add an object or named members to a shared JsonWriter, and the two functions at the end call
 * them in output order. build_command_help gives the whole help as a parsed value, while
 * write_layer_prop_tables_json gives an indented text of just the property tables and part kinds.
 */
#include "stage-doc/command/help.h"

#include "stage-doc/command/op_table.h"
#include "stage-doc/records/schema.h"
#include "stage-kinds/layer_props.h"

namespace stage {
namespace {

// Indexed by the number of the enum value, as is unit_names, so the order must match the enums and
// a new value needs a name here.
constexpr std::string_view kind_names[] = {"bool", "number", "color", "text", "path", "gradient"};
constexpr std::string_view unit_names[] = {"none", "pixels", "degrees", "seconds", "ratio"};

constexpr std::string_view batch_about =
    "명령 묶음. 묶음 하나가 실행 취소 한 단계이고, 하나라도 실패하면 문서는 그대로다";
// Goes out as a JSON string, not as nested JSON, so whoever reads the help has to parse it once
// more.
constexpr std::string_view batch_example =
    R"({"commands":[{"op":"add_scene","id":"intro","name":"시작","at":0,"duration":4,"placement":"strict","new_artboard_id":"main"},{"op":"add_layer","id":"box","artboard":"main","name":"상자","kind":{"type":"shape","shape":"rect"},"range":{"start":0,"end":4}},{"op":"set_key","path":{"target":"box","prop":"opacity"},"time":0,"value":0},{"op":"set_key","path":{"target":"box","prop":"opacity"},"time":1,"value":1}]})";
constexpr std::string_view batch_outcome =
    "성공하면 {revision, label, changes, curves?}. curves는 키를 넣거나 지운 곳마다 {command, target, prop, "
    "time, "
    "edit, kept, max_error?}";

void write_texts(JsonWriter& out,
                 std::initializer_list<std::pair<std::string_view, std::string_view>> members) {
    for (auto [name, text] : members) {
        out.key(name);
        out.text(text);
    }
}
void write_flag(JsonWriter& out, std::string_view name, bool value) {
    out.key(name);
    out.boolean(value);
}
void write_names(JsonWriter& out, std::string_view name, std::span<const std::string_view> names) {
    out.key(name);
    out.begin_array();
    for (std::string_view each : names) out.text(each);
    out.end_array();
}

// `absent` does two jobs: empty, it marks the field as required; otherwise it describes what holds
// when the field is missing. So "commands" gets required true and no default, and "snap" gets
// required false with its text as the default.
void write_field(JsonWriter& out, std::string_view name, std::string_view type, std::string_view absent) {
    out.begin_object();
    write_texts(out, {{"name", name}, {"type", type}});
    write_flag(out, "required", absent.empty());
    if (!absent.empty()) write_texts(out, {{"default", absent}});
    out.end_object();
}

// These fields are listed by hand, while those of an operation come from its table, so a change to
// the fields of Request has to be repeated here.
void write_batch(JsonWriter& out) {
    out.begin_object();
    write_texts(out, {{"about", batch_about}, {"example", batch_example}, {"outcome", batch_outcome}});
    out.key("fields");
    out.begin_array();
    write_field(out, "commands", "명령 목록", "");
    write_field(out, "base_revision", "integer", "보지 않는다. 적으면 지금 개정 번호와 다를 때 거부");
    write_field(out, "snap", "bool", "true(시각을 프레임에 맞춘다)");
    write_field(out, "label", "string", "명령 이름으로 만든다");
    out.end_array();
    out.end_object();
}

void write_operation(JsonWriter& out, const OpHelp& op) {
    out.begin_object();
    write_texts(out, {{"op", op.op}, {"about", op.about}, {"example", op.example}});
    out.key("fields");
    out.begin_array();
    for (const FieldHelp& field : op.fields) write_field(out, field.member.name, field.type, field.absent);
    out.end_array();
    out.end_object();
}

void write_types(JsonWriter& out) {
    out.begin_object();
    for (const TypeHelp& type : type_helps()) {
        out.key(type.word);
        out.begin_object();
        write_texts(out, {{"about", type.about}, {"example", type.example}});
        out.end_object();
    }
    out.end_object();
}

void write_prop(JsonWriter& out, const PropDef& def) {
    out.begin_object();
    write_texts(
        out,
        {{"name", def.name}, {"kind", kind_names[size_t(def.kind)]}, {"unit", unit_names[size_t(def.unit)]}});
    out.key("default");
    write_json(out, def.default_value);
    out.key("range");
    // Without a range the member is still written, as null. The choices, in contrast, are left out
    // when empty.
    if (def.range) {
        write_json(out, std::array{def.range->min, def.range->max});
    } else {
        out.null();
    }
    write_flag(out, "animatable", def.animatable);
    write_texts(out, {{"label", def.label}});
    if (!def.choices.empty()) write_names(out, "choices", def.choices);
    out.end_object();
}
// Writes its own key, so the caller must have an object open. The same goes for write_parts.
void write_props(JsonWriter& out, std::string_view name, std::span<const PropDef> defs) {
    out.key(name);
    out.begin_array();
    for (const PropDef& def : defs) write_prop(out, def);
    out.end_array();
}

void write_parts(JsonWriter& out, std::span<const PartKindDef> parts) {
    out.key("parts");
    out.begin_array();
    for (const PartKindDef& part : parts) {
        out.begin_object();
        write_texts(out, {{"kind", part.name}, {"label", part.label}});
        write_names(out, "lists", part.lists);
        write_names(out, "layers", part.layers);
        write_flag(out, "children", part.children);
        write_props(out, "props", part.props);
        out.end_object();
    }
    out.end_array();
}

}  // namespace

JsonValue build_command_help(std::span<const PartKindDef> parts) {
    JsonWriter out;
    out.begin_object();
    out.key("request");
    write_batch(out);
    out.key("commands");
    out.begin_array();
    for (const OpHelp& op : command_help_catalogue()) write_operation(out, op);
    out.end_array();
    out.key("types");
    write_types(out);
    write_parts(out, parts);
    out.end_object();
    // The text is parsed back into a value and the result is taken without a test, so the calls
    // above have to leave each object and array closed.
    return *parse_json(out.take());
}

std::string write_layer_prop_tables_json(std::span<const PartKindDef> parts) {
    JsonWriter out({.pretty = true});
    out.begin_object();
    // This list sets the order of the members, and a new layer type has to be added to it by hand.
    for (LayerType type : {LayerType::Shape, LayerType::Solid, LayerType::Text, LayerType::Media,
                           LayerType::Group, LayerType::Cloud, LayerType::Artboard}) {
        write_props(out, layer_type_name(type), layer_prop_defs(type));
    }
    // These members share one object with the layer types, so no layer type may be named "chars",
    // "text_styles" or "parts".
    write_props(out, "chars", char_prop_defs());
    write_props(out, "text_styles", text_style_prop_defs());
    write_parts(out, parts);
    out.end_object();
    return out.take() + "\n";
}

}  // namespace stage
