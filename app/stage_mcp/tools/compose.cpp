/*
 * Turns a described composition into one list of editing commands and runs it through stage_batch.
 * The tool refuses a stale revision and an empty scene list, installs a font if the film needs
 * one, and then replaces the call's arguments with the generated ones. A scene becomes an
 * add_scene, an optional background and its layers, appended in that order to a single array which
 * the helpers share through SceneBuild. New scenes lie end to end behind the film's current end,
 * with their times snapped to whole frames. Errors inside a scene gain their place in the request
 * on the way out.
 */
#include "stage_mcp/tools/compose.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "stage_mcp/default_font.h"
#include "stage_mcp/tool_table.h"
#include "stage_mcp/tools/session.h"
#include "stage_session/errors.h"

namespace app {

using namespace stage;
using namespace compose;

namespace {

using Object = JsonValue::Object;
using Array = JsonValue::Array;

// Converts between seconds and whole frames, with the rate kept as a fraction num/den. At 30/1,
// at(0.51) is round(15.3) = 15 and seconds(15) is 0.5, so a round trip snaps a time to its nearest
// frame.
struct Frames {
    double num = 0, den = 0;
    double at(double seconds) const { return std::round(seconds * num / den); }
    double seconds(double frame) const { return frame * den / num; }
};

// A scene that is being turned into commands.
struct SceneBuild {
    // A reference, so helpers that take a const SceneBuild still append to the array owned by
    // compose_commands.
    Array& commands;
    const Frames& frames;
    std::string artboard;
    double length = 0;  // in frames

