// Reads batches of edit commands from text.
#pragma once

#include "stage-doc/command/command.h"
#include "stage-doc/file/file.h"

namespace stage {

// The error is a Syntax or a Field. The path of a Field leads to the faulty value, as in
// commands[0].keys[1].time.
Result<Request, LoadError> parse_command_request(std::string_view text);

}  // namespace stage
