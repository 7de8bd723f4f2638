/*
 * Shows a scene to a model as text and merges the answer into the scene as it stands by then.
 * `tell_scene` keeps the scene and how much of it fitted into the text. `merge_ai_scene` compares
 * three states: what the model was told, what it answered and what the scene is now. Settings and
 * clips that the model didn't see, or that have changed since, keep their present values. The
 * merged scene is checked before it is returned, and storing it is up to the caller.
 */
#include "foundry/scenes/scene_merge.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <set>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "composition/ai_node.h"
#include "composition/editor_scene.h"
#include "composition/motion.h"

namespace app {

using namespace stage;
using Object = JsonValue::Object;
using Array = JsonValue::Array;

namespace {

constexpr size_t longest_scene = 30000;  // characters; models would read more only carelessly

// ---- Clips

// Films, pictures and sounds. Answers can't express their kinds and volume.
bool is_footage(const JsonValue& clip) {
    const std::string_view kind = text_at(clip, {"kind"});
    return kind == "media" || kind == "audio";
}
// For parameters, the answer wins and the old clip fills the gaps. For volume keyframes it is the
// other way round: those in the answer are dropped and the old ones are put back, while other
// keyframes stay as answered. `clip` must already have an object in `params` and an array in
// `keyframes`.
void keep_footage(Object& clip, const JsonValue& old) {
    clip["kind"] = json_at(old, {"kind"});
    const auto* values = json_at<Object>(old, {"params"});
    for (const auto& [name, value] : values ? *values : Object()) {
        Object& params = *clip["params"].get<Object>();
        if (!params.contains(name)) params[name] = value;
    }
    const auto is_volume = [](const JsonValue& key) { return text_at(key, {"prop"}) == "volume"; };
    Array& keys = *clip["keyframes"].get<Array>();
    std::erase_if(keys, is_volume);
    std::ranges::copy_if(list_at(old, {"keyframes"}), std::back_inserter(keys), is_volume);
}

// Agents that don't follow the schema leave out members or write invalid values.
bool says(const JsonValue& answer, std::string_view member) {
    // Tells whether the answer has a usable value for a member. Keyframes must be an array, and
    // `transform` and `gizmo_bounds` must be objects. For the others, except `params`, anything
    // but null counts.
    const JsonValue& said = json_at(answer, {member});
    if (member == "keyframes") return said.get<Array>();
    if (member == "transform" || member == "gizmo_bounds") return said.get<Object>();
    if (member != "params") return said != JsonValue();
    if (said.get<Object>()) return true;
    // Parameters may also come as JSON text in `params_json`. Text that doesn't parse to an object
    // counts as not said, so the old parameters are kept.
    const auto params = parse_json(text_at(answer, {"params_json"}));
    return params && params->get<Object>();
}

// ---- Scenes

constexpr std::string_view texts[] = {"title", "aspect_ratio", "background_color", "accent_color"};
constexpr std::string_view numbers[] = {"width", "height", "fps", "total_frames"};

// Adds what the scene knows about the screens. Returns nothing if one of them isn't valid.
std::optional<Array> answered_screens(const JsonValue& answer, const Array& old) {
    const auto* given = json_at<Array>(answer, {"screens"});
    const auto is_screen = [](const JsonValue& each) {
        return !text_at(each, {"id"}).empty() &&
               whole_at(each, {"start_frame"}) < whole_at(each, {"end_frame"});
    };
    // One invalid screen rejects the whole list, and the scene keeps its own. An empty list
    // passes, so a model can remove the screens.
    if (!given || !std::ranges::all_of(*given, is_screen)) return std::nullopt;
    Array screens = *given;
    for (JsonValue& screen : screens) {
        const JsonValue* was = find_by_id(old, text_at(screen, {"id"}));
        const auto* members = was ? was->get<Object>() : nullptr;
        for (const auto& [name, value] : members ? *members : Object()) {
            // Adds only members that the answer lacks, so what the model wrote about a screen
            // wins.
            if (!screen.find(name)) (*screen.get<Object>())[name] = value;
        }
    }
    return screens;
}

// Takes the scene's own settings from the answer, if the model was told about them and nobody has changed
// them since.
void take_settings(Object& next, const ToldScene& told, const JsonValue& answer) {
    // A copy, since `next` changes below while the comparisons still need the present values.
    const JsonValue old = next;
    const auto take = [&](std::string_view name, const JsonValue& value) {
        // For example, if the model was told a width of 1080 and the user has set 720 since, an
        // answer of 1920 is ignored and 720 stays.
        if (told.shows(name) && json_at(told.scene, {name}) == json_at(old, {name})) next[name] = value;
    };
    for (std::string_view name : texts) {
        if (const auto text = scene_text(answer, name); !text.empty()) take(name, text);
    }
    for (std::string_view name : numbers) {
        const auto number = whole_member(answer, name);
        // Answers only have integers, so 29.97 counts as unchanged if they say 30.
        if (number && std::lround(json_at(old, {name}).number().value_or(0)) != *number) take(name, *number);
    }
    // Answers can't express 4:5 either.
    const bool same_size =
        next["width"] == json_at(old, {"width"}) && next["height"] == json_at(old, {"height"});
    // Runs after the loops because it needs the final size. A new aspect ratio therefore only
    // counts together with a new width or height; otherwise the old one is put back.
    if (same_size && old.find("aspect_ratio")) next["aspect_ratio"] = json_at(old, {"aspect_ratio"});

    if (!told.shows("tracks")) return;  // screens come before clips in the text, so they weren't cut off
    if (auto screens = answered_screens(answer, list_at(old, {"screens"})))
        take("screens", *std::move(screens));
}

// Compares the clips that the model was told about, `before`, with those in the scene at the time
// of merging, `now`. It holds references, so both scenes must outlive it.
struct Clips {
    const ToldScene& told;
    const Array &before, &now;

