// Tells why a command of the design page failed: {"code", "message"}, sometimes with "hint" and "detail".
#pragma once

#include "files/open_file.h"
#include "files/tool_error.h"

namespace app {

struct DesignError {
    std::string code, message, hint = {};
    std::optional<stage::JsonValue> detail = {};  // facts that the page can use

    DesignError(std::string_view code, std::string_view message, std::string_view hint = {},
                std::optional<stage::JsonValue> detail = {});
    // From the system, with the code "not_found", "permission", "exists" or "io".
    DesignError(std::error_code error);
    // From the open film. The whole object becomes the detail.
    DesignError(const ToolError& error);

    stage::JsonValue json() const;
    operator Refusal() const { return Refusal::object(stage::json_text(json())); }
};
template <class T>
using DesignResult = stage::Result<T, DesignError>;

}  // namespace app
