/*
 * Turns tool calls into requests that open, save, edit or step through the film. Handlers read the
 * base revision first and then their own arguments, and a bad argument ends the call before a
 * request is made. Tools that carry commands share run_batch, which checks the number of commands,
 * parses them and sends them as one edit. A single command is first wrapped into a batch of one.
 */
#include "stage_mcp/tools/session.h"

#include "base/message.h"
#include "stage-doc/command/read.h"
#include "stage_mcp/default_font.h"
#include "stage_mcp/tool_table.h"
#include "stage_mcp/tools/check_edit.h"
#include "stage_session/errors.h"

namespace app {

using namespace stage;

namespace {

// There is no default. A call that doesn't say which revision it builds on is refused.
ToolResult<uint64_t> base_revision(const ToolCall& call) {
    if (auto revision = whole_number(call.arg("base_revision"))) return *revision;
    return fail(shape_error("base_revision에 현재 개정 번호를 적으세요."));
}

// Checks the revision before the names of the other arguments.
ToolResult<uint64_t> begin(const ToolCall& call, std::initializer_list<std::string_view> keys) {
    const uint64_t revision = TRY(base_revision(call));
    // The view points into the caller's initializer list, which lives until this call has
    // returned.
    TRY(check_tool_arg_keys(call.args, {keys.begin(), keys.size()}));
    return revision;
}

// Leaving out the path isn't an error here, but a path of the wrong type is. stage_open then
// insists on a name, while stage_save passes the absence on.
ToolResult<std::optional<std::string>> read_path_arg(const ToolCall& call) {
    const JsonValue* path = call.arg("path");
    if (!path) return std::nullopt;
    if (const std::string* text = path->get<std::string>()) return *text;
    return fail(shape_error("path는 파일 이름입니다."));
}

// A missing argument counts as false, so discarding must be asked for explicitly.
ToolResult<bool> read_discard(const ToolCall& call) {
    const JsonValue* discard = call.arg("discard");
    if (!discard) return false;
    if (const bool* flag = discard->get<bool>()) return *flag;
    return fail(shape_error("discard는 true 또는 false입니다."));
}

ToolResult<JsonValue> request(ToolCall& call, uint64_t revision, SessionRequest request) {
    return stage_session_request(call.app, call.session, revision, std::move(request));
}

ToolResult<JsonValue> stage_new(ToolCall& call) {
    const uint64_t revision = TRY(begin(call, {"base_revision", "discard"}));
    const bool discard = TRY(read_discard(call));
    // A new film is the same request as opening one, only without a file name.
    return request(call, revision, session_request::Open{.discard = discard});
}

ToolResult<JsonValue> stage_open(ToolCall& call) {
    const uint64_t revision = TRY(begin(call, {"base_revision", "path", "discard"}));
    std::optional<std::string> name = TRY(read_path_arg(call));
    if (!name) return fail(shape_error("열 파일의 path가 필요합니다."));
    const bool discard = TRY(read_discard(call));
    return request(call, revision, session_request::Open{std::move(name), discard});
}

ToolResult<JsonValue> stage_save(ToolCall& call) {
    const uint64_t revision = TRY(begin(call, {"base_revision", "path"}));
    return request(call, revision, session_request::Save{TRY(read_path_arg(call))});
}

ToolResult<JsonValue> stage_undo(ToolCall& call) {
    // An error inside TRY leaves the handler at once, so no request is sent.
    return request(call, TRY(begin(call, {"base_revision"})), session_request::Undo{});
}

ToolResult<JsonValue> stage_redo(ToolCall& call) {
    return request(call, TRY(begin(call, {"base_revision"})), session_request::Redo{});
}

ToolResult<JsonValue> stage_seek_history(ToolCall& call) {
    const auto revision = whole_number(call.arg("base_revision"));
    if (!revision) return fail(shape_error("개정 번호가 필요합니다."));
    const auto index = whole_number(call.arg("index"));
    if (!index) return fail(shape_error("내역 번호가 필요합니다."));
    return request(call, *revision, session_request::Jump{*index});
}

ToolResult<JsonValue> run_batch(ToolCall& call, uint64_t revision, size_t limit, bool is_single = false) {
    const JsonValue* commands = call.arg("commands");
    const auto* list = commands ? commands->get<JsonValue::Array>() : nullptr;
    // The size is checked before parsing, so a batch that is too large is refused as a whole. If
    // "commands" is missing or isn't an array, this check is passed over and the parser has to
    // judge it.
    if (list && list->size() > limit) {
        return fail(tool_error("batch_too_large", fill("한 묶음에는 최대 {}개까지 보낼 수 있습니다.", limit),
                               "아무것도 적용하지 않았습니다. 장면별로 나누고 직전 결과의 revision을 다음 "
                               "base_revision으로 쓰세요. 묶음별로 따로 취소됩니다."));
    }
    // Agents' arguments are values by now, but the reader needs a text for its messages. For 100 commands,
    // that makes an edit 10 % slower, so pages send a text: see import_batch.
    auto batch = parse_command_request(json_text(std::move(call.args)));
    // Whether the command came alone matters only for the wording of this error. The edit is sent
    // in the same way.
    if (!batch) return fail(stage_doc_error_reply(batch.error(), is_single));
    // Needs the parsed commands and comes before the edit. If it fails, the edit isn't requested.
    TRY(bring_font(call.session, *batch));
    return request(call, revision, session_request::Edit{*std::move(batch), condition_for(call)});
}

ToolResult<JsonValue> stage_apply(ToolCall& call) {
    const uint64_t revision = TRY(base_revision(call));
    // Must be refused, because the wrapped command is stored under the same name below.
    if (call.arg("commands")) return fail(shape_error("여러 명령은 stage_batch를 쓰세요."));
    JsonValue* command = call.args.get("command");
    if (!command) return fail(shape_error("command가 필요합니다."));
    // Moves the command into a list with one element, then drops the emptied member, so that the
    // arguments look like those of stage_batch. The pointer to the command is invalid after the
    // erase.
    JsonValue::Array commands(1, std::move(*command));
    call.args.erase("command");
    call.args["commands"] = std::move(commands);
    return run_batch(call, revision, max_tool_commands, true);
}

}  // namespace

// Stands outside the unnamed namespace because the header offers it to other files.
ToolResult<JsonValue> stage_batch(ToolCall& call) {
    return run_batch(call, TRY(base_revision(call)), max_tool_commands);
}

namespace {

// Differs from stage_batch only in its higher limit.
ToolResult<JsonValue> stage_cursor_batch(ToolCall& call) {
    return run_batch(call, TRY(base_revision(call)), max_cursor_commands);
}

constexpr ToolRow rows[] = {
    edit_tool("stage_new", stage_new),
    edit_tool("stage_open", stage_open),
    edit_tool("stage_save", stage_save),
    edit_tool("stage_undo", stage_undo),
    edit_tool("stage_redo", stage_redo),
    edit_tool("stage_apply", stage_apply, AfterEdit::Check),
    edit_tool("stage_batch", stage_batch, AfterEdit::Check),
    edit_tool("stage_seek_history", stage_seek_history, AfterEdit::Nothing, page_only),
    edit_tool("stage_cursor_batch", stage_cursor_batch, AfterEdit::Nothing, page_only),
    {.name = "stage_try", .roads = page_only, .checks_keys = false, .run = stage_try},
};

}  // namespace

const std::span<const ToolRow> stage_session_tools = rows;

}  // namespace app
