// How errors of values and keys appear in logs and error chains.
#pragma once

#include "stage-core/value/key.h"
#include "stage-core/value/prop_def.h"

namespace stage {

// Returns "Number", for example.
std::string_view fmt_value_kind(ValueKind kind);
// Returns NotAscending { index: 2, time: 1.5, previous: 2.0 }, for example.
std::string debug_key_error(const KeyError& error, bool pretty);
std::string debug_value_error(const ValueError& error, bool pretty);

}  // namespace stage
