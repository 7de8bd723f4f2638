/*
 * Returns the open scene either whole, with its revision, or as a summary that can be narrowed to
 * a screen or a query.
 */
#include "base/json/member.h"
#include "base/message.h"
#include "composition/summary.h"
#include "composition/upsert.h"
#include "editor_mcp/commit.h"
#include "editor_mcp/state.h"
#include "editor_mcp/tools/tools.h"

namespace app {

using namespace stage;

EditorToolReply get_scene_info(App& app, const JsonValue& args) {
    const OpenScene open = TRY(open_scene(app));
    if (flag_at(args, {"include_full_json"})) {
        return editor_tool_text_result(with_revision(*open.composition), "마스터 씬 전체 JSON 조회");
    }
    const JsonValue summary =
        scene_summary(*open.composition, open.view,
                      {.screen = text_at(args, {"screen_id"}), .query = text_at(args, {"query"})});
    // The counts are taken from the summary, so they describe what was returned and not
    // necessarily the whole scene.
    return editor_tool_text_result(
        summary, fill("씬 구조 조회 (화면 {}개 · 노드 {}개)", list_at(summary, {"screens"}).size(),
                      list_at(summary, {"nodes"}).size()));
}

}  // namespace app
