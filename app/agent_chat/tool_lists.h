// Which of the program's tools only look. Agents that may only read are told so when they are started.
#pragma once

#include <span>
#include <string_view>

#include "agents/run_registry.h"

namespace app {

std::span<const std::string_view> reading_tools(ChatSurface surface);
std::span<const std::string_view> changing_tools(ChatSurface surface);
// What the chat's own page may call in a conversation that only reads.
bool may_page_read(std::string_view tool);

}  // namespace app
