// Describes the user's agents for other agents.
#pragma once

#include "base/json/value.h"

namespace app {

// Contains no e-mail addresses or folders. Returns an empty object if the accounts can't be read.
stage::JsonValue account_pool_report();

}  // namespace app
