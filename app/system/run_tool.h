// Runs programs to their end and returns what they print.
#pragma once

#include <optional>

#include "base/process/process.h"

namespace app {

// `label` tells people what the program is for. The error is a text for them and includes the last lines that
// the program wrote.
stage::Result<std::string, std::string> run_tool_capture(stage::ChildCommand command, std::string_view label);
// Also returns the error output, for programs that report success even if they failed.
stage::Result<stage::ChildRun, std::string> run_tool(stage::ChildCommand command, std::string_view label);

// Returns why `nice` or `env` couldn't start the program given to them, which they tell by their exit status.
std::optional<std::string> start_failure(const stage::ChildExit& exit);

// Returns up to `count` lines from the end, without empty ones.
std::string last_lines(std::string_view text, int count);

}  // namespace app
