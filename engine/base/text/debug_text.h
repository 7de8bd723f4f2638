// How values appear in logs and error chains: names of variants with their fields, nested to any depth. The
// pretty form has one line for each field.
#pragma once

#include <initializer_list>
#include <span>
#include <string>
#include <string_view>

namespace stage {

struct DebugField {
    std::string_view name;
    std::string
        form;  // quoted(text), debug_number(x), std::to_string(n) or a nested form, pretty if this one is
};

// Returns Name { a: 1, b: 2 }, or only the name if there are no fields.
std::string debug_record(std::string_view name, std::initializer_list<DebugField> fields, bool pretty);
// Returns Name(form).
std::string debug_holder(std::string_view name, std::string_view form, bool pretty);
// Returns [a, b].
std::string debug_list(std::span<const std::string> forms, bool pretty);

}  // namespace stage
