#include "stage_mcp/tool_table.h"

#include <algorithm>
#include <cassert>

#include "stage_session/errors.h"

namespace app {

using namespace stage;

ToolTable::ToolTable(std::span<const std::span<const ToolRow>> lists) {
    for (std::span<const ToolRow> list : lists) rows_.insert(rows_.end(), list.begin(), list.end());
    std::ranges::sort(rows_, {}, &ToolRow::name);
    assert(std::ranges::adjacent_find(rows_, {}, &ToolRow::name) == rows_.end());
}

const ToolRow* ToolTable::find(std::string_view name, Road road) const {
    auto row = std::ranges::lower_bound(rows_, name, {}, &ToolRow::name);
    return row != rows_.end() && row->name == name && row->has_road(road) ? &*row : nullptr;
}

ToolResult<JsonValue> dispatch_stage_document_tool(App& app, StageSession& session, Road road,
                                                   std::string_view name, JsonValue args, JsonValue context) {
    auto* object = args.get<JsonValue::Object>();
    if (!object) return fail(shape_error("인수는 객체여야 합니다."));
    // A program without exports may leave it at the tools of this folder.
    static const std::span<const ToolRow> own_list[] = {stage_document_tools};
    static const ToolTable own_tools(own_list);
    const std::shared_ptr<ToolTable> joined = app.state.find<ToolTable>();
    const ToolRow* row = (joined ? *joined : own_tools).find(name, road);
    if (!row)
        return fail(shape_error("알 수 없는 문서 도구입니다. tools/list에서 stage_ 도구를 확인하세요."));
    if (row->checks_keys) TRY(check_tool_arg_keys(*object, row->keys));
    ToolCall call{app, session, road, name, std::move(*object), std::move(context)};
    return row->run(call);
}

}  // namespace app
