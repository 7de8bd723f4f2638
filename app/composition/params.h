// The list of values that a motion module takes. Models, agents and pages write it in many forms, and all are
// converted into one.
#pragma once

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

}  // namespace app