    const JsonValue* was_told(std::string_view id) const {
        const JsonValue* clip = find_by_id(before, id);
        // The position in `before` tells whether the clip was in the text completely. With
        // `told.clips` at 3, the clip at index 3 was cut off and counts as not told. The
        // subtraction needs `clip` to point into `before`.
        return clip && size_t(clip - before.data()) < told.clips ? clip : nullptr;
    }
    // The model may not change this clip, or saw a different version of it.
    bool stays(const JsonValue& clip) const {
        // A clip that the user added after the question isn't found in `before`, so it stays too.
        const JsonValue* was = was_told(text_at(clip, {"id"}));
        return flag_at(clip, {"locked"}) || !was || *was != clip;
    }
};

// The first pass follows the order of the answer, and the second appends present clips that the
// answer doesn't name. Leaving out a clip is how a model deletes it, which works only for an
// unlocked, unchanged clip that it saw completely and that isn't footage.
SceneAnswer<Array> merge_clips(const Clips& clips, const Array& answer, const AnswerModules& modules) {
    Array next;
    std::set<std::string_view> named;
    for (const JsonValue& node : answer) {
        const std::string_view id = text_at(node, {"id"});
        const JsonValue* is = find_by_id(clips.now, id);
        const bool is_refused = modules.made.refuses(text_at(node, {"module_id"}));
        // Concerns nodes without a present clip. They are skipped if their module was refused, or
        // if the told scene had their ID. What remains are new clips.
        if (is ? false : is_refused || find_by_id(clips.before, id)) continue;  // or the user has deleted it
        // Also covers clips that are kept as they are below; otherwise the second pass would add
        // them again.
        named.insert(id);
        // If the model gave an existing clip a refused module, the clip keeps its present state
        // instead of being lost.
        if (is && (is_refused || clips.stays(*is))) {
            next.push_back(*is);
        } else {
            next.push_back(TRY(merge_ai_clip(node, is ? *is : JsonValue(), modules)));
        }
    }
    for (const JsonValue& clip : clips.now) {
        if (named.contains(text_at(clip, {"id"}))) continue;
        if (is_footage(clip) || clips.stays(clip)) next.push_back(clip);
    }
    return next;
}

}  // namespace

SceneAnswer<Object> merge_ai_clip(const JsonValue& answer, const JsonValue& old,
                                  const AnswerModules& modules) {
    // Starts from the answer and fills in from the old clip whatever the answer didn't say. For a
    // new clip `old` is null, so `was` is null and the steps that depend on it are skipped.
    Object clip = read_ai_node(answer);
    for (std::string_view name : {"transform", "gizmo_bounds"}) {
        // Clears what `read_ai_node` may have put there for a missing or invalid member. If the
        // old clip has the member, the loop below restores its value.
        if (!says(answer, name)) clip[name] = nullptr;
    }
    const auto* was = old.get<Object>();
    for (const auto& [name, value] : was ? *was : Object()) {
        // The second condition matters for members that are in `clip` although the answer didn't
        // say them: the old value replaces them.
        if (!clip.contains(name) || !says(answer, name)) clip[name] = value;
    }
    if (was) clip["id"] = json_at(old, {"id"});
    clip["module_id"] = modules.made.id_of(text_at(clip, {"module_id"}));
    // Read back after the translation, so it is the final ID. The lookup and the comparison with
    // the old clip's module below both need that one.
    const std::string id(text_at(clip, {"module_id"}));
    const JsonValue* module = find_by_id(modules.known, id);
    reset_node_override_params(clip["params"], module);
    // Has to follow the reset, which would otherwise work on the values carried over from the old
    // clip.
    if (was) carry_over_node_overrides(clip, old);
    // Footage that keeps its module gets its kind, missing parameters and volume back, and its
    // motion channels aren't taken from the answer. With a different module it is treated like any
    // other clip.
    if (was && is_footage(old) && id == text_at(old, {"module_id"})) {
        keep_footage(clip, old);
    } else {
        TRY(normalize_node_motion_channels(clip["params"], json_at(answer, {"motion_channels"}), module));
    }
    return clip;
}

bool ToldScene::shows(std::string_view member) const {
    // Looks for a member at the top level of the indented text. Nested members have deeper
    // indentation, and line breaks inside JSON strings are escaped, so neither can match. A match
    // shows that the member begins within the text, but its value may still be cut off.
    return text.contains(fill("\n  \"{}\": ", member));
}

ToldScene tell_scene(JsonValue scene) {
    const std::string whole = json_text(scene, {.pretty = true});
    ToldScene told = {.scene = std::move(scene), .text = std::string(truncate_chars(whole, longest_scene))};
    const Array& clips = list_at(told.scene, {"tracks"});
    // Finds how many clips are complete: a scene that ends after them has the same text up to there.
    const auto is_told = [&](size_t count) {
        JsonValue part = told.scene;
        (*part.get<Object>())["tracks"] = Array(clips.begin(), clips.begin() + ptrdiff_t(count));
        const std::string text = json_text(part, {.pretty = true});
        // The texts part where the shorter scene closes its list and the whole one goes on. If
        // that point lies within the told text, the first `count` clips are complete in it. With
        // all clips the texts are equal, so the last clip counts only if the whole scene fits.
        return size_t(std::ranges::mismatch(text, whole).in1 - text.begin()) <= told.text.size();
    };
    const auto counts = std::views::iota(size_t(1), clips.size() + 1);
    // More clips move that point further back, so a binary search works, and few scenes have to be
    // written out. Counts start at 1: if 1 to 5 fit and 6 doesn't, the search stops at index 5,
    // which is the number of complete clips.
    told.clips = size_t(std::ranges::partition_point(counts, is_told) - counts.begin());
    return told;
}

SceneAnswer<JsonValue> merge_ai_scene(const ToldScene& told, const JsonValue& answer,
                                      const AnswerModules& modules, const JsonValue& now) {
    const auto* tracks = json_at<Array>(answer, {"tracks"});
    // An empty list is refused like a missing one, since merging it would delete every clip that
    // the model was free to change.
    if (!tracks || tracks->empty() || !now.get<Object>()) {
        return fail("AI가 타임라인을 돌려주지 않았어요. 다시 시켜 주세요");
    }
    // Starts from the present scene, so members that the merge doesn't deal with are kept.
    Object next = *now.get<Object>();
    take_settings(next, told, answer);
    const Clips clips = {told, list_at(told.scene, {"tracks"}), list_at(now, {"tracks"})};
    next["tracks"] = TRY(merge_clips(clips, *tracks, modules));
    next["version"] = 1;
    next.erase("half_open");  // models may or may not include the last frame, so the editor finds out
    TRY(check_ai_scene(next));
    return next;
}

std::string_view scene_text(const JsonValue& answer, std::string_view name) {
    const std::string_view text = text_at(answer, {name});
    // Colors need the long form: "#1a2B3c" passes, while "#fff" and "red" give an empty text,
    // which callers treat as no answer. The size is compared first, so `text[0]` isn't read from
    // an empty text. Names that don't end in `_color` aren't checked.
    const bool is_color = text.size() == 7 && text[0] == '#' &&
                          text.find_first_not_of("0123456789abcdefABCDEF", 1) == text.npos;
    return name.ends_with("_color") && !is_color ? "" : text;
}

SceneAnswer<void> check_ai_scene(const JsonValue& scene) {
    // The flag is set on a copy, so it affects this check and doesn't end up in the scene that
    // gets stored. `scene` must be an object.
    JsonValue strict = scene;
    (*strict.get<Object>())["half_open"] = true;
    if (const auto checked = check_composition(strict); !checked) {
        return fail(fill("{}. 아무것도 바꾸지 않았어요", checked.error()));
    }
    return {};
}

}  // namespace app
