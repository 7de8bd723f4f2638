/*
 * Describes one clip of the open scene together with the module that draws it, and on request the
 * elements inside it. The clip and module come from the program's own scene and module snapshot;
 * the elements come from the page by a request. The clip must be found first, because its ID and
 * module ID go into that request.
 */
#include "base/json/member.h"
#include "base/message.h"
#include "command/page_requests.h"
#include "composition/slots.h"
#include "editor_mcp/commit.h"
#include "editor_mcp/state.h"
#include "editor_mcp/tools/tools.h"

namespace app {

using namespace stage;

namespace {

constexpr auto elements_patience = std::chrono::seconds(12);

// Naming an element, a query or an offset implies the listing, so callers needn't set the flag as
// well.
bool wants_elements(const JsonValue& args) {
    return flag_at(args, {"include_layers"}) || json_at<std::string>(args, {"element_id"}) ||
           json_at<std::string>(args, {"layer_query"}) || json_at(args, {"layer_offset"}).number();
}

// An unknown ID gives null instead of an error, so a clip can still be inspected when its module
// isn't in the registry. The code is erased from a copy.
JsonValue find_module(App& app, std::string_view id, bool with_code) {
    const JsonValue::Array modules = editor_modules_snapshot(app);
    const JsonValue* found = find_by_id(modules, id);
    if (!found) return {};
    JsonValue module = *found;
    for (std::string_view pane : {"code_js", "html", "css", "js"}) {
        if (!with_code) module.get<JsonValue::Object>()->erase(pane);
    }
    return module;
}

}  // namespace

EditorToolReply get_node_info(App& app, const JsonValue& args) {
    const OpenScene open = TRY(open_scene(app));
    const auto* given = json_at<std::string>(args, {"track_id"});
    // A given ID wins over the selection in the editor. With neither, the call fails below.
    const std::optional<std::string> id = given ? std::optional(*given) : open.view.selected_track_id;
    if (!id) return fail("조회할 track_id 를 지정하거나 에디터에서 노드를 선택해 주세요");
    const JsonValue* clip = find_by_id(list_at(*open.composition, {"tracks"}), *id);
    if (!clip) return fail(fill("노드 '{}' 를 현재 씬에서 찾지 못했어요", *id));

    const std::string_view module = text_at(*clip, {"module_id"});
    JsonValue::Object answer = {{"node", with_seen_bounds(*open.composition, *clip)},
                                {"module", find_module(app, module, flag_at(args, {"include_module_code"}))}};
    if (wants_elements(args)) {
        // If the page fails to answer, the whole call fails, even though the node and module are
        // already known.
        answer["layers"] = TRY(editor_mcp_rpc(app, "element_layers",
                                              JsonValue::Object{{"track_id", *id},
                                                                {"module_id", module},
                                                                {"id", json_at(args, {"element_id"})},
                                                                {"query", json_at(args, {"layer_query"})},
                                                                {"offset", json_at(args, {"layer_offset"})}},
                                              elements_patience));
    }
    return editor_tool_text_result(answer, fill("노드 상세 조회 ({})", *id));
}

}  // namespace app
