// The tools of this folder, a row each.
#include "stage_mcp/asset_tools.h"
#include "stage_mcp/check.h"
#include "stage_mcp/compose.h"
#include "stage_mcp/guide.h"
#include "stage_mcp/help_tools.h"
#include "stage_mcp/key_tool.h"
#include "stage_mcp/read_tools.h"
#include "stage_mcp/session_tools.h"
#include "stage_mcp/tool_table.h"
#include "stage_mcp/view_tools.h"

namespace app {

namespace {

constexpr uint8_t page_only = uint8_t(Road::Page), agent_only = uint8_t(Road::Agent);

// Those without a list of keys look at the revision before anything else.
constexpr ToolRow edit_row(std::string_view name, ToolResult<stage::JsonValue> (*run)(ToolCall&),
                           AfterEdit after = AfterEdit::Nothing, uint8_t roads = both_roads) {
    return {.name = name, .roads = roads, .checks_keys = false, .run = run, .after = after};
}

constexpr ToolRow rows[] = {
    {.name = "stage_list", .run = stage_list, .too_long = TooLong::NextPage},
    {.name = "stage_summary", .run = stage_summary, .too_long = TooLong::NextPage, .cuts_labels = true},
    {.name = "stage_read", .run = stage_read},
    {.name = "stage_get", .run = stage_get, .cuts_labels = true},
    {.name = "stage_keys", .run = stage_keys, .too_long = TooLong::NextPage, .cuts_labels = true},
    {.name = "stage_help", .run = stage_help, .too_long = TooLong::Narrow},
    {.name = "stage_props", .run = stage_props, .too_long = TooLong::Narrow},
    {.name = "stage_guide", .run = stage_guide},
    {.name = "stage_annotations", .run = stage_annotations},
    {.name = "stage_check", .run = stage_check, .too_long = TooLong::NextPage, .cuts_labels = true},
    {.name = "stage_assets", .run = stage_assets, .too_long = TooLong::NextPage},
    {.name = "stage_frame", .roads = agent_only, .checks_keys = false, .show = stage_frame},
    // The page answers these. Buttons are refused by their own rule.
    {.name = "stage_screenshot", .roads = agent_only, .checks_keys = false, .show = stage_screenshot},
    {.name = "stage_timeline", .roads = agent_only, .checks_keys = false, .show = stage_timeline},
    {.name = "stage_ui", .roads = agent_only, .checks_keys = false, .show = stage_ui, .reads = true},
    {.name = "stage_cursor", .roads = agent_only, .checks_keys = false, .show = stage_cursor},
    edit_row("stage_import", stage_import),
    edit_row("stage_new", stage_new),
    edit_row("stage_open", stage_open),
    edit_row("stage_save", stage_save),
    edit_row("stage_undo", stage_undo),
    edit_row("stage_redo", stage_redo),
    edit_row("stage_apply", stage_apply, AfterEdit::Check),
    edit_row("stage_batch", stage_batch, AfterEdit::Check),
    {.name = "stage_recovery", .roads = page_only, .run = stage_recovery},
    edit_row("stage_compose", stage_compose, AfterEdit::CheckAlone),
    edit_row("stage_seek_history", stage_seek_history, AfterEdit::Nothing, page_only),
    edit_row("stage_cursor_batch", stage_cursor_batch, AfterEdit::Nothing, page_only),
};

}  // namespace

const std::span<const ToolRow> stage_document_tools = rows;

}  // namespace app
