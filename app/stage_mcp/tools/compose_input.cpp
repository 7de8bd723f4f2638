/*
 * Reads a composition from a call's JSON arguments by means of member tables, and checks and
 * completes colours. The tables nest: a composition lists scenes, a scene lists layers, and a
 * layer's movable fields take a number or keys. Only the structure is judged here. Whether the
 * fields suit the kind, or the keys lie within the scene, is left to the code that builds the
 * commands.
 */
#include "stage_mcp/tools/compose_input.h"

#include <algorithm>

#include "base/json/record.h"

namespace app {

using namespace stage;
using namespace compose;

namespace {

// Picks the variant's alternative by the JSON kind, then parses straight into it: 960 becomes a
// double, [[0,1],[0.51,2]] becomes Keys. An empty array passes and is refused later by key_list.
// After a failure the channel may already have changed its alternative, so go by the returned
// bool.
bool read_channel(JsonReader& in, uint32_t node, compose::Channel& channel) {
    const JsonKind kind = in.tree[node].kind;
    if (kind == JsonKind::Integer || kind == JsonKind::Real)
        return read_number(in, node, channel.emplace<double>());
    if (kind != JsonKind::Array) return in.wrong_type(node, "a number or an array of [time, value]");
    const auto& form = json_form<Keys>;
    return form.read(form, in, node, &channel.emplace<Keys>());
}
void write_channel(JsonWriter&, const compose::Channel&) {}  // compositions are only read, never written
constexpr JsonForm<compose::Channel> channel_form =
    custom_form<compose::Channel, read_channel, write_channel>;
constexpr auto& channel_or_none = or_null<channel_form>;
constexpr auto& number_or_none = or_null<json_form<double>>;
constexpr auto& text_or_none = or_null<json_form<std::string>>;

// w, h and text aren't Required because the need for them depends on kind, which a member table
// can't express; check_kind decides that.
constexpr JsonMember layer_members[] = {
    json_member<&Layer::id>("id", Required),
    json_member<&Layer::name>("name", Sparse, text_or_none),
    json_member<&Layer::kind>("kind", Required),
    json_member<&Layer::x>("x", Required, channel_form),
    json_member<&Layer::y>("y", Required, channel_form),
    json_member<&Layer::w>("w", Sparse, number_or_none),
    json_member<&Layer::h>("h", Sparse, number_or_none),
    json_member<&Layer::radius>("radius", Sparse, number_or_none),
    json_member<&Layer::text>("text", Sparse, text_or_none),
    json_member<&Layer::size>("size", Sparse, number_or_none),
    json_member<&Layer::weight>("weight", Sparse, number_or_none),
    json_member<&Layer::color>("color", Required),
    json_member<&Layer::rotation>("rotation", Sparse, channel_or_none),
    json_member<&Layer::opacity>("opacity", Sparse, channel_or_none),
    json_member<&Layer::scale>("scale", Sparse, channel_or_none),
};
constexpr JsonRecord layer_record = {"Layer", layer_members};
constexpr JsonForm<Layer> layer_form = record_or_array_form<Layer>(layer_record);

constexpr JsonMember scene_members[] = {
    json_member<&Scene::name>("name", Required),
    json_member<&Scene::duration>("duration", Required),
    json_member<&Scene::bg>("bg", Sparse, text_or_none),
    json_member<&Scene::layers>("layers", Required, list_of<layer_form>),
};
constexpr JsonRecord scene_record = {"Scene", scene_members};
constexpr JsonForm<Scene> scene_form = record_or_array_form<Scene>(scene_record);

constexpr JsonMember composition_members[] = {
    json_member<&Composition::base_revision>("base_revision", Required),
    json_member<&Composition::scenes>("scenes", Required, list_of<scene_form>),
};
constexpr JsonRecord composition_record = {"Composition", composition_members};
constexpr JsonForm<Composition> composition_form = record_form<Composition>(composition_record);

}  // namespace

ToolResult<Composition> read_composition(const JsonValue::Object& args) {
    const std::string text = json_text(args);
    // Dereferenced unchecked, relying on json_text to write valid JSON. The detour through text
    // yields the tree that read_json and json_path work on.
    const JsonTree tree = *scan_json(text);
    auto read = read_json(tree, 0, JsonDialect::Command, composition_form);
    if (read) return *std::move(read);
    return fail(
        tool_error("shape", read.error().message, input_hint, {{"at", json_path(tree, read.error().node)}}));
}

// Keeps the case of the digits and adds full opacity where alpha is missing: #FF8800 becomes
// #FF8800ff. #ff88 fails by its length, #ff880g by its last digit.
ToolResult<std::string> check_compose_color(const std::string& color) {
    const bool is_color = (color.size() == 7 || color.size() == 9) && color[0] == '#' &&
                          std::string_view(color).substr(1).find_first_not_of("0123456789abcdefABCDEF") ==
                              std::string_view::npos;
    if (!is_color) return fail(shape_error("색은 #rrggbb 또는 #rrggbbaa입니다."));
    return color.size() == 7 ? color + "ff" : color;
}

}  // namespace app
