#include "agent_chat/tool_lists.h"

#include <algorithm>

#include "editor_mcp/catalogue.h"

namespace app {

namespace {

using Names = std::vector<std::string_view>;

Names names(bool reads, std::initializer_list<std::span<const ToolEntry>> catalogues) {
    Names found;
    for (const auto catalogue : catalogues) {
        for (const ToolEntry& tool : catalogue) {
            if (tool.reads == reads) found.push_back(tool.name);
        }
    }
    return found;
}

const Names& find_tools(ChatSurface surface, bool reads) {
    static const Names design[] = {names(false, {design_tool_entries()}),
                                   names(true, {design_tool_entries()})};
    static const Names editor[] = {names(false, {timeline_tool_entries(), stage_tool_entries()}),
                                   names(true, {timeline_tool_entries(), stage_tool_entries()})};
    return (surface == ChatSurface::Design ? design : editor)[reads];
}

}  // namespace

std::span<const std::string_view> reading_tools(ChatSurface surface) {
    return find_tools(surface, true);
}

std::span<const std::string_view> changing_tools(ChatSurface surface) {
    return find_tools(surface, false);
}

bool may_page_read(std::string_view tool) {
    return tool != "stage_render_status" &&
           !std::ranges::none_of(reading_tools(ChatSurface::App), [&](auto name) { return name == tool; });
}

}  // namespace app
