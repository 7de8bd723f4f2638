/*
 * Edits the clips of a scene in place: deletes and copies them, sets their keyframes and adds
 * wireframe boxes. The edits work on the array `tracks` of the composition and answer with an
 * object for the caller. Those that need an existing clip look it up by id and fail before they
 * change a clip if it isn't there. The selection in the view follows: it moves to the clip that
 * was copied, changed or added, and is cleared if its clip is gone.
 */
#include "composition/clips.h"

#include <algorithm>
#include <charconv>
#include <map>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/text.h"

namespace app {

using namespace stage;
using Object = JsonValue::Object;
using Array = JsonValue::Array;

namespace {

constexpr uint64_t clip_ids = 1 << 24;
// In frames. The first stands in for the film's length if the composition has no total_frames.
constexpr int64_t default_length = 540, least_slot_length = 15;

// Returns the key in the form in which it is stored.
Object lasting_key(const JsonValue& given) {
    // Only these four members are kept. A curve that is an array stays as given, and anything else
    // is replaced by the default.
    const JsonValue& curve = json_at(given, {"bezier"});
    return {{"frame", whole_at(given, {"frame"})},
            {"prop", text_at(given, {"prop"})},
            {"value", json_at(given, {"value"}).number().value_or(0)},
            {"bezier", curve.get<Array>() ? curve : JsonValue(Array{0.16, 1.0, 0.3, 1.0})}};
}

// Keeps one key for each frame and property. If several are given, the last one wins.
void merge_keys(Array& keys, const Array& given) {
    // Leads from frame and property to the index in `keys`. The indexes stay right because the
    // loops only overwrite or append, and sorting comes last.
    std::map<std::pair<int64_t, std::string>, size_t> places;
    const auto note = [&](size_t at) {
        const auto frame = whole_member(keys[at], "frame");
        const auto* prop = json_at<std::string>(keys[at], {"prop"});
        // A stored key without a whole frame or a property isn't noted. It stays in the list, but
        // no given key can replace it.
        if (frame && prop) places.try_emplace({*frame, *prop}, at);
    };
    for (size_t at = 0; at < keys.size(); ++at) note(at);
    for (const JsonValue& each : given) {
        JsonValue key = lasting_key(each);
        // With a stored key for x at frame 10, a given one for x at 10 takes its place, and one
        // for x at 5 is appended and sorted to the front.
        const auto same = places.find({whole_at(key, {"frame"}), std::string(text_at(key, {"prop"}))});
        if (same != places.end()) {
            keys[same->second] = std::move(key);
        } else {
            keys.push_back(std::move(key));
            // Noted at once, so that a later key in the same list replaces this one.
            note(keys.size() - 1);
        }
    }
    // Stable, so keys of different properties on one frame keep their order.
    std::ranges::stable_sort(keys, {}, [](const JsonValue& key) { return whole_at(key, {"frame"}); });
}

double percent_at(const JsonValue& args, std::string_view name, double otherwise, double least, double most) {
    // With the limits of x_pct, 120 becomes 95, and a missing or non-numeric value becomes 12.
    return std::clamp(json_at(args, {name}).number().value_or(otherwise), least, most);
}

}  // namespace

// Tells about keys that have no effect, one line for each kind of problem, or nothing if all are
// fine. It only warns: the keys are stored anyway. A clip without an end_frame has no upper limit.
std::optional<std::string> unseen_keys(const JsonValue& clip, const Array& keys) {
    const int64_t start = whole_at(clip, {"start_frame"}), end = whole_at(clip, {"end_frame"}, INT64_MAX);
    const bool is_sound = text_at(clip, {"kind"}) == "audio";
    const auto outside = std::ranges::count_if(keys, [&](const JsonValue& key) {
        const int64_t frame = whole_at(key, {"frame"});
        // Both ends count as inside. For a clip from 30 to 90, a key at 90 is fine and one at 10
        // is counted.
        return frame < start || frame > end;
    });
    const auto unread = std::ranges::count_if(
        keys, [&](const JsonValue& key) { return (text_at(key, {"prop"}) == "volume") != is_sound; });
    std::vector<std::string> told;
    if (outside) {
        told.push_back(fill("키 {}개가 클립이 보이는 {}~{} 프레임 밖에 있어요. frame 은 영상의 처음부터 세요",
                            outside, start, end));
    }
    if (unread)
        told.push_back(
            fill("키 {}개는 쓰이지 않아요. volume 은 소리 클립에만, 나머지는 그림에만 써요", unread));
    return told.empty() ? std::nullopt : std::optional(join(told, "\n"));
}

// The sound of a film goes with its picture, as when a person deletes it.
EditAnswer delete_clip(EditorScene& scene, const std::string& id) {
    Array& clips = made_member<Array>(scene.composition, "tracks");
    const JsonValue* deleted = find_by_id(clips, id);
    if (!deleted) return fail(fill("삭제할 노드 '{}' 를 찾지 못했어요", id));
    // Copied into a string, because the clip it comes from is destroyed while erasing. It stays
    // empty unless the clip is a film, so deleting a sound alone leaves its picture.
    const std::string link(text_at(*deleted, {"kind"}) == "media" ? text_at(*deleted, {"link_id"}) : "");
    Array sounds;
    std::erase_if(clips, [&](const JsonValue& clip) {
        // Without the check for an empty link, deleting a film that has none would take along
        // every sound that has none either.
        const bool is_its_sound =
            !link.empty() && text_at(clip, {"kind"}) == "audio" && text_at(clip, {"link_id"}) == link;
        if (is_its_sound) sounds.push_back(json_at(clip, {"id"}));
        return is_its_sound || json_at(clip, {"id"}) == JsonValue(id);
    });
    auto& selected = scene.view.selected_track_id;
    // The selected clip may have been the deleted one or its sound, so this looks whether it still
    // exists.
    if (selected && !find_by_id(clips, *selected)) selected.reset();
    Object answer = {{"ok", true}, {"deleted_track_id", id}};
    if (!sounds.empty()) answer["deleted_sound_ids"] = std::move(sounds);
    return answer;
}

EditAnswer duplicate_clip(EditorScene& scene, const std::string& id, uint64_t now) {
    Array& clips = made_member<Array>(scene.composition, "tracks");
    const JsonValue* source = find_by_id(clips, id);
    if (!source) return fail(fill("복제할 노드 '{}' 가 없어요", id));
    // A copy of its own, since adding to the array may move the clips and leave `source` dangling.
    // All members but the label and the id stay the same.
    JsonValue copy = *source;
    const std::string own = free_id(clips, now, clip_ids, [](uint64_t n) { return fill("tr-{}", n); });
    Object& members = *copy.get<Object>();
    members["label"] = fill("{} (Copy)", text_at(*source, {"label"}, "Node"));
    members["id"] = own;
    clips.push_back(copy);
    scene.view.selected_track_id = own;
    return Object{{"ok", true}, {"duplicated_node", std::move(copy)}};
}

EditAnswer set_clip_keyframes(EditorScene& scene, const std::string& id, std::string_view mode,
                              const Array& given) {
    JsonValue* clip = find_by_id(made_member<Array>(scene.composition, "tracks"), id);
    if (!clip) return fail(fill("노드 '{}' 를 찾지 못했어요", id));
    Array& keys = made_member<Array>(*clip, "keyframes");
    // "clear" ignores the given keys, "replace" stores them exactly as they are, and any other
    // mode merges them into the stored ones, which also sorts them and fills in defaults.
    if (mode == "clear") {
        keys.clear();
    } else if (mode == "replace") {
        keys = given;
    } else {
        merge_keys(keys, given);
    }
    scene.view.selected_track_id = id;
    Object answer = {{"ok", true}, {"track_id", id}, {"keyframe_count", keys.size()}, {"keyframes", keys}};
    // Only the keys of this call are looked at, so older ones don't bring up the warning again.
    if (auto warning = unseen_keys(*clip, given)) answer["warning"] = *std::move(warning);
    return answer;
}

Object wireframe_clip(const WireframeSlot& slot, std::string id, std::string label, int64_t start,
                      int64_t end, JsonValue screen) {
    // Used twice, as the gizmo's bounds and within the params, so that both begin with the same
    // place and size.
    const Object box = {{"xPct", slot.x}, {"yPct", slot.y}, {"wPct", slot.width}, {"hPct", slot.height}};
    Object params = box;
    params["slotRole"] = slot.role;
    params["slotTitle"] = slot.title;
    params["specNote"] = slot.note;
    params["wireColor"] = "#71717A";
    params["visibleInRender"] = true;
    return {{"id", std::move(id)},
            {"label", std::move(label)},
            {"module_id", "wireframe-slot-box"},
            {"kind", "ui-component"},
            {"layer", slot.layer},
            {"start_frame", start},
            {"end_frame", end},
            {"screen_id", std::move(screen)},
            {"gizmo_bounds", box},
            {"params", std::move(params)}};
}

EditAnswer add_wireframe_slot(EditorScene& scene, const JsonValue& args, uint64_t now) {
    // The upper limit leaves room to add the least length below without an overflow.
    const int64_t start =
        std::clamp<int64_t>(whole_at(args, {"start_frame"}), 0, INT64_MAX - least_slot_length);
    const int64_t length = whole_at(scene.composition, {"total_frames"}, default_length);
    // Without an end the slot lasts to the end of the film, but at least 15 frames: a start of 530
    // in a film of 540 ends at 545, and a start of 100 with an end of 50 ends at 115.
    const int64_t end = std::max(whole_at(args, {"end_frame"}, length), start + least_slot_length);
    const WireframeSlot slot = {.title = text_at(args, {"slot_title"}, "Wireframe Slot"),
                                .role = text_at(args, {"slot_role"}, "3D Hero Stage"),
                                .note = text_at(args, {"spec_note"}),
                                .layer = whole_at(args, {"layer"}, 4),
                                .x = percent_at(args, "x_pct", 12, 0, 95),
                                .y = percent_at(args, "y_pct", 16, 0, 95),
                                .width = percent_at(args, "w_pct", 76, 4, 100),
                                .height = percent_at(args, "h_pct", 36, 4, 100)};
    Array& clips = made_member<Array>(scene.composition, "tracks");
    const std::string id = free_id(clips, now, clip_ids, [](uint64_t n) {
        // 64 bits need at most 16 hex digits, so the number fits. to_chars writes no final zero,
        // which is why the string is made from both ends: 255 gives wf-slot-ff.
        char hex[16];
        return "wf-slot-" + std::string(hex, std::to_chars(hex, std::end(hex), n, 16).ptr);
    });
    clips.push_back(
        wireframe_clip(slot, id, fill("[WF] {}", slot.title), start, end, json_at(args, {"screen_id"})));
    scene.view.selected_track_id = id;
    return Object{{"ok", true}, {"track", clips.back()}};
}

}  // namespace app
