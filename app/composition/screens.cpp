/*
 * Adds, changes and deletes entries of the composition's `screens`, and keeps its clips in step. A
 * new screen starts where the film ends: backgrounds that reach the old end are stretched,
 * placeholder clips from a preset table are added, and `total_frames` moves to the new end.
 * Changing a screen touches only its own members. Deletion finds the clips to remove by their
 * `screen_id`.
 */
#include "composition/screens.h"

#include <algorithm>
#include <span>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/number_text.h"
#include "composition/clips.h"

namespace app {

using namespace stage;
using Object = JsonValue::Object;
using Array = JsonValue::Array;

namespace {

constexpr WireframeSlot showcase[] = {
    {"Chapter Pill Header", "CTA / Badge Bar", "상단 필 배지", 4, 28, 6, 44, 6},
    {"Three.js 3D Hero Rig", "3D Hero Stage", "중앙 Three.js 3D 메쉬 리그", 2, 12, 16, 76, 46},
    {"Kinetic Caption", "Kinetic Typography", "하단 SplitText 자막", 5, 10, 68, 80, 18}};
constexpr WireframeSlot dual_split[] = {
    {"Option A Frame", "Device Mockup", "좌측 비교 목업 슬롯", 2, 7, 16, 41, 52},
    {"Option B Frame", "Device Mockup", "우측 비교 목업 슬롯", 3, 52, 16, 41, 52},
    {"Comparison Hook", "Kinetic Typography", "하단 비교 질문 카피", 5, 12, 73, 76, 14}};
constexpr WireframeSlot device_over_bento[] = {
    {"Top Product Stage", "Device Mockup", "상단 제품 쇼케이스", 2, 12, 10, 76, 38},
    {"Staggered Bento List", "Bento UI Card", "하단 스태거 벤토 카드", 3, 10, 52, 80, 34}};
constexpr WireframeSlot countdown[] = {
    {"Countdown Action Ring", "CTA / Badge Bar", "원형 카운트다운 게이지", 3, 20, 26, 60, 38},
    {"Closing CTA Copy", "Kinetic Typography", "하단 CTA 타이포그래피", 5, 12, 70, 76, 15}};

// Only "custom" gives no boxes. "3d-showcase" isn't compared by name, because it is what unknown
// names get too. The spans point to the constant tables above, so they stay valid after the
// return.
std::span<const WireframeSlot> preset_slots(std::string_view preset) {
    if (preset == "custom") return {};
    if (preset == "dual-split") return dual_split;
    if (preset == "top-device-bottom-bento") return device_over_bento;
    if (preset == "countdown-cta") return countdown;
    return showcase;
}

constexpr uint64_t screen_ids = 1 << 20;
// In frames. At 60 frames per second, which is used if the scene names no rate, a screen lasts
// from half a second to 30 seconds, and 3 seconds if no length is given.
constexpr int64_t least_length = 30, most_length = 1800, default_length = 180, default_total = 540;
constexpr int64_t nearly_at_end = 5;  // frames: backgrounds that end this close to the end reach it

// Frame 90 at 60 frames per second gives 1.5. `fps` must not be 0; add_screen passes at least 12.
std::string seconds_text(int64_t frame, int64_t fps) {
    return fixed_number(double(frame) / double(fps), 1);
}

// Backgrounds are clips with a `layer` of 0 or less; one without a layer is left alone, and so is
// a locked one. With an old end of 540, a background that ends at 535 gets the new end, and one
// that ends at 534 keeps its own.
void extend_backgrounds(Array& clips, int64_t old_end, int64_t end) {
    for (JsonValue& clip : clips) {
        const auto layer = whole_member(clip, "layer");
        if (!flag_at(clip, {"locked"}) && layer && *layer <= 0 &&
            whole_at(clip, {"end_frame"}) >= old_end - nearly_at_end) {
            (*clip.get<Object>())["end_frame"] = end;
        }
    }
}

// A missing member matches no screen, so clips without a `screen_id` outlast the deletion of a
// screen.
bool belongs_to(const JsonValue& clip, std::string_view member, const std::string& screen) {
    const auto* own = json_at<std::string>(clip, {member});
    return own && *own == screen;
}

}  // namespace

EditAnswer add_screen(EditorScene& scene, const JsonValue& args, uint64_t now) {
    const int64_t fps = std::max<int64_t>(12, whole_at(scene.composition, {"fps"}, 60));
    // A wish for 10 frames gives 30, and one for 5000 gives 1800.
    const int64_t length =
        std::clamp(whole_at(args, {"duration_frames"}, default_length), least_length, most_length);
    // An empty film shows some seconds, but its first screen doesn't stand behind them.
    const bool is_empty =
        list_at(scene.composition, {"screens"}).empty() && list_at(scene.composition, {"tracks"}).empty();
    const int64_t total = is_empty ? 0 : whole_at(scene.composition, {"total_frames"}, default_total);
    // A negative total counts as 0, and the upper limit leaves room for the length, so the sum
    // can't overflow. With a total of 540 and the default length, the screen gets 540 to 720.
    const int64_t start = std::clamp<int64_t>(total, 0, INT64_MAX - length), end = start + length;
    const std::string_view preset = text_at(args, {"layout_preset"}, "3d-showcase");

    Array& screens = made_member<Array>(scene.composition, "screens");
    // Used in names and labels only. It may come again after a deletion, so screens are told apart
    // by `id`.
    const size_t number = screens.size() + 1;
    const std::string id = free_id(screens, now, screen_ids, [](uint64_t n) { return fill("screen-{}", n); });
    const std::string name = fill("Screen {}{} · {}", number < 10 ? "0" : "", number, preset),
                      times = fill("{}s ~ {}s", seconds_text(start, fps), seconds_text(end, fps));
    const Object screen = {{"id", id},
                           {"name", text_at(args, {"name"}, name)},
                           {"role", text_at(args, {"role"}, "Wireframe Architecture")},
                           {"start_frame", start},
                           {"end_frame", end},
                           {"layout_preset", preset},
                           {"transition_out", text_at(args, {"transition_out"}, "match-cut-flip")},
                           {"notes", text_at(args, {"notes"}, times)},
                           {"accent", "#71717a"}};
    screens.push_back(screen);

    Array& clips = made_member<Array>(scene.composition, "tracks");
    extend_backgrounds(clips, start, end);
    Array made;
    // Only a literal `false` turns the boxes off. A missing member or a value of another type
    // leaves them on.
    if (json_at(args, {"scaffold_wireframes"}) != JsonValue(false)) {
        for (const WireframeSlot& slot : preset_slots(preset)) {
            // The clip before was already pushed, so free_id sees its id. The count in `made` sets
            // the boxes of one screen apart as well.
            const std::string clip =
                free_id(clips, now, screen_ids, [&](uint64_t n) { return fill("wf-{}-{}", n, made.size()); });
            clips.push_back(wireframe_clip(slot, clip, fill("[S{}] {}", number, slot.title), start, end, id));
            made.push_back(clip);
        }
    }
    (*scene.composition.get<Object>())["total_frames"] = end;
    scene.view.active_screen_id = id;
    // Without boxes the selection stays as it was, while the new screen becomes the active one in
    // either case.
    if (!made.empty()) scene.view.selected_track_id = *made[0].get<std::string>();
    return Object{{"ok", true}, {"screen", screen}, {"created_wireframe_track_ids", std::move(made)}};
}

EditAnswer update_screen(EditorScene& scene, const std::string& id, const JsonValue& args) {
    JsonValue* screen = find_by_id(made_member<Array>(scene.composition, "screens"), id);
    if (!screen) return fail(fill("화면 '{}' 를 찾지 못했어요", id));
    Object& members = *screen->get<Object>();
    for (std::string_view name : {"name", "role", "layout_preset", "transition_out", "notes"}) {
        if (const auto* text = json_at<std::string>(args, {name})) members[name] = *text;
    }
    for (std::string_view name : {"start_frame", "end_frame"}) {
        if (const auto frame = whole_member(args, name)) members[name] = *frame;
    }
    // Read back from the changed screen, so a single new frame is checked against the stored other
    // one. With a stored start of 540, an end of 540 is refused and 541 is taken.
    const int64_t start = whole_at(*screen, {"start_frame"}), end = whole_at(*screen, {"end_frame"});
    // An edit that names neither frame isn't checked, so a screen can be renamed whatever range it
    // has.
    const bool has_moved = args.find("start_frame") || args.find("end_frame");
    if (has_moved && (start < 0 || end <= start))
        return fail(fill("화면의 구간이 올바르지 않아요 ({}~{})", start, end));
    return Object{{"ok", true}, {"screen", *screen}};
}

EditAnswer delete_screen(EditorScene& scene, const std::string& id) {
    Array& screens = made_member<Array>(scene.composition, "screens");
    // Comes before the id is looked at, so the last screen is kept even if the id is unknown.
    if (screens.size() < 2) return fail("최소 1개의 화면 Artboard는 유지해야 합니다");
    // A screen that is gone already is no error, and its clips go too.
    std::erase_if(screens, [&](const JsonValue& each) { return belongs_to(each, "id", id); });
    std::erase_if(made_member<Array>(scene.composition, "tracks"),
                  [&](const JsonValue& clip) { return belongs_to(clip, "screen_id", id); });
    return Object{{"ok", true}, {"deleted_screen_id", id}};
}

}  // namespace app
