/*
 * Builds and reads the JSON errors of stage tools. Every error made here passes through
 * tool_error, which nests code, message and extra details under "error" and puts the hint beside
 * it. about_file then rewrites the message of a finished error, and leaves its code and hint
 * alone.
 */
#include "files/tool_error.h"

#include <string.h>

#include "base/message.h"

namespace app {

using namespace stage;

const std::string_view input_hint =
    "도구 입력 규격과 stage_help를 확인하세요. base_revision은 stage_summary에서 읽습니다.";

std::string_view ToolError::detail(std::string_view name) const {
    // The result is a view into `json`, so it ends with this error or with a change to that
    // member.
    const JsonValue* error = json.get("error");
    const JsonValue* member = error ? error->find(name) : nullptr;
    const std::string* text = member ? member->get<std::string>() : nullptr;
    return text ? std::string_view(*text) : std::string_view();
}

ToolError tool_error(std::string_view code, std::string_view message, std::string_view hint,
                     JsonValue::Object details) {
    // Set after the caller's details, so `code` and `message` win over details of the same name.
    details["code"] = code;
    details["message"] = message;
    return {{{"error", std::move(details)}, {"hint", hint}}};
}

ToolError about_file(std::string_view file, ToolError error) {
    // The old message is only a view into `error`, so the new text is built in full before it
    // replaces the old.
    std::string message = fill("{}: {}", file, error.detail("message"));
    if (JsonValue* details = error.json.get("error"))
        (*details->get<JsonValue::Object>())["message"] = std::move(message);
    return error;
}

ToolError shape_error(std::string_view message) {
    return tool_error("shape", message, input_hint);
}

ToolError stage_file_error(std::string_view message) {
    return tool_error(
        "file", message,
        "프로젝트 폴더의 파일 이름과 권한을 확인하세요. 다른 문서에 덮어쓰지 말고 새 이름을 쓰세요.");
}

ToolError stage_file_error(std::error_code error) {
    return stage_file_error(io_error_text(error));
}

std::string io_error_text(std::error_code error) {
    // strerror would use the desktop's language.
    const char* text = ::strerrordesc_np(error.value());
    // The description is null for a number that the C library does not know, so 99999 gives
    // "Unknown error (os error 99999)".
    return fill("{} (os error {})", text ? text : "Unknown error", error.value());
}

}  // namespace app
