// A tool of the layered film. Pages call tools through "stage_document" and agents through their server. Both
// use the same row.
//
//     ToolResult<JsonValue> render_status(ToolCall& call);
//     constexpr ToolRow rows[] = {{.name = "stage_render_status", .run = render_status}, …};
//     const std::span<const ToolRow> stage_render_tools = rows;
//
// The shell joins the lists of all folders. Descriptions for agents are in stage_mcp/catalogue.json.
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
    stage::JsonValue context = {};  // about the agent's conversation; null if there is none

    // Returns an argument, or nullptr if it is missing.
    const stage::JsonValue* arg(std::string_view key) const { return args.get(key); }
};

// The advice for agents whose answer would be too long.
enum class TooLong : uint8_t { ReadLess, NextPage, Narrow };
// What agents are told about the film after an edit.
enum class AfterEdit : uint8_t { Nothing, Check, CheckAlone };

// An answer for agents: text and pictures, or an error message.
struct ToolPicture {
    std::string type, base64;
};
using ToolItem = std::variant<std::string, ToolPicture>;
using ToolOutcome = stage::Result<std::vector<ToolItem>, std::string>;

struct ToolRow {
    std::string_view name = {};
    uint8_t roads = both_roads;
    bool checks_keys = true;  // false if the tool checks the names of its arguments itself
    ToolResult<stage::JsonValue> (*run)(ToolCall& call) = nullptr;
    // Replaces `run` for tools that only agents can use and that return more than one value.
    ToolOutcome (*show)(ToolCall& call) = nullptr;

    TooLong too_long = TooLong::ReadLess;
    bool cuts_labels = false;  // shortens the labels of undo and redo
    AfterEdit after = AfterEdit::Nothing;

    // Copied from the tool's entry in the catalogue, if it has one. A tool that only reads changes neither
    // the film nor its files, so read-only conversations may call it.
    bool reads = false;
    std::span<const std::string_view> keys = {};  // allowed arguments

    bool has_road(Road road) const { return roads & uint8_t(road); }
};

// A tool that edits. It checks the names of its arguments itself, because it must check the revision first.
constexpr ToolRow edit_tool(std::string_view name, ToolResult<stage::JsonValue> (*run)(ToolCall&),
                            AfterEdit after = AfterEdit::Nothing, uint8_t roads = both_roads) {
    return {.name = name, .roads = roads, .checks_keys = false, .run = run, .after = after};
}

// Refuses arguments that aren't allowed, and reports the first by name.
ToolResult<void> check_tool_arg_keys(const stage::JsonValue::Object& args,
                                     std::span<const std::string_view> allowed);
// Returns a whole number from 0 on, or nothing for missing and other values.
std::optional<uint64_t> whole_number(const stage::JsonValue* value);

}  // namespace app
