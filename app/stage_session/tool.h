// One tool of the stage. Pages call them through "stage_document", agents through their server; both come to
// the same row.
//
//     ToolResult<JsonValue> render_status(ToolCall& call);
//     constexpr ToolRow rows[] = {{.name = "stage_render_status", .run = render_status}, …};
//     const std::span<const ToolRow> stage_render_tools = rows;
//
// The shell joins the lists of all folders. What agents are told about a tool stands in stage_mcp/catalogue.
#pragma once

#include "stage_session/session.h"

namespace app {

enum class Road : uint8_t { Page = 1, Agent = 2 };
constexpr uint8_t page_only = uint8_t(Road::Page), agent_only = uint8_t(Road::Agent), both_roads = 3;

struct ToolRow;

struct ToolCall {
    App& app;
    StageSession& session;
    Road road;
    const ToolRow& row;
    stage::JsonValue::Object args;
    stage::JsonValue context = {};  // of an agent's conversation; null without one

    // An argument, or nullptr.
    const stage::JsonValue* arg(std::string_view key) const { return args.get(key); }
};

// What to do about an answer that is too long for an agent.
enum class TooLong : uint8_t { ReadLess, NextPage, Narrow };
// What an agent also hears about the film after an edit.
enum class AfterEdit : uint8_t { Nothing, Check, CheckAlone };

// What an agent gets: texts and pictures, or the text of an error.
struct ToolPicture {
    std::string type, base64;
};
using ToolItem = std::variant<std::string, ToolPicture>;
using ToolOutcome = stage::Result<std::vector<ToolItem>, std::string>;

struct ToolRow {
    std::string_view name = {};
    uint8_t roads = both_roads;
    bool checks_keys = true;  // otherwise the tool looks at its arguments' names itself
    ToolResult<stage::JsonValue> (*run)(ToolCall& call) = nullptr;
    // In its place, for agents alone: its answer is more than one value.
    ToolOutcome (*show)(ToolCall& call) = nullptr;

    TooLong too_long = TooLong::ReadLess;
    bool cuts_labels = false;  // of undo and redo
    AfterEdit after = AfterEdit::Nothing;

    // From its entry in the catalogue, where it has one.
    bool reads = false;  // changes neither the film nor its files: read-only conversations may call it
    std::span<const std::string_view> keys = {};  // allowed arguments

    bool has_road(Road road) const { return roads & uint8_t(road); }
};

// One that edits. It looks at the revision before anything else, so at the names of its arguments itself.
constexpr ToolRow edit_tool(std::string_view name, ToolResult<stage::JsonValue> (*run)(ToolCall&),
                            AfterEdit after = AfterEdit::Nothing, uint8_t roads = both_roads) {
    return {.name = name, .roads = roads, .checks_keys = false, .run = run, .after = after};
}

// Refuses the first argument, by name, that isn't allowed.
ToolResult<void> check_tool_arg_keys(const stage::JsonValue::Object& args,
                                     std::span<const std::string_view> allowed);
// A whole number from 0 on; nothing for any other value and for none.
std::optional<uint64_t> whole_number(const stage::JsonValue* value);

}  // namespace app
