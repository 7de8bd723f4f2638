// Why a stage tool or command failed: {"error": {"code", "message", …}, "hint"}, the same for pages and
// agents.
#pragma once

#include <system_error>

#include "base/json/value.h"
#include "command/command.h"

namespace app {

struct ToolError {
    stage::JsonValue::Object json;

    // Members are written by the bytes of their names.
    std::string text() const { return stage::json_text(stage::JsonValue(json)); }
    operator Refusal() const { return Refusal::object(text()); }

    // A text member of "error"; empty when there is none.
    std::string_view detail(std::string_view name) const;
};
template <class T>
using ToolResult = stage::Result<T, ToolError>;

// `details` are further members of "error".
ToolError tool_error(std::string_view code, std::string_view message, std::string_view hint,
                     stage::JsonValue::Object details = {});
// With the code "shape" and the hint that most refused arguments have.
ToolError shape_error(std::string_view message);
extern const std::string_view input_hint;

// About a file of the film's folder: the code is "file".
ToolError stage_file_error(std::error_code error);
ToolError stage_file_error(std::string_view message);
// "No such file or directory (os error 2)", in English whatever the desktop speaks.
std::string io_error_text(std::error_code error);

}  // namespace app
