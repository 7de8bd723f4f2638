// Slots mark where modules will come. Whatever takes a slot's place is laid out in its bounds.
#pragma once

#include "composition/composition.h"

namespace app {

// Users move clips by their `transform`. Returns the clip with `gizmo_bounds` for the place where it is seen
// now.
stage::JsonValue with_seen_bounds(const stage::JsonValue& composition, stage::JsonValue clip);

// Completes the arguments of an edit to a clip (`ClipEdit`) if they give it `gizmo_bounds`, or turn a slot
// into a module.
stage::JsonValue settle_bounds(const stage::JsonValue& composition, stage::JsonValue args);

}  // namespace app
