// Reads values of modules, which models, agents and pages write in many forms.
#pragma once

#include <optional>
#include <string>

#include "composition/composition.h"

namespace app {

// Reads a number, or a text that people would read as one, such as " +2.5 ".
std::optional<double> read_param_number(const stage::JsonValue& value);

// Reads a number, or true or false, that may be written as a text. Whole numbers stay whole.
std::optional<stage::JsonValue> to_number(const stage::JsonValue& value);
std::optional<stage::JsonValue> to_boolean(const stage::JsonValue& value);

std::optional<std::string> text_of(const stage::JsonValue& value);  // a text or a number
// Joins a list into one text with a line for each element.
std::optional<std::string> joined_lines(const stage::JsonValue& value);

bool is_hex_color(std::string_view text);
// Whether style sheets may know the color, such as "#e11d48", "white" or "rgb(0 0 0 / 50%)".
bool is_color(std::string_view text);

// Returns a value for one of these fields in the type that the module expects.
SceneAnswer<stage::JsonValue> read_field_value(const stage::JsonValue& field, const stage::JsonValue& value);

}  // namespace app
