// Records each call to a model, for the views that show costs.
#pragma once

#include "base/json/value.h"
#include "system/database.h"

namespace app {

// The record's members are named like the columns, without "job". Missing or invalid ones are stored as
// empty.
stage::Result<void, std::string> log_ai_call(Database& database, const stage::JsonValue& record);

}  // namespace app
