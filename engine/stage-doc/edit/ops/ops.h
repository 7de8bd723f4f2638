// Carries out an operation. Each record in Command has such a function in a file of this folder:
//
//     template <>
//     EditResult run_command(CommandContext& context, const command::AddFont& command) {…}
//
// If one is missing, the linker names it.
#pragma once

#include "stage-doc/edit/context.h"

namespace stage {

template <class Record>
EditResult run_command(CommandContext& context, const Record& command);

}  // namespace stage