    // Counts from the scene's own start, not the film's, so it begins at 0 wherever the scene
    // lies.
    Object range() const { return {{"start", 0}, {"end", frames.seconds(length)}}; }
};

// Snaps keys to frames and demands strictly rising frames, so two different times that land on one
// frame are refused: at 30 fps, 0 and 0.01 are both frame 0. `what` names the layer and property
// in the messages.
ToolResult<Array> key_list(const SceneBuild& scene, const Keys& keys, const std::string& what) {
    if (keys.empty()) return fail(shape_error(what + "에 키가 필요합니다."));
    Array list;
    // Below frame 0, so that a first key at the very start passes.
    double last = -1;
    for (auto [time, value] : keys) {
        const double frame = scene.frames.at(time);
        // The time needs its own test: at 30 fps, -0.01 rounds to frame -0, which is above -1 and
        // would pass. A key exactly on the scene's end is allowed.
        if (!(time >= 0 && frame > last && frame <= scene.length)) {
            return fail(shape_error(what + " 키 시각을 장면 안에서 서로 다른 프레임 순으로 지정하세요."));
        }
        last = frame;
        list.push_back(Object{
            {"time", scene.frames.seconds(frame)}, {"value", value}, {"interp", Object{{"type", "linear"}}}});
    }
    return list;
}

// A single value becomes one of the layer's properties. Keys become a command after the layer.
ToolResult<void> add_channel(const SceneBuild& scene, const std::string& layer, std::string_view prop,
                             const compose::Channel& channel, Object& props, Array& channels) {
    if (const double* value = std::get_if<double>(&channel)) {
        props[prop] = *value;
        return {};
    }
    Array keys = TRY(key_list(scene, std::get<Keys>(channel), layer + " " + std::string(prop)));
    // Collected apart from scene.commands because the command targets the layer by id, and the
    // layer's add_layer isn't in the list yet.
    channels.push_back(Object{{"op", "set_channel"},
                              {"path", Object{{"target", layer}, {"prop", prop}}},
                              {"keys", std::move(keys)}});
    return {};
}

constexpr std::string_view fields_hint =
    "kind는 rect · ellipse · text입니다. rect는 w · h · radius, ellipse는 w · h, text는 text · size · "
    "weight를 씁니다.";

// Must run before fixed_props and layer_kind_of: they dereference w and h unchecked, and tell text
// from shapes by layer.text alone.
ToolResult<void> check_kind(const Layer& layer) {
    const bool is_text = layer.kind == "text", is_shape = layer.kind == "rect" || layer.kind == "ellipse";
    const bool has_shape_fields = layer.w || layer.h || layer.radius;
    const bool has_text_fields = layer.text || layer.size || layer.weight;
    // Refuses an unknown kind, or fields of the other family. An ellipse with a radius passes this
    // test and is caught further down.
    if ((!is_text && !is_shape) || (is_text ? has_shape_fields : has_text_fields)) {
        return fail(tool_error("shape", layer.id + "의 kind와 입력 칸을 확인하세요.", fields_hint));
    }
    if (is_shape && (!layer.w || !layer.h)) return fail(shape_error("도형에 w와 h가 필요합니다."));
    if (layer.radius && layer.kind != "rect") return fail(shape_error("radius는 rect 전용입니다."));
    // Only a missing text is refused. An empty string counts as given.
    if (is_text && !layer.text) return fail(shape_error("text에 문구가 필요합니다."));
    return {};
}

Object layer_kind_of(const Layer& layer) {
    if (layer.text) return {{"type", "text"}};
    return {{"type", "shape"}, {"shape", layer.kind}};
}

Object fixed_props(const Layer& layer, std::string color) {
    if (layer.text) {
        return {{"fill.color", std::move(color)},
                {"text", Object{{"text", *layer.text}}},
                {"font.size", layer.size.value_or(64)},
                {"font.weight", layer.weight.value_or(600)}};
    }
    // Half the size puts the anchor in the middle of the shape: 200 by 100 gives 100 and 50.
    Object props = {{"fill.color", std::move(color)},
                    {"size.width", *layer.w},
                    {"size.height", *layer.h},
                    {"anchor.x", *layer.w / 2},
                    {"anchor.y", *layer.h / 2}};
    if (layer.radius) props["corner.radius"] = *layer.radius;
    return props;
}

ToolResult<void> add_layer(const SceneBuild& scene, const Layer& layer) {
    std::string color = TRY(check_compose_color(layer.color));
    TRY(check_kind(layer));
    Object props = fixed_props(layer, std::move(color));
    Array channels;
    // One scale drives both axes, so a keyed scale yields two set_channel commands. A null pointer
    // marks an optional channel that was left out, which then adds neither a property nor a
    // command.
    const std::pair<std::string_view, const compose::Channel*> driven[] = {
        {"position.x", &layer.x},
        {"position.y", &layer.y},
        {"scale.x", layer.scale ? &*layer.scale : nullptr},
        {"scale.y", layer.scale ? &*layer.scale : nullptr},
        {"rotation", layer.rotation ? &*layer.rotation : nullptr},
        {"opacity", layer.opacity ? &*layer.opacity : nullptr},
    };
    for (auto [prop, channel] : driven) {
        if (channel) TRY(add_channel(scene, layer.id, prop, *channel, props, channels));
    }
    // Comes after the loop, which is still filling props with the single values. The name falls
    // back from name to text to id.
    scene.commands.push_back(Object{{"op", "add_layer"},
                                    {"artboard", scene.artboard},
                                    {"id", layer.id},
                                    {"name", layer.name ? *layer.name : layer.text.value_or(layer.id)},
                                    {"kind", layer_kind_of(layer)},
                                    {"range", scene.range()},
                                    {"props", std::move(props)}});
    std::ranges::move(channels, std::back_inserter(scene.commands));
    // Counts the whole batch so far, including the font, earlier scenes and key commands, not just
    // this scene's layers.
    if (scene.commands.size() <= max_tool_commands) return {};
    return fail(shape_error("한 번에 128명령까지 가능합니다. 장면별로 나누세요."));
}

// Names the place in the request, and the scene and layer as their author called them.
ToolError at_place(ToolError error, const std::string& place, const Scene& scene,
                   const Layer* layer = nullptr) {
    // Expects the error's JSON to hold an object under "error"; the pointer is dereferenced
    // without a check.
    Object& details = *error.json["error"].get<Object>();
    details["at"] = place;
    details["scene"] = scene.name;
    if (layer) details["layer"] = layer->id;
    return error;
}

// Has to be called before the scene's layers are added, so that the background comes first among
// them. It gets no id, as no later command here targets it.
ToolResult<void> add_background(const SceneBuild& scene, const std::string& color, const Project& project) {
    const std::string fill = TRY(check_compose_color(color));
    scene.commands.push_back(Object{
        {"op", "add_layer"},
        {"artboard", scene.artboard},
        {"name", "배경"},
        {"kind", Object{{"type", "shape"}, {"shape", "rect"}}},
        {"range", scene.range()},
        {"props",
         Object{{"size.width", project.width}, {"size.height", project.height}, {"fill.color", fill}}}});
    return {};
}

// Takes the largest end, so the order of the scenes doesn't matter. A film without scenes ends at
// 0.
double end_of_film(const Project& project) {
    double end = 0;
    for (const DocScene& scene : project.scenes) end = std::max(end, scene.range.end);
    return end;
}

}  // namespace

// Only builds data. The first error returns at once and drops the commands collected so far.
ToolResult<Object> compose_commands(const Composition& composition, const Project& project,
                                    const std::optional<std::string>& font) {
    if (composition.scenes.size() > 128) return fail(shape_error("장면을 나눠서 요청하세요."));
    Array commands;
    // The font goes first, ahead of the text layers that rely on it.
    if (font)
        commands.push_back(Object{{"op", "add_font"}, {"family", default_font_family}, {"path", *font}});
    const Frames frames = {double(project.fps.num()), double(project.fps.den())};
    // The end of the film was rounded to frames, hence the tolerance. Adding 0 turns -0 into 0.
    double start = std::ceil(end_of_film(project) * frames.num / frames.den - 0.000001) + 0;
    for (size_t i = 0; i < composition.scenes.size(); ++i) {
        const Scene& scene = composition.scenes[i];
        const double length = frames.at(scene.duration);
        const std::string place = fill("scenes[{}]", i);
        // The frame count is tested as well as the seconds: 0.01 s at 30 fps is 0.3 frames, which
        // rounds to 0 and would leave an empty scene.
        if (!(scene.duration >= 0 && scene.duration <= 86400 && length >= 1)) {
            return fail(at_place(shape_error("장면 길이는 한 프레임부터 86400초까지입니다."),
                                 place + ".duration", scene));
        }
        // Choosing the id here lets later commands of the same batch name an artboard that doesn't
        // exist yet. The first scene on revision 3 gets motion-3-0; the index keeps scenes of one
        // batch apart.
        const std::string artboard =
            "motion-" + std::to_string(composition.base_revision) + "-" + std::to_string(i);
        commands.push_back(Object{{"op", "add_scene"},
                                  {"at", frames.seconds(start)},
                                  {"name", scene.name},
                                  {"duration", frames.seconds(length)},
                                  {"placement", "strict"},
                                  {"new_artboard_id", artboard}});
        const SceneBuild build = {commands, frames, artboard, length};
        if (scene.bg) {
            if (auto added = add_background(build, *scene.bg, project); !added)
                return fail(at_place(std::move(added).error(), place + ".bg", scene));
        }
        for (size_t j = 0; j < scene.layers.size(); ++j) {
            const Layer& layer = scene.layers[j];
            if (auto added = add_layer(build, layer); !added)
                return fail(
                    at_place(std::move(added).error(), fill("{}.layers[{}]", place, j), scene, &layer));
        }
        // Adds whole frames, so each scene starts exactly where the last one ended and no rounding
        // error in seconds builds up.
        start += length;
    }
    return Object{{"base_revision", composition.base_revision},
                  {"label", "모션 장면 만들기"},
                  {"commands", std::move(commands)}};
}

namespace {

bool has_text(const Composition& composition) {
    return std::ranges::any_of(composition.scenes, [](const Scene& scene) {
        return std::ranges::find(scene.layers, "text", &Layer::kind) != scene.layers.end();
    });
}

ToolResult<JsonValue> stage_compose(ToolCall& call) {
    const Composition composition = TRY(read_composition(call.args));
    // One snapshot serves the revision check, the font check and the build, so the film's end and
    // frame rate belong to the revision that was compared.
    const SnapshotPtr snapshot = call.session.snapshot();
    if (composition.base_revision != snapshot->revision) {
        return fail(
            stage_edit_error_json(edit_error::StaleRevision{composition.base_revision, snapshot->revision}));
    }
    if (composition.scenes.empty()) return fail(shape_error("장면이 한 개 이상 필요합니다."));
    std::optional<std::string> font;
    if (snapshot->document().fonts.empty() && has_text(composition)) {
        auto installed = install_default_font(call.session.projects());
        if (!installed) return fail(shape_error(installed.error()));
        font = *std::move(installed);
    }
    call.args = TRY(compose_commands(composition, snapshot->document(), font));
    return stage_batch(call);
}

constexpr ToolRow rows[] = {
    edit_tool("stage_compose", stage_compose, AfterEdit::CheckAlone),
};

}  // namespace

const std::span<const ToolRow> stage_compose_tools = rows;

}  // namespace app
