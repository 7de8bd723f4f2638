/*
 * Checks the arguments of tool calls for unknown keys and reads whole numbers from them.
 */
#include "stage_session/tool.h"

#include <algorithm>

namespace app {

using namespace stage;

ToolResult<void> check_tool_arg_keys(const JsonValue::Object& args,
                                     std::span<const std::string_view> allowed) {
    // Stops at the first unknown key. Missing keys aren't reported.
    for (const auto& [key, value] : args) {
        if (std::ranges::find(allowed, key) == allowed.end()) {
            return fail(shape_error("모르는 입력 칸입니다: " + key));
        }
    }
    return {};
}

std::optional<uint64_t> whole_number(const JsonValue* value) {
    // A missing value and one of another type, such as a string, both give nullopt.
    const uint64_t* number = value ? value->get<uint64_t>() : nullptr;
    return number ? std::optional(*number) : std::nullopt;
}

}  // namespace app
