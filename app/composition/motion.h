// How the values of motion modules are animated, by curves of the module or of a single clip.
#pragma once

#include "composition/composition.h"

namespace app {

// Returns a key in the form in which it is stored. `field` describes its value in the module's
// `params_schema`.
SceneAnswer<stage::JsonValue> validate_motion_channel_keys(const stage::JsonValue& field,
                                                           const stage::JsonValue& key);

// Stores channels for all values of a module as the module's own curves. Changes nothing if it fails.
SceneAnswer<void> validate_motion_channels(stage::JsonValue::Object& module,
                                           const stage::JsonValue& channels);
// Stores channels for some of the values as curves of a clip. They replace the curves that its `params` have
// for these values.
SceneAnswer<void> normalize_node_motion_channels(stage::JsonValue& params, const stage::JsonValue& channels,
                                                 const stage::JsonValue* module);

// Returns whether a value follows keys, of the clip or else of its module. Then a single value for the whole
// clip is never seen.
bool has_value_keys(const stage::JsonValue& params, const stage::JsonValue& module, std::string_view key);

// Besides the values of its module, the `params` of a clip hold values of single elements ("el_d3__color"),
// curves, and marks of the editor. Returns whether the name is that of an element's value.
bool is_element_value(std::string_view name);
// Replaces the clip's own values with the defaults of the module.
void reset_node_override_params(stage::JsonValue& params, const stage::JsonValue* module);
// Takes the own values over from the clip that is replaced, if it has the same module, so that the user's
// settings stay.
void carry_over_node_overrides(stage::JsonValue::Object& clip, const stage::JsonValue& old);

}  // namespace app
