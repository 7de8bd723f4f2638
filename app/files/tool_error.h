// Describes why a stage tool or command failed: {"error": {"code", "message", …}, "hint"}. Pages and agents
// get the same.
#pragma once

#include <system_error>

#include "base/json/value.h"
#include "command/command.h"

namespace app {

struct ToolError {
    stage::JsonValue::Object json;

    // Members are sorted by name.
    std::string text() const { return stage::json_text(stage::JsonValue(json)); }
    operator Refusal() const { return Refusal::object(text()); }

    // Returns a text member of "error", or an empty text.
    std::string_view detail(std::string_view name) const;
};
template <class T>
using ToolResult = stage::Result<T, ToolError>;

// `details` are further members of "error".
ToolError tool_error(std::string_view code, std::string_view message, std::string_view hint,
                     stage::JsonValue::Object details = {});
// Puts the file's name before the message, since a film has many files.
ToolError about_file(std::string_view file, ToolError error);
// Uses the code "shape", and a hint that suits most invalid arguments.
ToolError shape_error(std::string_view message);
extern const std::string_view input_hint;

// For files in the film's folder. The code is "file".
ToolError stage_file_error(std::error_code error);
ToolError stage_file_error(std::string_view message);
// Returns a text such as "No such file or directory (os error 2)", always in English.
std::string io_error_text(std::error_code error);

}  // namespace app
