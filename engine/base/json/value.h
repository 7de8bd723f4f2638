// A JSON value in memory, for tools, settings and messages. Whole numbers and fractions are kept apart.
#pragma once

#include <concepts>
#include <variant>

#include "base/json/scan.h"
#include "base/json/write.h"
#include "base/lists/name_map.h"

namespace stage {

struct JsonValue {
    using Array = std::vector<JsonValue>;
    using Object = NameMap<JsonValue>;  // sorted by the bytes of their names

    // Negative whole numbers are int64_t, all others uint64_t.
    std::variant<std::nullptr_t, bool, uint64_t, int64_t, double, std::string, Array, Object> data;

    JsonValue() = default;
    JsonValue(std::nullptr_t) {}
    JsonValue(bool value) : data(value) {}
    JsonValue(std::integral auto value) {
        if (value < 0) {
            data = int64_t(value);
        } else {
            data = uint64_t(value);
        }
    }
    JsonValue(double value) : data(value) {}
    JsonValue(std::string value) : data(std::move(value)) {}
    JsonValue(std::string_view value) : data(std::string(value)) {}
    JsonValue(const char* value) : data(std::string(value)) {}
    JsonValue(Array value) : data(std::move(value)) {}
    JsonValue(Object value) : data(std::move(value)) {}

    bool operator==(const JsonValue&) const = default;

    // The value if it has that type, otherwise nullptr.
    template <class T>
    const T* get() const {
        return std::get_if<T>(&data);
    }
    template <class T>
    T* get() {
        return std::get_if<T>(&data);
    }
    // A member, or nullptr if there is none.
    const JsonValue* find(std::string_view name) const {
        const Object* object = get<Object>();
        return object ? object->get(name) : nullptr;
    }
    // Any number as a double.
    std::optional<double> number() const;
};

// If several members have the same name, the last one is kept.
JsonValue json_value(const JsonTree& tree, uint32_t node = 0);
Result<JsonValue, JsonFault> parse_json(std::string_view text);

void write_json(JsonWriter& out, const JsonValue& value);
std::string json_text(const JsonValue& value, JsonStyle style = {});

}  // namespace stage
