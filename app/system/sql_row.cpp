/*
 * Converts a single database value into the type that the caller needs, and leaves the target
 * unchanged if the stored type doesn't fit.
 */
#include "system/sql_row.h"

#include <utility>

namespace app {

bool read_value(const SqlValue& value, std::string& to) {
    const auto* text = std::get_if<std::string>(&value);
    if (text) to = *text;
    return text;
}
bool read_value(const SqlValue& value, int64_t& to) {
    const auto* whole = std::get_if<int64_t>(&value);
    if (whole) to = *whole;
    return whole;
}
bool read_value(const SqlValue& value, double& to) {
    // Beyond 2^53 the nearest double may differ from the stored integer.
    if (const auto* whole = std::get_if<int64_t>(&value)) return to = double(*whole), true;
    const auto* number = std::get_if<double>(&value);
    if (number) to = *number;
    return number;
}
bool read_value(const SqlValue& value, uint32_t& to) {
    // Negative numbers and those above 4294967295 are refused, since the cast would wrap them:
    // 4294967296 would become 0.
    const auto* whole = std::get_if<int64_t>(&value);
    if (!whole || !std::in_range<uint32_t>(*whole)) return false;
    to = uint32_t(*whole);
    return true;
}
bool read_value(const SqlValue& value, bool& to) {
    int64_t whole = 0;
    if (!read_value(value, whole)) return false;
    to = whole != 0;
    return true;
}

}  // namespace app
