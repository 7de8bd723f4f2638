/*
 * Makes and changes single rows and kinds for the tables. The functions that make a row all end in
 * `of_kind`, which takes the kind of the property from the type of its default. The others take a
 * row or kind by value and return it changed, so calls can be nested, as in `fixed(number(...))`.
 */
#include "stage-kinds/rows.h"

namespace stage::rows {

PropDef of_kind(std::string_view name, std::string_view label, PropValue value) {
    PropDef row;
    row.name = name;
    row.label = label;
    // Has to come before the move below, which may leave `value` empty.
    row.kind = value_kind(value);
    row.default_value = std::move(value);
    return row;
}

PropDef number(std::string_view name, std::string_view label, double value, PropUnit unit) {
    PropDef row = of_kind(name, label, value);
    row.unit = unit;
    return row;
}
PropDef number(std::string_view name, std::string_view label, double value, PropUnit unit, PropRange range) {
    PropDef row = number(name, label, value, unit);
    row.range = range;
    return row;
}
PropDef number(std::string_view name, std::string_view label, double value, PropUnit unit, double min,
               double max) {
    return number(name, label, value, unit, PropRange{min, max});
}

PropDef flag(std::string_view name, std::string_view label, bool value) {
    return of_kind(name, label, value);
}
PropDef color(std::string_view name, std::string_view label, std::string_view hex) {
    return of_kind(name, label, parse_color_hex(hex).value());
}
PropDef text(std::string_view name, std::string_view label, std::string_view value) {
    return of_kind(name, label, std::string(value));
}
PropDef choice(std::string_view name, std::string_view label, std::span<const std::string_view> choices) {
    // There has to be at least one choice, and the array behind the span has to outlive the row,
    // as those of `one_of` do.
    PropDef row = text(name, label, choices.front());
    row.choices = choices;
    return row;
}

PropDef fixed(PropDef row) {
    row.animatable = false;
    return row;
}
// Changes only the default. The kind stays as it was, so the new value has to be of the same type.
PropDef with_default(PropDef row, PropValue value) {
    row.default_value = std::move(value);
    return row;
}

PartKindDef not_offered(PartKindDef kind) {
    kind.offered = false;
    return kind;
}
std::vector<PartKindDef> placed(std::vector<PartKindDef> kinds, std::string_view list,
                                std::vector<std::string_view> layers) {
    for (PartKindDef& kind : kinds) {
        // Replaces what was there. `leaf` and `parent` leave the lists empty, and
        // `check_part_kind` refuses a kind that was never placed.
        kind.lists = {list};
        kind.layers = layers;
    }
    return kinds;
}

}  // namespace stage::rows
