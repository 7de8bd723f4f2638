// Reads the columns of a row as the types that they must have.
#pragma once

#include <optional>

#include "system/database.h"

namespace app {

// Reads a value of exactly this type, though a fraction may be stored as an integer. Only optional values
// accept NULL.
bool read_value(const SqlValue& value, std::string& to);
bool read_value(const SqlValue& value, int64_t& to);
bool read_value(const SqlValue& value, double& to);
bool read_value(const SqlValue& value, uint32_t& to);
bool read_value(const SqlValue& value, bool& to);  // stored as a number
template <class T>
bool read_value(const SqlValue& value, std::optional<T>& to) {
    if (!std::holds_alternative<std::monostate>(value)) return read_value(value, to.emplace());
    to.reset();
    return true;
}

// Reads the first columns of a row in order. Returns false at the first one with another type.
template <class... T>
bool read_columns(const SqlRow& row, T&... to) {
    size_t index = 0;
    return (read_value(row[index++], to) && ...);
}

}  // namespace app
