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

// The schemas that agents get are fixed. "own" has what only the program checks: its members replace those of
// the schema around them, or are added to their lists of names.
void take_own(JsonValue& schema, bool is_published) {
    if (auto* array = schema.get<JsonValue::Array>()) {
        for (JsonValue& element : *array) take_own(element, is_published);
    }
    auto* members = schema.get<Object>();
    if (!members) return;
    if (const JsonValue* own = members->get("own")) {
        const Object more = is_published ? Object() : *own->get<Object>();
        members->erase("own");
        for (const auto& [name, value] : more) {
            Object* old = members->contains(name) ? (*members)[name].get<Object>() : nullptr;
            if (old && value.get<Object>()) {
                for (const auto& [inner, given] : *value.get<Object>()) old->insert_or_assign(inner, given);
            } else {
                members->insert_or_assign(name, value);
            }
        }
    }
    for (auto& [name, member] : *members) take_own(member, is_published);
}

JsonValue::Array build_timeline_tools(bool is_published) {
    const JsonValue& file = timeline_file();
    const Object& shared = *file.find("shared")->get<Object>();
    JsonValue::Array tools;
    for (const JsonValue& row : *file.find("tools")->get<JsonValue::Array>()) {
        Object schema = {{"type", "object"}, {"properties", *row.find("properties")}};
        for (std::string_view name : {"required", "own"}) {
            if (const JsonValue* member = row.find(name)) schema[name] = *member;
        }
        JsonValue tool = Object{{"name", *row.find("name")},
                                {"description", *row.find("description")},
                                {"inputSchema", std::move(schema)}};
        fill_in_shared(tool, shared);
        take_own(tool, is_published);
        tools.push_back(std::move(tool));
    }
    return tools;
}

}  // namespace

const JsonValue& timeline_tool_schema(std::string_view tool) {
    static const JsonValue none;
    static const JsonValue::Array tools = build_timeline_tools(false);
    for (const JsonValue& each : tools) {
        if (text_at(each, {"name"}) == tool) return json_at(each, {"inputSchema"});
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
    static const JsonValue::Array timeline_tools = build_timeline_tools(true);
    JsonValue::Array all = timeline_tools;
    for (JsonValue& tool : stage_tool_catalog()) all.push_back(std::move(tool));
    return all;
}

}  // namespace app
