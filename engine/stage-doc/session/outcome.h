// What an edit did, as tools, pages and the driver are told.
#pragma once

#include "base/json/value.h"
#include "stage-doc/session/session.h"

namespace stage {

// {"revision", "label", "changes", "curves"}; curves only where keys were edited.
JsonValue::Object edit_outcome_to_json(const EditOutcome& outcome);

}  // namespace stage
