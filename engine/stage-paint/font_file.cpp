/*
 * Finds the tables of one face in a font file. read_font_tables compares the face with
 * font_face_count, goes to the face's table directory and copies its records. The range of a table
 * itself is checked later, by find or outside.
 */
#include "stage-paint/font_file.h"

namespace stage {

namespace {

constexpr size_t record_size = 16;

bool is_font(FontTag signature) {
    return signature == 0x00010000 || signature == font_tag("OTTO") || signature == font_tag("true");
}

}  // namespace

std::string font_tag_text(FontTag tag) {
    std::string text;
    for (int shift = 24; shift >= 0; shift -= 8) {
        const char letter = char(tag >> shift & 255);
        text += letter >= ' ' && letter <= '~' ? letter : '?';
    }
    return text;
}

std::optional<FontTable> FontTables::find(FontTag tag) const {
    const auto record = std::ranges::find(records, tag, &Record::tag);
    if (record == records.end() || !file.has(record->offset, record->length)) return {};
    return file.part(record->offset, record->length);
}

const FontTables::Record* FontTables::outside() const {
    const auto record =
        std::ranges::find_if(records, [&](const Record& r) { return !file.has(r.offset, r.length); });
    return record == records.end() ? nullptr : &*record;
}

uint32_t font_face_count(std::span<const uint8_t> bytes) {
    const FontTable file{bytes};
    if (file.u32(0) != font_tag("ttcf")) return is_font(file.u32(0)) ? 1 : 0;
    const uint32_t count = file.u32(8);
    // The list of faces starts at byte 12 with 4 bytes for each, so 3 faces need 24 bytes in the
    // file. Multiplying in 64 bits keeps a huge count from wrapping to a small size.
    return file.has(12, uint64_t(count) * 4) ? count : 0;
}

std::optional<FontTables> read_font_tables(std::span<const uint8_t> bytes, uint32_t face) {
    if (face >= font_face_count(bytes)) return {};
    const FontTable file{bytes};
    // A collection stores where each face starts; a plain font starts at byte 0.
    const uint64_t start = file.u32(0) == font_tag("ttcf") ? file.u32(12 + uint64_t(face) * 4) : 0;
    if (!file.has(start, 12) || !is_font(file.u32(start))) return {};
    const size_t count = file.u16(start + 4);
    if (!file.has(start + 12, count * record_size)) return {};

    FontTables tables{file, {}};
    tables.records.reserve(count);
    for (size_t i = 0; i < count; ++i) {
        const FontTable record = file.part(start + 12 + i * record_size);
        // The 4 bytes after the tag are a checksum, which isn't used.
        tables.records.push_back({record.u32(0), record.u32(8), record.u32(12)});
    }
    return tables;
}

}  // namespace stage
