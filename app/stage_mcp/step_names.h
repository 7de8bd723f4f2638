// Names the steps of agents in the history, which people read.
#pragma once

#include <string>

#include "base/json/value.h"

namespace app {

// Returns what these commands do, such as "불투명도 바꾸기 외 2개", or an empty text if they can't be read.
std::string step_name(const stage::JsonValue::Array& commands);

}  // namespace app
