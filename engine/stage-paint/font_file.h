// Reads the tables of font files (ttf, otf, ttc). Every access is checked, so nothing outside the file is
// read, whatever the file says.
#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace stage {

// Big-endian numbers. Those outside the table read as 0; use `has` where that matters.
struct FontTable {
    std::span<const uint8_t> bytes;

    size_t size() const { return bytes.size(); }
    bool has(uint64_t at, uint64_t count) const { return at <= size() && count <= size() - at; }
    uint8_t u8(uint64_t at) const { return uint8_t(number(at, 1)); }
    uint16_t u16(uint64_t at) const { return uint16_t(number(at, 2)); }
    int16_t i16(uint64_t at) const { return int16_t(number(at, 2)); }
    uint32_t u24(uint64_t at) const { return number(at, 3); }
    uint32_t u32(uint64_t at) const { return number(at, 4); }
    // Returns as much of this part as exists.
    FontTable part(uint64_t at, uint64_t count = UINT64_MAX) const {
        if (at >= size()) return {};
        return {bytes.subspan(size_t(at), size_t(std::min<uint64_t>(count, size() - at)))};
    }

  private:
    uint32_t number(uint64_t at, int count) const {
        uint32_t value = 0;
        if (has(at, uint64_t(count)))
            for (int i = 0; i < count; ++i) value = value << 8 | bytes[size_t(at) + size_t(i)];
        return value;
    }
};

using FontTag = uint32_t;
constexpr FontTag font_tag(const char (&text)[5]) {
    FontTag tag = 0;
    for (int i = 0; i < 4; ++i) tag = tag << 8 | uint8_t(text[i]);
    return tag;
}
// The four characters of a tag for use in messages. Invisible ones become "?".
std::string font_tag_text(FontTag tag);

// One face in a file.
struct FontTables {
    struct Record {
        FontTag tag;
        uint32_t offset, length;  // from the start of the file
    };
    FontTable file;
    std::vector<Record> records;

    // Returns nothing if the table is missing or extends beyond the file.
    std::optional<FontTable> find(FontTag tag) const;
    // The first table that extends beyond the file.
    const Record* outside() const;
};

// Returns 0 if the file isn't a font, or is a collection whose list of faces is incomplete.
uint32_t font_face_count(std::span<const uint8_t> file);
// Returns nothing if there is no such face, or if the list of its tables extends beyond the file.
std::optional<FontTables> read_font_tables(std::span<const uint8_t> file, uint32_t face);

}  // namespace stage
