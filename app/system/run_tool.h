// Programs that are run to their end for what they print.
#pragma once

#include <optional>

#include "base/process/process.h"

namespace app {

// `label` tells people what the program is for. The error is a text for them, with the last lines that it
// wrote.
stage::Result<std::string, std::string> run_tool_capture(stage::ChildCommand command, std::string_view label);
// The same with its error output, for programs that exit well when they failed.
stage::Result<stage::ChildRun, std::string> run_tool(stage::ChildCommand command, std::string_view label);

// Why a program wasn't started that another one was to start: `nice` and `env` tell it by their exit status.
std::optional<std::string> start_failure(const stage::ChildExit& exit);

// The last lines that say something, at most so many.
std::string last_lines(std::string_view text, int count);

}  // namespace app
