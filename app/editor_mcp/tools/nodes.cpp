// Tools for clips: delete, duplicate, set keys, create placeholders.
#include "base/json/member.h"
#include "base/message.h"
#include "command/page_requests.h"
#include "composition/clips.h"
#include "editor_mcp/commit.h"
#include "editor_mcp/tools/tools.h"

namespace app {

using namespace stage;

// Deletes the clip unless "duplicate" is set, so a call with nothing but track_id removes it.
// Either way the edit runs inside one commit, whose label names the step.
EditorToolReply delete_node(App& app, const JsonValue& args) {
    const auto* id = json_at<std::string>(args, {"track_id"});
    if (!id) return fail("track_id 가 필요합니다");
    if (!flag_at(args, {"duplicate"})) {
        const auto answer = TRY(commit_editor_composition(
            app, {"클립 삭제"}, [&](EditorScene& scene) { return delete_clip(scene, *id); }));
        return editor_tool_text_result(answer, fill("노드 삭제 ({})", *id));
    }
    const JsonValue answer = TRY(commit_editor_composition(
        app, {"클립 복제"}, [&](EditorScene& scene) { return duplicate_clip(scene, *id, unix_time_ms()); }));
    // The copy's ID is known only from the answer of the commit, so the summary reads it there.
    return editor_tool_text_result(
        answer, fill("노드 복제 ({} -> {})", *id, text_at(answer, {"duplicated_node", "id"})));
}

// The mode and the keys go on unchecked to set_clip_keyframes, which works on the scene that the
// commit hands over. The number in the summary is the count it reports, not the length of the
// given list.
EditorToolReply set_keyframes(App& app, const JsonValue& args) {
    const auto* id = json_at<std::string>(args, {"track_id"});
    if (!id) return fail("track_id 가 필요합니다");
    const JsonValue answer = TRY(commit_editor_composition(app, {"키프레임 수정"}, [&](EditorScene& scene) {
        return set_clip_keyframes(scene, *id, text_at(args, {"mode"}), list_at(args, {"keyframes"}));
    }));
    return editor_tool_text_result(
        answer, fill("키프레임 설정 ({}, {}개)", *id, whole_at(answer, {"keyframe_count"})));
}

// No ID is required, since this adds a clip. The title in the summary is read back from the new
// track.
EditorToolReply create_wireframe_slot(App& app, const JsonValue& args) {
    const JsonValue answer =
        TRY(commit_editor_composition(app, {"와이어프레임 추가"}, [&](EditorScene& scene) {
            return add_wireframe_slot(scene, args, unix_time_ms());
        }));
    return editor_tool_text_result(
        answer, fill("와이어프레임 슬롯 생성 ({})", text_at(answer, {"track", "params", "slotTitle"})));
}

}  // namespace app
