/*
 * Turns errors into ToolError replies with a code, a message and often a hint and details.
 * stage_doc_error_reply() builds on stage_doc_error_to_json() and then rewrites the place and
 * message for the sender of a batch. Line and column are dropped there, because they refer to
 * request text that the program has put together itself.
 */
#include "stage_session/errors.h"

#include <cmath>

#include "stage-doc/edit/hint.h"

namespace app {

using namespace stage;

ToolError stage_edit_error_json(const EditError& error) {
    return tool_error(edit_error_code(error), fmt_edit_error(error), edit_error_hint(error),
                      edit_error_to_json(error));
}

ToolError stage_doc_error_to_json(const LoadError& error) {
    JsonValue::Object details = load_error_to_json(error);
    // Copied, because the details are moved into the reply below.
    const std::string code = *details["code"].get<std::string>();
    return tool_error(code, fmt_load_error(error), "stage_help에서 형식을 확인하고 표시된 위치를 고치세요.",
                      std::move(details));
}

namespace {

void replace_all(std::string& text, std::string_view from, std::string_view to) {
    // Continues behind the inserted text, so a replacement that contains the searched text isn't
    // replaced again.
    for (size_t at = 0; (at = text.find(from, at)) != text.npos; at += to.size()) {
        text.replace(at, from.size(), to);
    }
}

}  // namespace

ToolError stage_doc_error_reply(const LoadError& error, bool is_single) {
    ToolError reply = stage_doc_error_to_json(error);
    auto& members = *reply.json["error"].get<JsonValue::Object>();
    members.erase("line");
    members.erase("column");
    const JsonValue* place = members.get("at");
    if (!place) return reply;

    const std::string at = *place->get<std::string>();
    std::string told = at;
    if (is_single) replace_all(told, "commands[0]", "command");
    std::string message(reply.detail("message"));
    if (message.starts_with(at)) message.erase(0, at.size());
    // Without a match, find() returns npos, and the minimum keeps the whole message.
    message.resize(std::min(message.size(), message.find(" at line ")));
    if (is_single) replace_all(message, "`commands`", "`command`");
    members["message"] = told + message;
    members["at"] = told;
    return reply;
}

ToolError no_session_error() {
    return tool_error("session", "문서 세션이 준비되지 않았습니다.", "앱 시작 후 다시 시도하세요.");
}

ToolError broken_off_error(const std::exception& error) {
    return tool_error("worker", error.what(), "stage_summary로 현재 상태를 다시 확인하세요.");
}

}  // namespace app
