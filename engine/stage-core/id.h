// IDs of scenes, artboards, layers, media and parts.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "base/result.h"

namespace stage {

struct IdError {
    enum Kind { Empty, TooLong, BadChar };
    Kind kind;
    std::string id;
    bool operator==(const IdError&) const = default;
};
std::string fmt_id_error(const IdError& error);

constexpr size_t max_id_length = 64;

// Accepts a-z, 0-9, "_" and "-", and at least one character. Returns the text unchanged.
Result<std::string, IdError> check_id(std::string id);

// Whether the ID looks like those that the program assigns itself, such as layer-12.
bool is_auto_id(std::string_view id);

}  // namespace stage
