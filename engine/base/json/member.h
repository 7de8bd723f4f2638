// Reads members of JSON from elsewhere, where any of them may be missing or have another type.
#pragma once

#include <initializer_list>

#include "base/json/value.h"

namespace stage {

using JsonPath = std::initializer_list<std::string_view>;

// The value at the end of a path, or null if there is none.
inline const JsonValue& json_at(const JsonValue& value, JsonPath path) {
    static const JsonValue none;
    const JsonValue* at = &value;
    for (std::string_view name : path) {
        if (!(at = at->find(name))) return none;
    }
    return *at;
}

// The value at the end of a path if it has that type, otherwise nullptr.
template <class T>
const T* json_at(const JsonValue& value, JsonPath path) {
    return json_at(value, path).get<T>();
}

inline std::string_view text_at(const JsonValue& value, JsonPath path, std::string_view otherwise = {}) {
    const auto* text = json_at<std::string>(value, path);
    return text ? std::string_view(*text) : otherwise;
}

// A whole number that fits a signed integer.
inline int64_t whole_at(const JsonValue& value, JsonPath path, int64_t otherwise = 0) {
    const JsonValue& number = json_at(value, path);
    if (const auto* negative = number.get<int64_t>()) return *negative;
    const auto* positive = number.get<uint64_t>();
    return positive && *positive <= uint64_t(INT64_MAX) ? int64_t(*positive) : otherwise;
}

inline bool flag_at(const JsonValue& value, JsonPath path) {
    return json_at(value, path) == JsonValue(true);
}

// An empty list if there is none.
inline const JsonValue::Array& list_at(const JsonValue& value, JsonPath path) {
    static const JsonValue::Array none;
    const auto* list = json_at<JsonValue::Array>(value, path);
    return list ? *list : none;
}

// The texts in a list; other elements are left out.
inline std::vector<std::string> texts_at(const JsonValue& value, JsonPath path) {
    std::vector<std::string> texts;
    for (const JsonValue& element : list_at(value, path)) {
        if (const auto* text = element.get<std::string>()) texts.push_back(*text);
    }
    return texts;
}

}  // namespace stage
