// Turns the bytes of a fuzzer's input into choices. After the last byte, the first option is always chosen.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

namespace stage {

class Choices {
  public:
    Choices(const uint8_t* data, size_t size) : data_(data), end_(data + size) {}

    size_t below(size_t end) {
        if (end < 2) return 0;
        size_t value = next();
        if (end > 256) value = value << 8 | next();
        return value % end;
    }
    // Always false after the last byte, so that every document ends.
    bool one_in(size_t n) { return data_ != end_ && below(n) == n - 1; }
    double unit() { return double(below(257)) / 256; }

    template <class List>
    auto& any(const List& list) {
        return list[below(std::size(list))];
    }

  private:
    uint8_t next() { return data_ == end_ ? 0 : *data_++; }

    const uint8_t* data_;
    const uint8_t* end_;
};

}  // namespace stage
