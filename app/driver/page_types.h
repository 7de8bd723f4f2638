// Describes the command table in TypeScript: what pages may call, with which arguments, and what is returned.
#pragma once

#include "command/command.h"

namespace app {

// Returns the text of ui/src/native/commands.ts. Fails if two records have the same name.
stage::Result<std::string, std::string> page_types(std::span<const CommandRow> commands);

}  // namespace app
