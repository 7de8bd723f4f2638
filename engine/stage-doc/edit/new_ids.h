// IDs for what a command makes.
#pragma once

#include "stage-doc/edit/context.h"

namespace stage {

// prefix-N, with the next number of the document. The error is the text to show.
Result<std::string, std::string> allocate_auto_id(Project& project, std::string_view prefix);

// The next automatic ID that nothing has. When the numbers are used up, the error names `target`.
Result<std::string, EditError> new_auto_id(CommandContext& context, std::string_view prefix,
                                           std::string_view target = "next_id");
// The given ID when it may be used, or an automatic one.
Result<std::string, EditError> resolve_new_id(CommandContext& context,
                                              const std::optional<std::string>& given,
                                              std::string_view prefix);

}  // namespace stage
