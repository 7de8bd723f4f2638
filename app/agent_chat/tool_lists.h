// Separates the program's tools that only read from those that change something. Read-only agents get this
// list when they are started.
#pragma once

#include <span>
#include <string_view>

#include "agents/run_registry.h"

namespace app {

std::span<const std::string_view> reading_tools(ChatSurface surface);
std::span<const std::string_view> changing_tools(ChatSurface surface);
// Whether the chat's own page may call the tool in a read-only conversation.
bool may_page_read(std::string_view tool);

}  // namespace app
