// The values that a motion module takes: models, agents and pages write their list in many forms, of which
// one is kept.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "composition/composition.h"

namespace app {

struct ParamsSchema {
    // Objects with `key`, `label`, `field_type`, perhaps `default_value`, `min`, `max`, `step`, `options`,
    // and whatever else their writer gave them.
    stage::JsonValue::Array fields = {};
    std::vector<std::string> notes = {};  // what was put right, in that order
};
SceneAnswer<ParamsSchema> validate_params_schema(const stage::JsonValue& schema);

// A number, or a text that people take for one: " +2.5 ".
std::optional<double> read_param_number(const stage::JsonValue& value);

}  // namespace app
