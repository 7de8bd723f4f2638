// Each call of a model leaves a row, for the views that show what work has cost.
#pragma once

#include "base/json/value.h"
#include "system/database.h"

namespace app {

// The names of the row's columns, but for "job". What is missing or of another type counts as empty.
stage::Result<void, std::string> log_ai_call(Database& database, const stage::JsonValue& record);

}  // namespace app
