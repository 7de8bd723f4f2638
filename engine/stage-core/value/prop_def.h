// Defines a property: its kind, default and limits. Also checks values against them.
#pragma once

#include <optional>
#include <span>

#include "stage-core/value/value.h"

namespace stage {

enum class PropUnit : uint8_t { None, Pixels, Degrees, Seconds, Ratio };

struct PropRange {
    double min = 0, max = 0;  // inclusive
    bool operator==(const PropRange&) const = default;
};

// A row in a table that is built once. Names, labels and choices must be literals.
struct PropDef {
    std::string_view name;  // such as position.x
    ValueKind kind = ValueKind::Number;
    PropUnit unit = PropUnit::None;
    PropValue default_value = {};
    std::optional<PropRange> range = {};  // only for numbers
    bool animatable = true;
    std::string_view label = {};
    std::span<const std::string_view> choices = {};  // for texts: if not empty, only these are allowed
};

struct ValueError {
    struct InvalidValue {
        std::string reason;
    };
    struct WrongKind {
        ValueKind expected, found;
    };
    struct NotFinite {};
    struct OutOfRange {
        double value, min, max;
    };
    struct ColorOutOfRange {
        Rgba components;
    };
    struct NotAChoice {
        std::string value;
        std::vector<std::string> choices;
    };

    std::string prop;
    std::variant<InvalidValue, WrongKind, NotFinite, OutOfRange, ColorOutOfRange, NotAChoice> what;
};
std::string fmt_value_error(const ValueError& error);

Result<void, std::string> check_prop_def(const PropDef& def);
Result<void, ValueError> check_prop_value(const PropDef& def, const PropValue& value);
Result<void, std::string> check_gradient_stops(std::span<const GradientStop> stops);
PropValue clamp_prop_value_to_def(PropValue value, const std::optional<PropRange>& range);

const PropDef* find_prop_def_in_list(std::span<const PropDef> defs, std::string_view name);

}  // namespace stage
