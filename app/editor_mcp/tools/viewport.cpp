/*
 * Applies the arguments of one tool call to the composition and to the editor's view, all inside a
 * single commit, and answers with the state that results. Inside the commit the scene is changed
 * first and the view second, because the playhead is limited by the length the same call may just
 * have set. An argument that is absent leaves its value as it was. An unknown track or screen id
 * ends the edit with an error instead of an answer.
 */
#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "editor_mcp/commit.h"
#include "editor_mcp/tools/tools.h"

namespace app {

using namespace stage;
using Object = JsonValue::Object;

namespace {

constexpr std::pair<std::string_view, std::string_view> guides[] = {
    {"show_grid", "showGrid"}, {"show_rulers", "showRulers"}, {"show_safe_zone", "showSafeZone"}};
// Only the presence of a key counts here. set_guides writes a flag only if its value is a boolean.
bool sets_guides(const JsonValue& args) {
    return std::ranges::any_of(guides, [&](const auto& each) { return args.find(each.first); });
}

// All other arguments only change the view.
bool changes_scene(const JsonValue& args) {
    // This must name the same arguments that set_scene writes, since the result becomes
    // keeps_history of the step.
    return json_at<std::string>(args, {"title"}) || json_at<std::string>(args, {"aspect_ratio"}) ||
           json_at<std::string>(args, {"background_color"}) || whole_member(args, "total_frames") ||
           sets_guides(args);
}

void set_guides(Object& scene, const JsonValue& args) {
    if (!sets_guides(args)) return;
    JsonValue& own = scene["guides"];
    // A scene without a guides object first gets the one of a blank composition, so guides the
    // call doesn't name have their usual values.
    if (!own.get<Object>()) own = json_at(blank_composition(), {"guides"});
    for (const auto& [argument, name] : guides) {
        if (const auto* flag = json_at<bool>(args, {argument})) (*own.get<Object>())[name] = *flag;
    }
}

void set_scene(JsonValue& composition, const JsonValue& args) {
    if (!composition.get<Object>()) return;
    Object& scene = *composition.get<Object>();
    for (std::string_view name : {"title", "aspect_ratio", "background_color"}) {
        if (const auto* text = json_at<std::string>(args, {name})) scene[name] = *text;
    }
    // The pixel size follows from the ratio: "16:9" gives 1920 x 1080, "1:1" gives 1080 x 1080 and
    // other text gives 1080 x 1920.
    if (const auto* ratio = json_at<std::string>(args, {"aspect_ratio"})) {
        scene["width"] = *ratio == "16:9" ? 1920 : 1080;
        scene["height"] = *ratio == "16:9" || *ratio == "1:1" ? 1080 : 1920;
    }
    if (const auto frames = whole_member(args, "total_frames")) scene["total_frames"] = *frames;
    set_guides(scene, args);
}

SceneAnswer<void> set_view(EditorScene& scene, const JsonValue& args) {
    EditorView& view = scene.view;
    // Frames count from 0, so 300 frames end at 299 and a request for frame 700 lands there. A
    // length of 0 still allows frame 0.
    const int64_t last = std::max<int64_t>(0, whole_at(scene.composition, {"total_frames"}, 540) - 1);
    if (const auto frame = whole_member(args, "frame"))
        view.current_frame = std::clamp<int64_t>(*frame, 0, last);
    if (const auto* playing = json_at<bool>(args, {"playing"})) view.playing = *playing;
    if (const auto* mode = json_at<std::string>(args, {"view_mode"})) view.view_mode = *mode;
    // An absent id keeps the choice and an empty one clears it. Other ids must exist in the list,
    // or the choice stays and the error names the id.
    const auto choose = [&](std::optional<std::string>& chosen, std::string_view name, std::string_view list,
                            std::string_view unknown) -> SceneAnswer<void> {
        const auto* id = json_at<std::string>(args, {name});
        if (!id) return {};
        if (!id->empty() && !find_by_id(list_at(scene.composition, {list}), *id))
            return fail(fill(unknown, *id));
        chosen = id->empty() ? std::nullopt : std::optional(*id);
        return {};
    };
    TRY(choose(view.selected_track_id, "selected_track_id", "tracks", "노드 '{}' 를 찾지 못했어요"));
    return choose(view.active_screen_id, "active_screen_id", "screens", "화면 '{}' 를 찾지 못했어요");
}

}  // namespace

EditorToolReply control_viewport(App& app, const JsonValue& args) {
    const EditorStep step = {.label = "화면 설정",
                             .keeps_history = changes_scene(args),
                             .seeks = whole_member(args, "frame").has_value(),
                             .selects = json_at<std::string>(args, {"selected_track_id"}) != nullptr};
    const auto answer = TRY(commit_editor_composition(app, step, [&](EditorScene& scene) -> EditAnswer {
        const auto size = [&] {
            return std::pair(json_at(scene.composition, {"width"}), json_at(scene.composition, {"height"}));
        };
        // Must be taken before set_scene, as the comparison below decides about the hint. Choosing
        // "16:9" for a scene of 1920 x 1080 changes nothing and gives none.
        const auto before = size();
        set_scene(scene.composition, args);
        TRY(set_view(scene, args));
        const EditorView& view = scene.view;
        Object answer = {{"ok", true},
                         {"current_frame", view.current_frame},
                         {"playing", view.playing},
                         {"view_mode", view.view_mode},
                         {"selected_track_id", text_or_null(view.selected_track_id)},
                         {"active_screen_id", text_or_null(view.active_screen_id)},
                         {"aspect_ratio", json_at(scene.composition, {"aspect_ratio"})},
                         {"total_frames", json_at(scene.composition, {"total_frames"})}};
        // set_scene doesn't move or scale what is on the tracks, so a new size may cut it off.
        // Without tracks there is nothing to warn about.
        if (size() != before && !list_at(scene.composition, {"tracks"}).empty()) {
            answer["hint"] =
                "화면 크기만 바뀌고 글과 그림은 그대로라 잘리거나 빌 수 있어요. 함께 다시 놓으려면 "
                "edit_history 로 되돌리고 make_versions(action='resize')를 쓰세요";
        }
        return answer;
    }));
    return editor_tool_text_result(answer, "뷰포트/타임라인 제어");
}

}  // namespace app
