// The user's agents, as other agents may know them.
#pragma once

#include "base/json/value.h"

namespace app {

// Without e-mail addresses and folders; an empty object when the accounts can't be read.
stage::JsonValue account_pool_report();

}  // namespace app
