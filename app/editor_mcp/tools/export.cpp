/*
 * Saves the open project, either as a composition in the database or as a file that the editor's
 * page writes. The database way is the default and needs no page. For a file, the path is checked
 * first, then noted among the chosen files, and only then is the page asked to export.
 */
#include "base/json/member.h"
#include "base/message.h"
#include "command/page_requests.h"
#include "editor_mcp/commit.h"
#include "editor_mcp/state.h"
#include "editor_mcp/tools/output.h"
#include "editor_mcp/tools/tools.h"
#include "editor_projects/projects.h"
#include "files/chosen_files.h"

namespace app {

using namespace stage;

EditorToolReply export_project(App& app, const JsonValue& args) {
    const std::string_view format = text_at(args, {"format"}, "save_db");
    const OpenScene open = TRY(open_scene(app));
    if (format == "save_db") {
        const std::string& id = open.view.active_job_id;
        TRY(store_foundry_composition(id, *open.composition));
        return editor_tool_text_result(JsonValue::Object{{"ok", true}, {"saved_job_id", id}},
                                       fill("컴포지션 DB 저장 ({})", id));
    }
    const bool is_page = format == "html";
    // The format doubles as the file extension that the path is checked against.
    const auto file =
        TRY(checked_output_path(args, {.member = "output_path", .extension = format}, *open.composition));
    // Has to happen before the request, as the page starts writing during it.
    if (const auto chosen = app.state.find<ChosenFiles>()) chosen->add(file);
    // A page bundle gets 45 seconds, a film 300, as each frame has to be rendered.
    const JsonValue answer = TRY(editor_mcp_rpc(app, is_page ? "export_html" : "export_mp4",
                                                JsonValue::Object{{"output_path", file.string()}},
                                                std::chrono::seconds(is_page ? 45 : 300)));
    return editor_tool_text_result(answer, is_page ? fill("HTML5 번들 내보내기 ({})", file.string())
                                                   : fill("60fps MP4 렌더링 완료 ({})", file.string()));
}

}  // namespace app
