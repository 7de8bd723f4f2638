// Reads random scenes, modules and lists of values, which projects, models and agents may write.
#include <cstdlib>

#include "base/json/member.h"
#include "composition/motion.h"
#include "composition/params.h"

using namespace app;
using stage::JsonValue;

namespace {

void require(bool holds) {
    if (!holds) std::abort();
}

// Checks that a corrected list is accepted without further corrections. Lists only, since names in an object
// may have white space around them.
void read_schema(const JsonValue& schema) {
    const auto first = validate_params_schema(schema);
    if (!first || !schema.get<JsonValue::Array>()) return;
    const auto second = validate_params_schema(first->fields);
    require(second && second->fields == first->fields && second->notes.empty());
}

void read_motion(const JsonValue& value) {
    const JsonValue &field = stage::json_at(value, {"field"}), &key = stage::json_at(value, {"key"}),
                    &channels = stage::json_at(value, {"channels"});
    (void)validate_motion_channel_keys(field, key);
    JsonValue module = stage::json_at(value, {"module"});
    if (auto* members = module.get<JsonValue::Object>()) (void)validate_motion_channels(*members, channels);
    JsonValue clip = value;
    for (const JsonValue* known : {static_cast<const JsonValue*>(&module), {}}) {
        (void)normalize_node_motion_channels(clip, channels, known);
        reset_node_override_params(clip, known);
    }
    if (auto* members = clip.get<JsonValue::Object>()) carry_over_node_overrides(*members, value);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const auto value = stage::parse_json({reinterpret_cast<const char*>(data), size});
    if (!value) return 0;
    (void)check_composition(*value);
    read_schema(*value);
    read_schema(stage::json_at(*value, {"params_schema"}));
    read_motion(*value);
    return 0;
}
