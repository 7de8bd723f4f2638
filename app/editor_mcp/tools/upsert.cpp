// Tools that take whole clips and whole scenes as JSON.
#include "composition/upsert.h"

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/text.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "composition/slots.h"
#include "editor_mcp/catalogue.h"
#include "editor_mcp/commit.h"
#include "editor_mcp/state.h"
#include "editor_mcp/tools/put_clip.h"
#include "editor_mcp/tools/tools.h"
#include "media/library.h"

namespace app {

using namespace stage;

namespace {

constexpr auto elements_patience = std::chrono::seconds(12);
constexpr std::string_view scene_has_changed = "조회 중 장면이 바뀌었어요. 다시 조회한 후 편집해 주세요";

// Only the page knows the values of single elements. They are valid for the scene that it saw.
struct Elements {
    // Unset when the call changes no single elements. put_clip then skips its comparison of
    // scenes.
    std::optional<JsonValue> values;
    OpenScene seen;
};
EditorToolAnswer<Elements> ask_for_elements(App& app, const JsonValue& args) {
    Elements elements;
    // Opened before the page is asked, so that a change during the wait shows up when put_clip
    // compares this scene with the current one.
    elements.seen = TRY(open_scene(app));
    const std::vector<std::string> keys = element_keys(args);
    // Other edits end here and need no page.
    if (keys.empty()) return elements;
    const JsonValue& composition = *elements.seen.composition;
    TRY(check_element_edit(composition, args));
    const std::string_view id = trim_white_space(text_at(args, {"track_id"}));
    // Has to stay after check_element_edit. The result is used without a test for null, so an
    // unknown clip must have ended the call by now.
    const JsonValue& clip = *find_by_id(list_at(composition, {"tracks"}), id);
    elements.values =
        TRY(editor_mcp_rpc(app, "element_layers",
                           JsonValue::Object{{"track_id", id},
                                             {"module_id", json_at(clip, {"module_id"})},
                                             {"keys", JsonValue::Array(keys.begin(), keys.end())}},
                           elements_patience));
    return elements;
}

// Refuses calls without any change, since agents would take them for a success.
EditorToolAnswer<void> check_that_it_changes(const JsonValue& args) {
    const auto changes = [](std::string_view name) { return name != "track_id" && name != "replace_params"; };
    std::vector<std::string_view> names;
    for (const auto& [name, schema] :
         *timeline_tool_schema("upsert_node").find("properties")->get<JsonValue::Object>()) {
        if (!changes(name)) continue;
        if (args.find(name)) return {};
        names.push_back(name);
    }
    return fail(fill("바꿀 것이 없어요. 쓸 수 있는 것: {}", join(names, " · ")));
}

// Without its file, a clip shows nothing.
EditorToolAnswer<void> check_media(const JsonValue& composition, std::string_view clip,
                                   const JsonValue& params) {
    const std::string id(text_at(params, {"media_id"}));
    const JsonValue* old = find_by_id(list_at(composition, {"tracks"}), clip);
    // A clip may keep the media it already has, even if that is gone from the library, so its
    // other values stay editable. The library is asked only for a new or different ID.
    if (id.empty() || (old && text_at(*old, {"params", "media_id"}) == id) || load_editor_media(id))
        return {};
    return fail(fill("없는 자료예요: {}. manage_media(action='list') 로 찾으세요", id));
}

}  // namespace

// Prepares everything that can fail or wait before the commit: element values, modules, media and
// the check for a real change. The edit itself then works on the scene as it is at the time of the
// commit, which can differ from the one seen at the start.
EditorToolAnswer<JsonValue> put_clip(App& app, const JsonValue& args) {
    const Elements elements = TRY(ask_for_elements(app, args));
    const JsonValue::Array modules = editor_modules_snapshot(app);
    const JsonValue& composition = *elements.seen.composition;
    TRY(check_media(composition, trim_white_space(text_at(args, {"track_id"})), json_at(args, {"params"})));
    const bool is_new = adds_clip(composition, args);
    // Only for existing clips, since adding one is a change in itself.
    if (!is_new) TRY(check_that_it_changes(args));
    return TRY(commit_editor_composition(
        app, {is_new ? "클립 추가" : "클립 수정"}, [&](EditorScene& scene) -> EditAnswer {
            // Element values fit only the scene they were read from, so any difference refuses the
            // edit. Calls without them go ahead on the newer scene.
            if (elements.values && scene.composition != composition) {
                return fail(std::string(scene_has_changed));
            }
            // Uses the scene of the commit and not the one seen earlier, so the bounds fit what is
            // being edited.
            const JsonValue settled = settle_bounds(scene.composition, args);
            return upsert_clip(scene, {.args = settled,
                                       .modules = modules,
                                       .elements = elements.values ? &*elements.values : nullptr,
                                       .now = unix_time_ms()});
        }));
}

EditorToolReply upsert_node(App& app, const JsonValue& args) {
    const JsonValue answer = TRY(put_clip(app, args));
    return editor_tool_text_result(answer, fill("노드 JSON 패치 ({})", text_at(answer, {"node", "id"})));
}

EditorToolReply apply_scene_json(App& app, const JsonValue& args) {
    const JsonValue::Array modules = editor_modules_snapshot(app);
    const OpenScene open = TRY(open_scene(app));
    // Each new clip is compared with the clip of the same ID in the open scene, so media already
    // in use there are accepted. The first unknown one ends the call before anything is replaced.
    for (const JsonValue& clip : list_at(args, {"composition", "tracks"}))
        TRY(check_media(*open.composition, text_at(clip, {"id"}), json_at(clip, {"params"})));
    const JsonValue answer = TRY(commit_editor_composition(
        app, {"씬 전체 바꾸기"}, [&](EditorScene& scene) { return replace_scene(scene, args, modules); }));
    return editor_tool_text_result(
        answer, fill("마스터 씬 JSON 교체 (트랙 {}개)", whole_at(answer, {"applied_tracks"})));
}

}  // namespace app
