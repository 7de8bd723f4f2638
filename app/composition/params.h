// The list of values that a motion module takes. Models, agents and pages write it in many forms, and all are
// converted into one.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "composition/composition.h"

namespace app {

struct ParamsSchema {
    // Objects with `key`, `label` and `field_type`, optionally `default_value`, `min`, `max`, `step` and
    // `options`, and any other members that their author added.
    stage::JsonValue::Array fields = {};
    std::vector<std::string> notes = {};  // the corrections that were made, in order
};
SceneAnswer<ParamsSchema> validate_params_schema(const stage::JsonValue& schema);

// Reads a number, or a text that people would read as one, such as " +2.5 ".
std::optional<double> read_param_number(const stage::JsonValue& value);

// Reads a number, or true or false, that may be written as a text. Whole numbers stay whole.
std::optional<stage::JsonValue> to_number(const stage::JsonValue& value);
std::optional<stage::JsonValue> to_boolean(const stage::JsonValue& value);

// Whether style sheets may know the color, such as "#e11d48", "white" or "rgb(0 0 0 / 50%)".
bool is_color(std::string_view text);

// Returns a value for one of these fields in the type that the module expects.
SceneAnswer<stage::JsonValue> read_field_value(const stage::JsonValue& field, const stage::JsonValue& value);

}  // namespace app
