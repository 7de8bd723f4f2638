// Reads numbers from the bytes of a file. Reading past the end returns zeros and sets `failed`, so parsers
// needn't check every number.
#pragma once

#include <cstdint>
#include <string_view>

namespace stage {

// Keeps a position in a view of bytes that it doesn't own, so the bytes must outlive it. Reads
// move the position, and nothing resets `failed_`, so one check after many reads is enough. A copy
// continues independently from the same position.
class ByteReader {
  public:
    explicit ByteReader(std::string_view bytes, bool big_endian = false)
        : bytes_(bytes), big_endian_(big_endian) {}

    // The bytes 01 02 give 513, or 258 if big-endian. `size` may be 8 at most. The position
    // advances even past the end.
    uint64_t number(size_t size) {
        uint64_t value = 0;
        for (size_t i = 0; i < size; ++i) {
            uint64_t byte = at_ < bytes_.size() ? uint8_t(bytes_[at_]) : 0;
            failed_ |= at_ >= bytes_.size();
            ++at_;
            value = big_endian_ ? value << 8 | byte : value | byte << 8 * i;
        }
        return value;
    }
    uint8_t u8() { return uint8_t(number(1)); }
    uint16_t u16() { return uint16_t(number(2)); }
    uint32_t u32() { return uint32_t(number(4)); }
    int32_t i32() { return int32_t(u32()); }

    std::string_view take(size_t size) {
        if (size > rest().size()) failed_ = true;
        // If too few bytes are left, returns those and stops at the end.
        std::string_view taken = rest().substr(0, size);
        at_ += taken.size();
        return taken;
    }
    void skip(size_t size) { take(size); }
    void seek(size_t at) {
        failed_ |= at > bytes_.size();
        at_ = at;
    }
    void set_big_endian(bool big_endian) { big_endian_ = big_endian; }

    // Limits the start because `seek` and `number` can leave the position past the end, where
    // substr would throw.
    std::string_view rest() const { return bytes_.substr(at_ < bytes_.size() ? at_ : bytes_.size()); }
    size_t at() const { return at_; }
    bool at_end() const { return at_ >= bytes_.size(); }
    bool failed() const { return failed_; }

  private:
    std::string_view bytes_;
    size_t at_ = 0;
    bool big_endian_, failed_ = false;
};

}  // namespace stage
