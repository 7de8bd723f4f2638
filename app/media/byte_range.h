// Finds which part of a file a request asks for.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace app {

struct ByteRange {
    uint64_t begin = 0, end = 0;  // the end is excluded
    bool is_part = false;         // whether the request named a range
    bool operator==(const ByteRange&) const = default;
};
// `header` looks like "bytes=0-99". Returns nothing if the file has no such part. Accepts loosely written
// headers, as players send them, and uses only the first of several ranges.
std::optional<ByteRange> find_byte_range(std::optional<std::string_view> header, uint64_t size);

}  // namespace app
