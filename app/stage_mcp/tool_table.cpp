#include "stage_mcp/tool_table.h"

#include <algorithm>
#include <cassert>

#include "base/json/member.h"
#include "stage_mcp/catalogue.h"
#include "stage_mcp/step_names.h"
#include "stage_mcp/tools/arguments.h"
#include "stage_mcp/tools/check.h"
#include "stage_session/errors.h"
#include "stage_session/reply.h"

namespace app {

using namespace stage;

ToolTable::ToolTable(std::span<const std::span<const ToolRow>> lists) {
    for (std::span<const ToolRow> list : lists) rows_.insert(rows_.end(), list.begin(), list.end());
    std::ranges::sort(rows_, {}, &ToolRow::name);
    assert(std::ranges::adjacent_find(rows_, {}, &ToolRow::name) == rows_.end());
    for (ToolRow& row : rows_) {
        if (!row.has_road(Road::Agent)) continue;
        const auto entry = std::ranges::find(stage_tool_entries(), row.name, &ToolEntry::name);
        assert(entry != stage_tool_entries().end());
        row.reads |= entry->reads;
        if (row.checks_keys) row.keys = entry->keys;
    }
}

const ToolRow* ToolTable::find(std::string_view name, Road road) const {
    auto row = std::ranges::lower_bound(rows_, name, {}, &ToolRow::name);
    return row != rows_.end() && row->name == name && row->has_road(road) ? &*row : nullptr;
}

namespace {

const ToolRow* find_tool(App& app, std::string_view name, Road road) {
    // Programs without exports can do with the tools of this folder.
    static const ToolTable own_tools(stage_document_tools());
    const std::shared_ptr<ToolTable> joined = app.state.find<ToolTable>();
    return (joined ? *joined : own_tools).find(name, road);
}

// A step without a name would stand in the history as the command's own.
void name_step(JsonValue::Object& args) {
    if (const JsonValue* label = args.get("label"); label && *label != JsonValue("")) return;
    const JsonValue* command = args.get("command");
    const JsonValue* list = args.get("commands");
    const auto* commands = list ? list->get<JsonValue::Array>() : nullptr;
    if (!command && !commands) return;
    if (std::string name = step_name(command ? JsonValue::Array{*command} : *commands); !name.empty())
        args["label"] = std::move(name);
}

ToolResult<ToolCall> prepare_call(App& app, StageSession& session, Road road, std::string_view name,
                                  JsonValue args, JsonValue context) {
    auto* object = args.get<JsonValue::Object>();
    if (!object) return fail(shape_error("인수는 객체여야 합니다."));
    const ToolRow* row = find_tool(app, name, road);
    if (!row) {
        return fail(shape_error("알 수 없는 문서 도구입니다. tools/list에서 stage_ 도구를 확인하세요."));
    }
    if (!row->reads && flag_at(context, {"read_only"})) {
        return fail(shape_error("읽기 전용 대화에서는 편집할 수 없습니다."));
    }
    if (road == Road::Agent) {
        read_written_revision(*object);
        if (name == "stage_apply" || name == "stage_batch") name_step(*object);
    }
    if (row->checks_keys) TRY(check_tool_arg_keys(*object, row->keys));
    return ToolCall{app, session, road, *row, std::move(*object), std::move(context)};
}

ToolResult<JsonValue> run_tool(ToolCall& call) try {
    return call.row.run(call);
} catch (const std::exception& error) {
    return fail(broken_off_error(error));
}

ToolResult<std::string> answer_agent(ToolCall& call) {
    std::string text = TRY(stage_reply_text(call.row, TRY(run_tool(call))));
    if (call.row.after == AfterEdit::Nothing) return text;
    return stage_edit_reply_text(call.app, call.session, std::move(text),
                                 call.row.after == AfterEdit::CheckAlone);
}

}  // namespace

ToolResult<JsonValue> dispatch_stage_document_tool(App& app, StageSession& session, std::string_view name,
                                                   JsonValue args) {
    ToolCall call = TRY(prepare_call(app, session, Road::Page, name, std::move(args), {}));
    return run_tool(call);
}

ToolOutcome call_stage_tool(App& app, std::string_view name, JsonValue args, JsonValue context) {
    auto refuse = [](const ToolError& error) { return fail(stage_error_reply_text(error)); };
    const std::shared_ptr<StageSession> session = app.state.find<StageSession>();
    if (!session) return refuse(no_session_error());
    auto call = prepare_call(app, *session, Road::Agent, name, std::move(args), std::move(context));
    if (!call) return refuse(call.error());
    if (call->row.show) return call->row.show(*call);
    auto text = answer_agent(*call);
    if (!text) return refuse(text.error());
    return std::vector<ToolItem>{*std::move(text)};
}

}  // namespace app
