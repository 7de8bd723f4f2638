// Assigns IDs to new objects.
#pragma once

#include "stage-doc/edit/context.h"

namespace stage {

// Returns prefix-N with the document's next number. The error is the text to show.
Result<std::string, std::string> allocate_auto_id(Project& project, std::string_view prefix);

// Returns the next automatic ID that isn't used. If there are no numbers left, the error names `target`.
Result<std::string, EditError> new_auto_id(CommandContext& context, std::string_view prefix,
                                           std::string_view target = "next_id");
// Returns the given ID if it is allowed, or an automatic one if none is given.
Result<std::string, EditError> resolve_new_id(CommandContext& context,
                                              const std::optional<std::string>& given,
                                              std::string_view prefix);

}  // namespace stage
