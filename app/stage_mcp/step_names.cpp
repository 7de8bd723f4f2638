#include "stage_mcp/step_names.h"

#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "stage-doc/command/op_table.h"
#include "system/embedded.h"

// Names of properties, as the editor shows them.
EMBEDDED_FILE(property_names, "labels.json")

namespace app {

using namespace stage;

std::string step_name(const JsonValue::Array& commands) {
    if (commands.empty()) return {};
    const std::string_view op = text_at(commands.front(), {"op"});
    const auto ops = command_help_catalogue();
    const auto known = std::ranges::find(ops, op, &OpHelp::op);
    if (known == ops.end()) return {};
    static const JsonValue properties = embedded_json(embedded::property_names());
    const std::string_view prop = text_at(commands.front(), {"path", "prop"});
    const std::string first = fill(known->title, text_at(properties, {prop}, "값"));
    return commands.size() == 1 ? first : fill("{} 외 {}개", first, commands.size() - 1);
}

}  // namespace app
