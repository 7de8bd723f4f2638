#include "stage_mcp/catalogue.h"

#include "base/json/member.h"
#include "stage-doc/command/help.h"
#include "stage_mcp/guide.h"
#include "system/embedded.h"

EMBEDDED_FILE(tool_catalogue, "stage_mcp/catalogue.json")

namespace app {

using namespace stage;

namespace {

using Object = JsonValue::Object;
using Array = JsonValue::Array;

const JsonValue& catalogue_file() {
    static const JsonValue file = embedded_json(embedded::tool_catalogue());
    return file;
}

Array build_catalogue() {
    JsonValue file = catalogue_file();
    Object& shared = *(*file.get<Object>())["shared"].get<Object>();
    const std::vector<std::string_view> topics = guide_topics();
    shared["ops"] = operation_names();
    shared["topics"] = Array(topics.begin(), topics.end());

    Array tools;
    for (JsonValue& row : *(*file.get<Object>())["tools"].get<Array>()) {
        Object& tool = *row.get<Object>();
        fill_in_shared(tool["properties"], shared);
        tools.push_back(Object{{"name", tool["name"]},
                               {"description", tool["description"]},
                               {"inputSchema", Object{{"type", "object"},
                                                      {"properties", tool["properties"]},
                                                      {"required", tool["required"]},
                                                      {"additionalProperties", false}}}});
    }
    return tools;
}

}  // namespace

void fill_in_shared(JsonValue& value, const Object& shared) {
    if (const std::string* text = value.get<std::string>(); text && text->starts_with('@')) {
        value = JsonValue(*shared.get(text->substr(1)));
        fill_in_shared(value, shared);
    } else if (auto* array = value.get<Array>()) {
        for (JsonValue& element : *array) fill_in_shared(element, shared);
    } else if (auto* object = value.get<Object>()) {
        for (auto& [name, member] : *object) fill_in_shared(member, shared);
    }
}

Array operation_names() {
    const JsonValue help = build_command_help({});
    Array names;
    for (const JsonValue& command : *help.find("commands")->get<Array>())
        names.push_back(*command.find("op"));
    return names;
}

std::vector<ToolEntry> tool_entries(const Array& tools) {
    std::vector<ToolEntry> entries;
    for (const JsonValue& tool : tools) {
        ToolEntry entry = {text_at(tool, {"name"}), text_at(tool, {"title"}), flag_at(tool, {"reads"})};
        if (const auto* keys = json_at<Object>(tool, {"properties"})) {
            for (const auto& [key, schema] : *keys) entry.keys.push_back(key);
        }
        entries.push_back(std::move(entry));
    }
    return entries;
}

const std::vector<ToolEntry>& stage_tool_entries() {
    static const std::vector<ToolEntry> entries = tool_entries(list_at(catalogue_file(), {"tools"}));
    return entries;
}

bool is_stage_edit_tool(std::string_view name) {
    return name == "stage_apply" || name == "stage_batch" || name == "stage_compose";
}

Array stage_tool_catalog(bool live_cursor) {
    static const Array all = build_catalogue();
    Array tools = all;
    if (!live_cursor) return tools;
    std::erase_if(tools, [](const JsonValue& tool) {
        return is_stage_edit_tool(*tool.find("name")->get<std::string>());
    });
    return tools;
}

}  // namespace app
