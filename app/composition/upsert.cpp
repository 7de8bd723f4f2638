/*
 * Writes edits into a scene: upsert_clip adds or patches one clip, and replace_scene takes a whole
 * composition. Both convert the given values to the types of the module's fields, then compare the
 * result with the clip as it was. What can't be stored fails the call; what is stored but won't be
 * seen comes back as a warning. For a single clip, values of elements and motion follow after the
 * module's own. A whole scene is prepared in a copy, which replaces the old one only after its
 * clips have passed.
 */
#include "composition/upsert.h"

#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "base/sha256.h"
#include "base/text/text.h"
#include "base/text/unicode.h"
#include "composition/clips.h"
#include "composition/locks.h"
#include "composition/motion.h"
#include "composition/values.h"

namespace app {

using namespace stage;
using Object = JsonValue::Object;
using Array = JsonValue::Array;

namespace {

// For new clips whose edit names no layer. A "camera" goes to 90, while a kind that isn't listed,
// such as "ui-component", goes to 2.
constexpr std::pair<std::string_view, int64_t> default_layers[] = {
    {"vfx-shader", 0}, {"three-3d", 1}, {"anim-plugin", 4}, {"transition", 6}, {"camera", 90}};
constexpr int64_t default_layer = 2, default_length = 540;
constexpr size_t most_warnings = 10;  // for a whole scene
constexpr std::string_view flags[] = {"muted", "locked", "solo", "force_wireframe"};

// The result points into `args`, so it must not outlive them. It is empty if there is no id.
std::string_view clip_id(const JsonValue& args) {
    return trim_white_space(text_at(args, {"track_id"}));
}
// Null means that the edit adds a clip, either because it has no id or because no clip has that
// id.
const JsonValue* edited_clip(const JsonValue& composition, const JsonValue& args) {
    const std::string_view id = clip_id(args);
    return id.empty() ? nullptr : find_by_id(list_at(composition, {"tracks"}), id);
}

// Entries that aren't objects are skipped. The result points into `modules`, so the list must stay
// in place while it is used.
const JsonValue* module_of(const Array& modules, const JsonValue& id) {
    const auto found = std::ranges::find_if(modules, [&](const JsonValue& module) {
        return module.get<Object>() && json_at(module, {"id"}) == id;
    });
    return found == modules.end() ? nullptr : &*found;
}

// Clips are drawn in the way of their module's kind, whatever an agent calls it. Recordings have no module.
std::string kind_of(const JsonValue* module, const JsonValue& given) {
    // The module's own kind wins, then the given one, then "ui-component".
    const std::string_view own = text_at(given, {"kind"}, "ui-component");
    return std::string(module ? text_at(*module, {"kind"}, own) : own);
}

// With an unknown module, a clip shows nothing.
SceneAnswer<void> check_module(const JsonValue* module, const JsonValue& clip) {
    // Reads the kind from the clip, so kind_of must have been applied to it before.
    const std::string_view kind = text_at(clip, {"kind"}), id = text_at(clip, {"module_id"});
    if (module || kind == "media" || kind == "audio") return {};
    return fail(fill("없는 효과예요: {}. list_modules 로 찾거나 save_custom_module 로 먼저 만드세요", id));
}

// Merges the top level only: an object inside `with` replaces the one in `on` as a whole.
void overlay(Object& on, const Object& with) {
    for (const auto& [name, value] : with) on.insert_or_assign(name, value);
}

// ---- Patching and adding

void patch_clip(JsonValue& clip, const JsonValue& args, const Array& modules) {
    // The clip is changed in place, and the steps below need to know what it was.
    const JsonValue old = clip;
    Object& members = *clip.get<Object>();
    // A member of the wrong type is passed over here and in the two loops below, so the clip keeps
    // what it had.
    for (std::string_view name : {"module_id", "kind", "label"}) {
        if (const auto* text = json_at<std::string>(args, {name})) members[name] = *text;
    }
    // Comes after the names are written, so a new `module_id` already leads to the new module.
    const JsonValue* module = module_of(modules, json_at(clip, {"module_id"}));
    // Reads the kind from the clip, which has the given one by now. A known module's kind
    // overrides it again.
    if (args.find("module_id") || args.find("kind")) members["kind"] = kind_of(module, clip);
    for (std::string_view name : {"layer", "start_frame", "end_frame"}) {
        if (const auto number = whole_member(args, name)) members[name] = *number;
    }
    for (std::string_view name : flags) {
        if (const auto* flag = json_at<bool>(args, {name})) members[name] = *flag;
    }
    const auto* params = json_at<Object>(args, {"params"});
    if (params) {
        Object& own = made_member<Object>(clip, "params");
        // Clearing comes before the overlay, so only the given values remain. Without the flag
        // they are laid over the old ones: {"b": 5} over {"a": 1, "b": 2} gives {"a": 1, "b": 5}.
        if (flag_at(args, {"replace_params"})) own.clear();
        overlay(own, *params);
    }
    // Overrides belong to a module, so a new module resets them, while another edit of `params`
    // carries them over from the old clip. This must follow the overlay, because it works on the
    // merged values.
    if (json_at(old, {"module_id"}) != json_at(clip, {"module_id"})) {
        reset_node_override_params(members["params"], module);
    } else if (params) {
        carry_over_node_overrides(members, old);
    }
    // Merged by member, so {"x": 40} moves a clip and keeps its scale.
    if (const auto* change = json_at<Object>(args, {"transform"})) {
        overlay(made_member<Object>(clip, "transform"), *change);
    }
    if (json_at<Object>(args, {"gizmo_bounds"})) members["gizmo_bounds"] = json_at(args, {"gizmo_bounds"});
    // Keys are replaced as a whole, and so are the bounds above. An empty array removes the keys
    // that the clip had.
    if (json_at<Array>(args, {"keyframes"})) members["keyframes"] = json_at(args, {"keyframes"});
}

// Leaves the scene alone and returns the clip for upsert_clip to add, so a refusal here adds
// nothing.
SceneAnswer<JsonValue> new_clip(const EditorScene& scene, const ClipEdit& edit) {
    const JsonValue& args = edit.args;
    const auto* module_id = json_at<std::string>(args, {"module_id"});
    // An edit with an unknown `track_id` gets here too. Without a module it was probably meant for
    // an existing clip, so the message then names the id.
    if (!module_id) {
        const std::string_view id = clip_id(args);
        return fail(
            fill("새 노드를 추가할 때는 module_id 가 필수입니다{}",
                 id.empty() ? "" : fill("\n'{}' 클립은 없어요. 있는 클립은 get_scene_info 로 찾으세요", id)));
    }
    const JsonValue* module = module_of(edit.modules, *module_id);
    // With an unknown module, the look-ups below run on this null value and fall back to their
    // defaults.
    const JsonValue none, &made_of = module ? *module : none;
    const std::string kind = kind_of(module, args);
    const auto* layer = std::ranges::find(default_layers, kind, &std::pair<std::string_view, int64_t>::first);

    Object params;
    if (const auto* defaults = json_at<Object>(made_of, {"default_params"})) params = *defaults;
    // Comes after the module's defaults, so given values win over them.
    if (const auto* given = json_at<Object>(args, {"params"})) overlay(params, *given);
    const auto given_or = [&](std::string_view name, JsonValue otherwise) {
        const JsonValue* given = args.find(name);
        return given ? *given : otherwise;
    };
    const Array& clips = list_at(scene.composition, {"tracks"});
    // An id that the caller chose is kept. It can't be taken, because edited_clip has found no
    // clip with it. Otherwise free_id picks one.
    const std::string id(clip_id(args));
    Object clip = {
        {"id",
         id.empty() ? free_id(clips, edit.now, 1 << 24, [](uint64_t n) { return fill("tr-{}", n); }) : id},
        {"label", text_at(args, {"label"}, text_at(made_of, {"title"}, *module_id))},
        {"module_id", *module_id},
        {"kind", kind},
        {"layer",
         whole_at(args, {"layer"}, layer == std::end(default_layers) ? default_layer : layer->second)},
        {"start_frame", whole_at(args, {"start_frame"})},
        {"end_frame",
         whole_at(args, {"end_frame"}, whole_at(scene.composition, {"total_frames"}, default_length))},
        {"params", std::move(params)},
        {"transform", given_or("transform", Object())},
        {"gizmo_bounds", given_or("gizmo_bounds", {})},
        {"keyframes", given_or("keyframes", Array())}};
    // Written even when false, so a new clip has all four flags.
    for (std::string_view name : flags) clip[name] = flag_at(args, {name});
    return clip;
}

// ---- Values of single elements

// Writes the values into the clip in the form in which they are stored.
SceneAnswer<void> set_element_values(JsonValue& clip, const JsonValue& args, const JsonValue& told) {
    // Keys may come from `params` or from `motion_channels`, and each must be among the fields in
    // `told`. The first unknown one ends the edit.
    const std::vector<std::string> keys = element_keys(args);
    const auto* fields = told.get<Array>();
    if (!fields) return fail("요소 속성을 읽지 못했어요");
    for (const std::string& key : keys) {
        const auto field = std::ranges::find_if(
            *fields, [&](const JsonValue& each) { return text_at(each, {"key"}) == key; });
        if (field == fields->end()) return fail(fill("현재 레이어에 {} 속성이 없어요", key));
        const JsonValue* value = json_at(args, {"params"}).find(key);
        // The key came from a motion channel alone, so there is no single value to store.
        if (!value) continue;
        // Dressed up as a motion key at time 0, so that a single value passes the same check as
        // the values of motion keys do.
        const JsonValue point = Object{{"time", 0}, {"ease", "hold"}, {"value", *value}};
        const JsonValue lasting = TRY(validate_motion_channel_keys(*field, point));
        // The check may return the value under `data`, which is then the one to store; otherwise
        // it is under `value`.
        const JsonValue* data = lasting.find("data");
        made_member<Object>(clip, "params")[key] = data ? *data : json_at(lasting, {"value"});
    }
    return {};
}

// ---- Values of the module

// Converts the given values into the types of the module's fields. Others would be stored and not be drawn.
// Agents may send back what they have read, which the user or a template may have set beyond the usual range.
SceneAnswer<void> settle_values(JsonValue& clip, const JsonValue& old, const JsonValue& module,
                                const JsonValue& args) {
    const auto* given = json_at<Object>(args, {"params"});
    for (const auto& [name, value] : given ? *given : Object()) {
        const Array& fields = list_at(module, {"params_schema"});
        const auto field = std::ranges::find_if(
            fields, [&](const JsonValue& each) { return text_at(each, {"key"}) == name; });
        // A null stays as it is. A value equal to the stored one isn't converted again, so sending
        // back what was read can't fail or change it.
        const bool is_kept = value == JsonValue() || value == json_at(old, {"params", name});
        // A name that the schema lacks is no error here; ignored_values looks at it later. Values
        // of elements are converted by set_element_values instead.
        if (field == fields.end() || is_element_value(name) || is_kept) continue;
        made_member<Object>(clip, "params")[name] = TRY(read_field_value(*field, value));
    }
    return {};
}

// Refuses what the editor wouldn't show, although it could be stored.
SceneAnswer<void> settle_clip(JsonValue& clip, const JsonValue& old, const JsonValue* module,
                              const JsonValue& args) {
    // Only a change of module is checked, so a clip whose module is gone can still be moved or
    // renamed. For a new clip `old` is null, so its module counts as changed.
    if (json_at(old, {"module_id"}) != json_at(clip, {"module_id"})) TRY(check_module(module, clip));
    return module ? settle_values(clip, old, *module, args) : SceneAnswer<void>();
}

// Returns the text in which the module may use values that it doesn't declare. A template's markup names them
// between braces; all other words there, such as those of style sheets, mean something else.
std::string code_with_values(const JsonValue& module) {
    std::string code(text_at(module, {"js"}));
    // In other formats any of the code may read a value, so the panes are taken whole.
    if (text_at(module, {"format"}) != "html") {
        for (std::string_view pane : {"code_js", "html", "css"})
            code += fill("\n{}", text_at(module, {pane}));
        return code;
    }
    const std::string_view html = text_at(module, {"html"});
    // For "<p>{{title}}</p>" this adds "{{title" and goes on at the closing braces. An opening
    // without a closing takes the rest of the text, and `at` then lands on its end, which stops
    // the loop.
    for (size_t at = 0; (at = html.find("{{", at)) != html.npos;) {
        const size_t end = html.find("}}", at);
        code += html.substr(at, end - at);
        at = std::min(end, html.size());
    }
    return code;
}

// Finds values that the module never reads. Those that the clip had already are no mistake of this edit.
std::optional<Object> ignored_values(const JsonValue& module, const JsonValue& old, const JsonValue& args) {
    const auto* given = json_at<Object>(args, {"params"});
    if (!given) return std::nullopt;
    const std::string code = code_with_values(module);
    // Holds JSON values and not strings, since the list goes into the answer as it is.
    Array known;
    const auto is_known = [&](const std::string& name) { return std::ranges::count(known, JsonValue(name)); };
    for (const JsonValue& field : list_at(module, {"params_schema"})) {
        if (const auto* key = json_at<std::string>(field, {"key"})) known.push_back(*key);
    }
    // Names that have a default but no field count as known too, and are listed once.
    if (const auto* defaults = json_at<Object>(module, {"default_params"})) {
        for (const auto& [name, value] : *defaults) {
            if (!is_known(name)) known.push_back(name);
        }
    }
    Array ignored;
    for (const auto& [name, value] : *given) {
        const bool is_kept = value == json_at(old, {"params", name});
        // Searches the code for the bare name, so "color" is also found in "background-color". In
        // such doubtful cases no warning is given.
        if (!is_kept && !is_known(name) && !code.contains(name)) ignored.push_back(name);
    }
    if (ignored.empty()) return std::nullopt;
    return Object{
        {"ignored_params", std::move(ignored)},
        {"valid_params", std::move(known)},
        {"message",
         "이 효과는 ignored_params 를 읽지 않아 화면이 바뀌지 않아요. valid_params 의 이름으로 다시 "
         "보내세요"}};
}

// Finds values that keys hide, unless the keys are new too: then they were meant to.
std::optional<std::string> hidden_by_keys(const JsonValue& clip, const JsonValue& old,
                                          const JsonValue* module, const JsonValue& args) {
    const JsonValue none;
    // True if this edit brings the keys within `params` and the clip had none for that name. The
    // module is left out by passing null in its place.
    const auto are_new = [&](const std::string& name) {
        return has_value_keys(json_at(args, {"params"}), none, name) &&
               !has_value_keys(json_at(old, {"params"}), none, name);
    };
    // A channel for the same name rewrites its keys in this edit, so there is nothing to warn
    // about.
    const auto is_channel = [&](const std::string& name) {
        return std::ranges::any_of(list_at(args, {"motion_channels"}), [&](const JsonValue& channel) {
            return text_at(channel, {"key"}) == name;
        });
    };
    std::vector<std::string> values, places, told;
    const auto* params = json_at<Object>(args, {"params"});
    for (const auto& [name, value] : params ? *params : Object()) {
        if (value == json_at(old, {"params", name}) || is_channel(name) || are_new(name)) continue;
        // Asks the finished clip, and this time with the module.
        if (has_value_keys(json_at(clip, {"params"}), module ? *module : none, name)) values.push_back(name);
    }
    const JsonValue* keys = args.find("keyframes");
    const auto* transform = json_at<Object>(args, {"transform"});
    // Keys that differ from the old ones were sent together with the transform on purpose, so its
    // values aren't reported.
    const bool is_place_free = !transform || (keys && *keys != json_at(old, {"keyframes"}));
    for (const auto& [name, value] : is_place_free ? Object() : *transform) {
        const bool is_keyed = std::ranges::any_of(list_at(clip, {"keyframes"}), [&](const JsonValue& key) {
            const std::string_view prop = text_at(key, {"prop"});
            // Keys for "scale" hide "scaleX" and "scaleY" too.
            return prop == name || (prop == "scale" && name.starts_with(prop));
        });
        // Unchanged members aren't named, so an agent can send back the whole transform to move a
        // clip.
        if (is_keyed && value != json_at(old, {"transform", name})) places.push_back(name);
    }
    if (!values.empty()) {
        told.push_back(fill(
            "params 의 {}: 키가 있어서 이 값은 보이지 않아요. motion_channels 로 새 points 를 보내세요. 빈 "
            "points 는 키를 지워요",
            join(values)));
    }
    if (!places.empty()) {
        told.push_back(fill("transform 의 {}: 키가 있어서 이 값은 보이지 않아요. set_keyframes 로 고치세요",
                            join(places)));
    }
    return told.empty() ? std::nullopt : std::optional(join(told, "\n"));
}

// Finds what the edit has stored although nobody will see it.
std::optional<Object> find_ignored(const JsonValue& clip, const JsonValue& old, const JsonValue* module,
                                   const JsonValue& args) {
    // Up to three findings share one object, which is made by the first that has something to say.
    // With none, the answer stays empty and callers add no warning.
    auto found = module ? ignored_values(*module, old, args) : std::nullopt;
    if (auto hidden = hidden_by_keys(clip, old, module, args)) {
        if (!found) found.emplace();
        found->insert_or_assign("hidden", *std::move(hidden));
    }
    const JsonValue& keys = json_at(args, {"keyframes"});
    if (keys == json_at(old, {"keyframes"})) return found;  // they move along with the clip
    if (auto unseen = unseen_keys(clip, list_at(args, {"keyframes"}))) {
        if (!found) found.emplace();
        found->insert_or_assign("keyframes", *std::move(unseen));
    }
    return found;
}

// ---- Whole scenes

// Adds the old scene's settings that the new one lacks.
SceneAnswer<void> keep_settings(Object& scene, const JsonValue& old) {
    // The ratio is only the name of a size, so neither is kept beside a new one of the other.
    const bool has_size = scene.contains("width") || scene.contains("height");
    const JsonValue* ratio = scene.get("aspect_ratio");
    // The old size would be filled in below and contradict the new ratio. Sending back the old
    // ratio is fine.
    if (ratio && !has_size && *ratio != json_at(old, {"aspect_ratio"}))
        return fail("aspect_ratio 만으로는 크기가 바뀌지 않아요. width 와 height 를 함께 적어 주세요");
    const auto* settings = old.get<Object>();
    if (!settings) return {};
    for (const auto& [name, value] : *settings) {
        // Leaving a setting out keeps it, while a null counts as given. replace_scene makes sure
        // that `tracks` is there, so clips that were left out don't come back.
        if (!scene.contains(name) && !(has_size && name == "aspect_ratio")) scene[name] = value;
    }
    return {};
}

}  // namespace

// A key that stands in both `params` and `motion_channels` is listed twice.
std::vector<std::string> element_keys(const JsonValue& args) {
    std::vector<std::string> keys;
    if (const auto* params = json_at<Object>(args, {"params"})) {
        for (const auto& [name, value] : *params) {
            if (is_element_value(name)) keys.push_back(name);
        }
    }
    for (const JsonValue& channel : list_at(args, {"motion_channels"})) {
        const std::string_view key = text_at(channel, {"key"});
        if (is_element_value(key)) keys.emplace_back(key);
    }
    return keys;
}

SceneAnswer<void> check_element_edit(const JsonValue& composition, const JsonValue& args) {
    const JsonValue* clip = edited_clip(composition, args);
    if (!clip) return fail("먼저 클립을 추가한 뒤 내부 요소를 조회해 주세요");
    // Both the stored flag and the given one count, so an edit can't unlock a clip and change its
    // elements at once.
    if (flag_at(*clip, {"locked"}) || flag_at(args, {"locked"}))
        return fail("잠긴 레이어는 편집할 수 없어요");
    // Another module has other elements than those that were read. Naming the present module again
    // is allowed.
    if (json_at<std::string>(args, {"module_id"}) &&
        json_at(args, {"module_id"}) != json_at(*clip, {"module_id"})) {
        return fail("모듈 변경 후 새 요소를 조회해 주세요");
    }
    return {};
}

// The look-up that upsert_clip makes itself, so a caller can know the outcome beforehand.
bool adds_clip(const JsonValue& composition, const JsonValue& args) {
    return !edited_clip(composition, args);
}

EditAnswer upsert_clip(EditorScene& scene, const ClipEdit& edit) {
    const bool is_new = adds_clip(scene.composition, edit.args);
    if (is_new) {
        JsonValue made = TRY(new_clip(scene, edit));
        made_member<Array>(scene.composition, "tracks").push_back(std::move(made));
    }
    Array& clips = made_member<Array>(scene.composition, "tracks");
    // Taken after the push, which may move the clips in memory.
    JsonValue& clip = is_new ? clips.back() : *find_by_id(clips, clip_id(edit.args));
    // A copy from before the patch. It is null for a new clip, so the checks below take its values
    // as new.
    const JsonValue old = is_new ? JsonValue() : clip;
    if (!is_new) patch_clip(clip, edit.args, edit.modules);

    // Goes by the patched `module_id`, so values are converted for the new module and not for the
    // former one.
    const JsonValue* module = module_of(edit.modules, json_at(clip, {"module_id"}));
    TRY(settle_clip(clip, old, module, edit.args));
    // Stands outside the block because `module` may point to it until the end of the function. The
    // fields are added to a copy, so the caller's module keeps its own schema.
    JsonValue extended;  // the module with the elements' values added to its own
    if (edit.elements) {
        TRY(set_element_values(clip, edit.args, *edit.elements));
        if (!module) return fail("속성을 편집할 모듈이 없어요");
        extended = *module;
        Array& fields = made_member<Array>(extended, "params_schema");
        // set_element_values has already refused anything but an array, so the pointer can't be
        // null.
        const Array& more = *edit.elements->get<Array>();
        fields.insert(fields.end(), more.begin(), more.end());
        module = &extended;
    }
    if (edit.args.find("motion_channels") || edit.elements) {
        // Read after the patch, so an edit that also unlocks the clip may change its motion. A new
        // clip may be locked from the start.
        if (!is_new && flag_at(clip, {"locked"})) return fail("잠긴 레이어의 모션은 바꿀 수 없어요");
        TRY(normalize_node_motion_channels((*clip.get<Object>())["params"],
                                           json_at(edit.args, {"motion_channels"}), module));
    }
    const std::string id(text_at(clip, {"id"}));
    if (!id.empty()) scene.view.selected_track_id = id;
    Object answer = {{"ok", true}, {"node", clip}};
    // Comes last, because it compares the finished clip with what was sent.
    if (auto warning = find_ignored(clip, old, module, edit.args)) answer["warning"] = *std::move(warning);
    return answer;
}

// The first 12 hex digits of the hash of the JSON text, so equal scenes have equal revisions. The
// argument must be an object without a `revision`, which would otherwise go into the hash.
JsonValue with_revision(JsonValue composition) {
    std::string revision = digest_hex(sha256(json_text(composition))).substr(0, 12);
    (*composition.get<Object>())["revision"] = std::move(revision);
    return composition;
}

EditAnswer replace_scene(EditorScene& scene, const JsonValue& args, const Array& modules) {
    const JsonValue* given = args.find("composition");
    if (!given) return fail("composition JSON 객체가 필요합니다");
    // This also proves that `given` is an object, which the steps below rely on.
    if (!json_at<Array>(*given, {"tracks"})) return fail("composition.tracks 배열이 필수입니다");
    JsonValue next = *given;
    const std::string revision(text_at(next, {"revision"}));
    // The check is optional: a composition without a `revision` replaces whatever is there.
    if (!revision.empty() && revision != text_at(with_revision(scene.composition), {"revision"}))
        return fail("읽은 뒤에 영상이 바뀌었어요. get_scene_info 로 다시 읽고 고쳐 주세요");
    // If it were stored, it would change the next hash, and no revision would match again.
    next.get<Object>()->erase("revision");
    TRY(keep_settings(*next.get<Object>(), scene.composition));
    Array& clips = made_member<Array>(next, "tracks");
    Array warnings;
    for (JsonValue& clip : clips) {
        if (!clip.get<Object>()) continue;
        const std::string id(text_at(clip, {"id"}));
        const JsonValue* known = find_by_id(list_at(scene.composition, {"tracks"}), id);
        // An unchanged clip goes back just as it was stored and skips the checks, so one whose
        // module is gone doesn't block edits to the others.
        if (known && is_same_value(*known, clip)) {
            clip = *known;
            continue;
        }
        made_member<Object>(clip, "params");
        // The kind is set from this before settle_clip runs, because check_module reads it from
        // the clip.
        const JsonValue* module = module_of(modules, json_at(clip, {"module_id"}));
        (*clip.get<Object>())["kind"] = kind_of(module, clip);
        if (text_at(clip, {"module_id"}).empty()) continue;  // refused with all others that lack something
        // `given` must be a copy, since settle_clip writes into the clip while it goes through the
        // given values. Inside the loop it hides the composition of the same name.
        const JsonValue old = known ? *known : JsonValue(), given = clip;
        if (const auto settled = settle_clip(clip, old, module, given); !settled)
            return fail(fill("\"{}\": {}", id, settled.error()));
        auto warning = find_ignored(clip, old, module, given);
        // Once there are ten warnings, further clips are still converted and checked but no longer
        // reported.
        if (!warning || warnings.size() == most_warnings) continue;
        warning->insert_or_assign("id", id);
        warnings.push_back(*std::move(warning));
    }
    // The clips are counted before `next` is moved away, as `clips` refers into it.
    Object answer = {{"ok", true}, {"applied_tracks", clips.size()}};
    if (!warnings.empty()) answer["warnings"] = std::move(warnings);
    scene.composition = std::move(next);
    // Computed from the scene as stored, so an agent can send its next version without reading
    // again.
    answer["revision"] = text_at(with_revision(scene.composition), {"revision"});
    return answer;
}

}  // namespace app
