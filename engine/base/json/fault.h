// The wording and location of errors in JSON texts.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "base/json/scan.h"

namespace stage {

struct JsonPlace {
    size_t line = 1, column = 0;
};
// The place after the first `end` bytes. Columns count bytes.
JsonPlace json_place(std::string_view text, size_t end);
// Returns "{} at line {} column {}".
std::string message_at(std::string_view message, JsonPlace place);

// What a node's value is called in messages: integer `5`, string "abc", map …
std::string json_found(const JsonTree& tree, uint32_t node);
// Returns `a`, `a` or `b`, or: one of `a`, `b`, `c`.
std::string json_names(std::span<const std::string_view> names);

std::string missing_field(std::string_view name);
std::string duplicate_field(std::string_view name);
std::string unknown_field(std::string_view name, std::span<const std::string_view> names);
std::string unknown_variant(std::string_view name, std::span<const std::string_view> names);
std::string invalid_type(std::string_view found, std::string_view expected);
std::string invalid_value(std::string_view found, std::string_view expected);
std::string invalid_length(size_t length, std::string_view expected);
// Returns "1 element", "2 elements" and so on.
std::string element_count(size_t count);

// The path from one node to another, such as artboards[0].layers[2].kind, or "." if they are the same.
std::string json_path(const JsonTree& tree, uint32_t node, uint32_t from = 0);

}  // namespace stage
