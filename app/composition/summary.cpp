/*
 * Goes through the clips once, drops those that the filter excludes, and reduces the others to
 * rows with a fixed set of members. A screen selects clips by time and a query by text; a clip
 * must pass both. The screens themselves are copied whole, whatever the filter. Bounds in the rows
 * come from with_seen_bounds, so they tell where a clip is seen now.
 */
#include "composition/summary.h"

#include <algorithm>

#include "base/json/member.h"
#include "base/text/unicode.h"
#include "composition/slots.h"

namespace app {

using namespace stage;
using Object = JsonValue::Object;
using Array = JsonValue::Array;

namespace {

struct Window {
    int64_t start = 0, end = 0;
};
// An empty or unknown id gives no window, and scene_summary then doesn't filter by time.
std::optional<Window> screen_window(const Array& screens, std::string_view id) {
    const JsonValue* screen = id.empty() ? nullptr : find_by_id(screens, id);
    if (!screen) return std::nullopt;
    return Window{whole_at(*screen, {"start_frame"}), whole_at(*screen, {"end_frame"}, 540)};
}

// The end is exclusive on both sides: a clip that ends at frame 180 doesn't play in a window that
// starts there. Layers of 0 or less pass at any time, and a clip without a layer counts as 1.
bool plays_in(const JsonValue& clip, const Window& window) {
    return whole_at(clip, {"layer"}, 1) <= 0 ||
           (whole_at(clip, {"start_frame"}) < window.end && whole_at(clip, {"end_frame"}) > window.start);
}

// `query` must be in lower case already, since only the clip's text is converted here.
bool is_named(const JsonValue& clip, std::string_view query) {
    return std::ranges::any_of(
        std::initializer_list<std::string_view>{"label", "module_id", "id"},
        [&](std::string_view name) { return lower_case(text_at(clip, {name})).contains(query); });
}

// A name that `from` lacks is written too, so rows have the same members.
void copy_members(Object& to, const JsonValue& from, std::initializer_list<std::string_view> names) {
    for (std::string_view name : names) to[name] = json_at(from, {name});
}

Object clip_summary(const JsonValue& clip) {
    Object row;
    copy_members(row, clip, {"id", "label", "module_id", "kind", "screen_id", "gizmo_bounds", "transform"});
    for (std::string_view name : {"muted", "locked", "solo", "force_wireframe"})
        row[name] = flag_at(clip, {name});
    // The same default as in plays_in, so the row shows the layer that the filter went by.
    row["layer"] = whole_at(clip, {"layer"}, 1);
    row["start_frame"] = whole_at(clip, {"start_frame"});
    row["end_frame"] = whole_at(clip, {"end_frame"});
    row["is_wireframe_slot"] = text_at(clip, {"module_id"}) == "wireframe-slot-box";
    // Only the count is given, which keeps rows short for clips with many keys.
    row["keyframe_count"] = list_at(clip, {"keyframes"}).size();
    return row;
}

}  // namespace

Object scene_summary(const JsonValue& composition, const EditorView& view, const SceneFilter& filter) {
    const Array& screens = list_at(composition, {"screens"});
    const auto window = screen_window(screens, trim_white_space(filter.screen));
    // Trimmed, so a query of nothing but spaces is no filter.
    const std::string query = lower_case(trim_white_space(filter.query));
    Array clips;
    for (const JsonValue& clip : list_at(composition, {"tracks"})) {
        if (window && !plays_in(clip, *window)) continue;
        if (!query.empty() && !is_named(clip, query)) continue;
        clips.push_back(clip_summary(with_seen_bounds(composition, clip)));
    }
    Object summary = {{"active_job_id", view.active_job_id},
                      {"current_frame", view.current_frame},
                      {"view_mode", view.view_mode},
                      {"selected_track_id", text_or_null(view.selected_track_id)},
                      {"screens", screens},
                      {"nodes", std::move(clips)}};
    copy_members(summary, composition,
                 {"title", "width", "height", "aspect_ratio", "fps", "total_frames", "background_color"});
    return summary;
}

}  // namespace app
