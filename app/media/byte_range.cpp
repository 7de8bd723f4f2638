/*
 * Splits the first range of the header at its dash and turns it into a half-open range. Without
 * the unit, the whole file is returned; numbers that can't be read fall back to defaults.
 */
#include "media/byte_range.h"

#include <algorithm>
#include <charconv>

#include "base/text/unicode.h"

namespace app {
namespace {

std::optional<uint64_t> read_offset(std::string_view text) {
    if (text.starts_with('+')) text.remove_prefix(1);
    uint64_t value = 0;
    const auto [end, error] = std::from_chars(text.begin(), text.end(), value);
    return error == std::errc() && end == text.end() ? std::optional(value) : std::nullopt;
}

}  // namespace

std::optional<ByteRange> find_byte_range(std::optional<std::string_view> header, uint64_t size) {
    constexpr std::string_view unit = "bytes=";
    if (!header || !header->starts_with(unit)) return ByteRange{0, size};
    std::string_view range = header->substr(unit.size());
    range = stage::trim_white_space(range.substr(0, range.find(',')));
    const size_t dash = range.find('-');
    const std::string_view first = range.substr(0, dash),
                           second = dash == range.npos ? "" : range.substr(dash + 1);
    const auto number = read_offset(second);
    ByteRange part = {0, size, true};
    if (first.empty()) {  // "bytes=-N" means the last N bytes
        // With 1000 bytes, "-200" begins at 800 and "-5000" at 0.
        part.begin = size - std::min(number.value_or(0), size);
    } else {
        part.begin = read_offset(first).value_or(0);
        // The header includes its last byte, so "0-99" ends at 100. Comparing first also prevents
        // an overflow.
        if (number && *number < size) part.end = *number + 1;
    }
    // Empty for a start beyond the file or a range such as "50-10".
    return part.begin < part.end ? std::optional(part) : std::nullopt;
}

}  // namespace app
