// The values of a row, each as the type that it has to have.
#pragma once

#include <optional>

#include "system/database.h"

namespace app {

// A value of just that type, where a whole number may stand for a fraction. Only an optional takes NULL.
bool read_value(const SqlValue& value, std::string& to);
bool read_value(const SqlValue& value, int64_t& to);
bool read_value(const SqlValue& value, double& to);
bool read_value(const SqlValue& value, uint32_t& to);
bool read_value(const SqlValue& value, bool& to);  // a number
template <class T>
bool read_value(const SqlValue& value, std::optional<T>& to) {
    if (!std::holds_alternative<std::monostate>(value)) return read_value(value, to.emplace());
    to.reset();
    return true;
}

// The first columns of a row, in their order. False at the first that is another type's.
template <class... T>
bool read_columns(const SqlRow& row, T&... to) {
    size_t index = 0;
    return (read_value(row[index++], to) && ...);
}

}  // namespace app
