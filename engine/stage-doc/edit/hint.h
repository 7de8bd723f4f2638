// Suggests what an agent can do about a refused edit.
#pragma once

#include "stage-doc/edit/error.h"

namespace stage {

std::string_view edit_error_hint(const EditError& error);

}  // namespace stage
