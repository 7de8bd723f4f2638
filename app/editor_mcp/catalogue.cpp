#include "editor_mcp/catalogue.h"

#include "stage_mcp/catalogue.h"
#include "stage_mcp/embedded.h"

EMBEDDED_FILE(timeline_tools, "editor_mcp/timeline_tools.json")

namespace app {

using namespace stage;
using Object = JsonValue::Object;

namespace {

JsonValue::Array build_timeline_tools() {
    JsonValue file = *parse_json(embedded::timeline_tools());
    const Object& shared = *file.find("shared")->get<Object>();
    JsonValue::Array tools;
    for (const JsonValue& row : *file.find("tools")->get<JsonValue::Array>()) {
        Object schema = {{"type", "object"}, {"properties", *row.find("properties")}};
        if (const JsonValue* required = row.find("required")) schema["required"] = *required;
        JsonValue tool = Object{{"name", *row.find("name")},
                                {"description", *row.find("description")},
                                {"inputSchema", std::move(schema)}};
        fill_in_shared(tool, shared);
        tools.push_back(std::move(tool));
    }
    return tools;
}

}  // namespace

JsonValue::Array editor_mcp_tool_catalog() {
    static const JsonValue::Array timeline = build_timeline_tools();
    JsonValue::Array all = timeline;
    for (JsonValue& tool : stage_tool_catalog()) all.push_back(std::move(tool));
    return all;
}

}  // namespace app
