// Checks the members that every scene needs to be shown in the editor. All others are up to the page.
#include <set>

#include "base/json/member.h"
#include "base/message.h"
#include "composition/composition.h"
#include "composition/limits.h"

namespace app {

using namespace stage;

namespace {

// Both ends are allowed: a width of 8192 passes and 8193 doesn't.
struct CanvasLimit {
    std::string_view field;
    double least, most;
};
// Checked in this order, so a scene with a bad fps and a bad total_frames is told about fps.
constexpr CanvasLimit canvas_limits[] = {{"width", min_film_side, max_film_side},
                                         {"height", min_film_side, max_film_side},
                                         {"fps", min_film_rate, max_film_rate},
                                         {"total_frames", 1, max_film_frames}};

// A null member counts as absent, so "params": null is accepted.
bool is_absent(const JsonValue* member) {
    return !member || member->get<std::nullptr_t>();
}

// Empty if the member isn't a JSON number. The text "2" doesn't count as one.
std::optional<double> number_at(const JsonValue& value, std::string_view name) {
    return json_at(value, {name}).number();
}

// The id must have been checked before, as every message names the clip by it.
SceneAnswer<void> check_clip(const JsonValue& clip, std::string_view id, bool half_open) {
    for (std::string_view name : {"module_id", "kind"}) {
        if (text_at(clip, {name}).empty()) return fail(fill("\"{}\" 의 {} 가 비었어요", id, name));
    }
    const auto layer = number_at(clip, "layer");
    if (!layer || *layer < min_film_layer || *layer > max_film_layer) {
        return fail(fill("\"{}\" 의 layer 가 숫자가 아니에요", id));
    }
    const auto start = number_at(clip, "start_frame"), end = number_at(clip, "end_frame");
    if (!start || !end) return fail(fill("\"{}\" 의 start_frame · end_frame 이 숫자가 아니에요", id));
    // Frames 3 to 3 make a clip of one frame if the end belongs to it. In a half-open scene the
    // end doesn't, so nothing would be left to show.
    if (*start < 0 || *end < *start || (half_open && *end == *start)) {
        return fail(fill("\"{}\" 의 구간이 올바르지 않아요 ({}~{})", id, *start, *end));
    }
    // These two may be left out, but if present they must have the right type.
    const JsonValue *params = clip.find("params"), *keys = clip.find("keyframes");
    if (!is_absent(params) && !params->get<JsonValue::Object>()) {
        return fail(fill("\"{}\" 의 params 는 객체여야 해요", id));
    }
    if (!is_absent(keys) && !keys->get<JsonValue::Array>()) {
        return fail(fill("\"{}\" 의 keyframes 는 배열이어야 해요", id));
    }
    return {};
}

}  // namespace

// Stops at the first fault: first the canvas, then the array, then clip by clip.
SceneAnswer<void> check_composition(const JsonValue& scene) {
    for (const auto& [field, least, most] : canvas_limits) {
        const auto number = number_at(scene, field);
        if (!number || *number < least || *number > most) {
            return fail(fill("{} 는 {}~{} 사이 숫자여야 해요", field, least, most));
        }
    }
    const auto* clips = json_at<JsonValue::Array>(scene, {"tracks"});
    if (!clips) return fail("tracks 배열이 필요해요");

    const bool half_open = flag_at(scene, {"half_open"});
    // Holds views into the scene, which stays unchanged while it is checked.
    std::set<std::string_view> ids;
    for (size_t at = 0; at < clips->size(); ++at) {
        const std::string_view id = text_at((*clips)[at], {"id"});
        if (id.empty()) return fail(fill("tracks[{}].id 가 비었어요", at));
        // The insert fails if an earlier clip has the same id.
        if (!ids.insert(id).second) return fail(fill("id \"{}\" 가 두 번 나와요", id));
        TRY(check_clip((*clips)[at], id, half_open));
    }
    return {};
}

}  // namespace app
