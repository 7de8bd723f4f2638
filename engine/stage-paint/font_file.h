// The tables of font files (ttf, otf, ttc), read with bounds: whatever a file says, nothing outside of it is
// touched.
#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace stage {

// Big-endian numbers. Those that don't lie inside are 0: ask `has` where it matters.
struct FontTable {
    std::span<const uint8_t> bytes;

    size_t size() const { return bytes.size(); }
    bool has(uint64_t at, uint64_t count) const { return at <= size() && count <= size() - at; }
    uint8_t u8(uint64_t at) const { return uint8_t(number(at, 1)); }
    uint16_t u16(uint64_t at) const { return uint16_t(number(at, 2)); }
    int16_t i16(uint64_t at) const { return int16_t(number(at, 2)); }
    uint32_t u24(uint64_t at) const { return number(at, 3); }
    uint32_t u32(uint64_t at) const { return number(at, 4); }
    // As much of that part as there is.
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
// Four characters. Those that can't be seen become "?", as they go into messages.
std::string font_tag_text(FontTag tag);

// One face of a file.
struct FontTables {
    struct Record {
        FontTag tag;
        uint32_t offset, length;  // from the start of the file
    };
    FontTable file;
    std::vector<Record> records;

    // Nothing when the table is missing or doesn't end inside the file.
    std::optional<FontTable> find(FontTag tag) const;
    // The first table that doesn't end inside the file.
    const Record* outside() const;
};

// 0 when the file isn't a font, or is a collection whose list of faces is cut off.
uint32_t font_face_count(std::span<const uint8_t> file);
// Nothing when the file has no such face, or the list of its tables doesn't lie inside the file.
std::optional<FontTables> read_font_tables(std::span<const uint8_t> file, uint32_t face);

}  // namespace stage
