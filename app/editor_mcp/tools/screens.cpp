/*
 * Adds, changes or deletes a screen of the open scene, as chosen by "action". Each branch makes
 * its edit in one commit with its own label and returns the commit's answer. Adding needs no ID
 * and reads the new one from that answer; the other two refuse to start without one.
 */
#include "composition/screens.h"

#include "base/json/member.h"
#include "base/message.h"
#include "command/page_requests.h"
#include "editor_mcp/commit.h"
#include "editor_mcp/tools/tools.h"

namespace app {

using namespace stage;

EditorToolReply manage_screens(App& app, const JsonValue& args) {
    const std::string_view action = text_at(args, {"action"});
    const auto* id = json_at<std::string>(args, {"screen_id"});
    if (action == "add") {
        const JsonValue answer = TRY(commit_editor_composition(
            app, {"화면 추가"}, [&](EditorScene& scene) { return add_screen(scene, args, unix_time_ms()); }));
        return editor_tool_text_result(answer, fill("화면 추가 ({})", text_at(answer, {"screen", "id"})));
    }
    if (action == "update") {
        if (!id) return fail("update 시 screen_id 가 필요합니다");
        const auto answer = TRY(commit_editor_composition(
            app, {"화면 수정"}, [&](EditorScene& scene) { return update_screen(scene, *id, args); }));
        return editor_tool_text_result(answer, fill("화면 수정 ({})", *id));
    }
    // Whatever isn't "add" or "update" arrives here and is treated as a deletion, so a new action
    // has to be handled above.
    if (!id) return fail("delete 시 screen_id 가 필요합니다");
    const auto answer = TRY(commit_editor_composition(
        app, {"화면 삭제"}, [&](EditorScene& scene) { return delete_screen(scene, *id); }));
    return editor_tool_text_result(answer, fill("화면 삭제 ({})", *id));
}

}  // namespace app
