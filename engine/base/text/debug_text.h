// The forms of values in logs and cause chains: names of variants with their fields, nested to any depth. The
// pretty form puts each field on a line of its own.
#pragma once

#include <initializer_list>
#include <span>
#include <string>
#include <string_view>

namespace stage {

struct DebugField {
    std::string_view name;
    std::string
        form;  // quoted(text), debug_number(x), std::to_string(n), or another form of the same prettiness
};

// Name { a: 1, b: 2 }, or the name alone.
std::string debug_record(std::string_view name, std::initializer_list<DebugField> fields, bool pretty);
// Name(form)
std::string debug_holder(std::string_view name, std::string_view form, bool pretty);
// [a, b]
std::string debug_list(std::span<const std::string> forms, bool pretty);

}  // namespace stage
