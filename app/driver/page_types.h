// The command table as TypeScript: what pages may call, with what, and what comes back.
#pragma once

#include "command/command.h"

namespace app {

// The text of ui/src/native/commands.ts. Fails when two records have one name.
stage::Result<std::string, std::string> page_types(std::span<const CommandRow> commands);

}  // namespace app
