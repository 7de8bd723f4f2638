// Reports what an edit did to tools, pages and the driver.
#pragma once

#include "base/json/value.h"
#include "stage-doc/session/session.h"

namespace stage {

// {"revision", "label", "changes", "curves"}; curves only if keys were edited.
JsonValue::Object edit_outcome_to_json(const EditOutcome& outcome);

}  // namespace stage
