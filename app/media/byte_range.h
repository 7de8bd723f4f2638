// Which part of a file a request asks for.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace app {

struct ByteRange {
    uint64_t begin = 0, end = 0;  // the end isn't in it
    bool is_part = false;         // the request named a range
    bool operator==(const ByteRange&) const = default;
};
// Of a header like "bytes=0-99", or without one; none when there is no such part. Read leniently, as players
// write it; of several ranges the first counts.
std::optional<ByteRange> find_byte_range(std::optional<std::string_view> header, uint64_t size);

}  // namespace app
