// Edits a single vertex of a path.
#pragma once

#include "stage-doc/edit/error.h"
#include "stage-doc/records/command_values.h"

namespace stage {

// Errors refer to `target`.
Result<PropValue, EditError> apply_vertex_edit(const VertexEdit& edit, const std::string& target,
                                               const PropValue& value);

}  // namespace stage
