#include "editor_mcp/catalogue.h"

#include "base/json/member.h"
#include "system/embedded.h"

EMBEDDED_FILE(timeline_tools, "editor_mcp/timeline_tools.json")
EMBEDDED_FILE(design_tools, "editor_mcp/design_tools.json")

namespace app {

using namespace stage;
using Object = JsonValue::Object;

namespace {

const JsonValue& timeline_file() {
    static const JsonValue file = embedded_json(embedded::timeline_tools());
    return file;
}
const JsonValue& design_file() {
    static const JsonValue file = embedded_json(embedded::design_tools());
    return file;
}

JsonValue::Array build_timeline_tools() {
    const JsonValue& file = timeline_file();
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
const JsonValue::Array& timeline_tools() {
    static const JsonValue::Array tools = build_timeline_tools();
    return tools;
}

}  // namespace

const JsonValue& timeline_tool_arguments(std::string_view tool) {
    static const JsonValue none;
    for (const JsonValue& each : timeline_tools()) {
        if (text_at(each, {"name"}) == tool) return json_at(each, {"inputSchema", "properties"});
    }
    return none;
}

const std::vector<ToolEntry>& timeline_tool_entries() {
    static const std::vector<ToolEntry> entries = tool_entries(list_at(timeline_file(), {"tools"}));
    return entries;
}
const std::vector<ToolEntry>& design_tool_entries() {
    static const std::vector<ToolEntry> entries = tool_entries(*design_file().get<JsonValue::Array>());
    return entries;
}

const JsonValue::Array& design_tool_catalog() {
    static const JsonValue::Array tools = [] {
        JsonValue::Array all = *design_file().get<JsonValue::Array>();
        for (JsonValue& tool : all) {
            for (const char* own : {"title", "reads"}) tool.get<Object>()->erase(own);
        }
        return all;
    }();
    return tools;
}

JsonValue::Array editor_mcp_tool_catalog() {
    JsonValue::Array all = timeline_tools();
    for (JsonValue& tool : stage_tool_catalog()) all.push_back(std::move(tool));
    return all;
}

}  // namespace app
