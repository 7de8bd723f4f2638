// How the values of motion modules move: the curves of a module, and what a clip keeps of its own.
#pragma once

#include "composition/composition.h"

namespace app {

// One key of a channel in its lasting form. `field` is its value in the module's `params_schema`.
SceneAnswer<stage::JsonValue> validate_motion_channel_keys(const stage::JsonValue& field,
                                                           const stage::JsonValue& key);

// The channels of all values that a module takes, as its own curves. On failure nothing changes.
SceneAnswer<void> validate_motion_channels(stage::JsonValue::Object& module,
                                           const stage::JsonValue& channels);
// Some of them, as curves of a clip: they take the place of those that its `params` have for the same values.
SceneAnswer<void> normalize_node_motion_channels(stage::JsonValue& params, const stage::JsonValue& channels,
                                                 const stage::JsonValue* module);

// Beside the values of its module, a clip's `params` have such of single elements ("el_d3__color"), and
// curves and marks of the editor.
bool is_element_value(std::string_view name);
// These give it the module's.
void reset_node_override_params(stage::JsonValue& params, const stage::JsonValue* module);
// Those of the clip that it replaces, if that has the same module: what the user set stays.
void carry_over_node_overrides(stage::JsonValue::Object& clip, const stage::JsonValue& old);

}  // namespace app
