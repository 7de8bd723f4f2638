// Files that contain a single JSON value.
#pragma once

#include "base/files.h"
#include "base/json/value.h"

namespace stage {

// Returns nothing if the file doesn't exist or contains something else.
inline std::optional<JsonValue> read_json_file_value(const std::string& path) {
    const auto text = read_file(path);
    auto value = text ? parse_json(*text) : fail(JsonFault());
    return value ? std::optional(*std::move(value)) : std::nullopt;
}

}  // namespace stage
