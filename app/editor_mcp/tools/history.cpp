/*
 * Passes a history request on to the page, for cut films only. After any action but a listing, the
 * record of AI snapshots is cleared, provided that the page succeeded.
 */
#include "base/json/member.h"
#include "base/message.h"
#include "command/page_requests.h"
#include "editor_mcp/commit.h"
#include "editor_mcp/state.h"
#include "editor_mcp/tools/tools.h"

namespace app {

using namespace stage;

EditorToolReply edit_history(App& app, const JsonValue& args) {
    TRY(need_cut_film(app));
    const std::string_view action = text_at(args, {"action"}, "list");
    const JsonValue answer = TRY(editor_mcp_rpc(app, "edit_history", args, std::chrono::seconds(20)));
    if (action != "list") clear_ai_snapshot_record(app);
    return editor_tool_text_result(answer, fill("작업 내역 ({})", action));
}

}  // namespace app
