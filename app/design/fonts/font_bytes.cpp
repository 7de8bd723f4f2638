/*
 * Finds a font in the catalogue or among the program's own and returns its bytes unpacked. For a
 * catalogue font, load_font reads the file, cuts the wanted face out of a collection and then
 * calls to_sfnt, which picks the way to unpack by the first four bytes. A bundled font comes
 * already unpacked from load_page_font. The collection and WOFF paths both gather a list of tables
 * and leave offsets and padding to join_tables.
 */
#include "design/fonts/font_bytes.h"

#include <fcntl.h>
#include <woff2/decode.h>
#include <zlib.h>

#include <algorithm>

#include "base/message.h"
#include "design/fonts/page_fonts.h"
#include "stage-paint/font_file.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr size_t max_unpacked = 256 << 20;
constexpr size_t record_size = 16, head_size = 12;

FontTable table_of(std::string_view bytes) {
    return {{reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()}};
}

// Writes the highest byte first, the byte order of font files: 0x00010000 becomes 00 01 00 00.
void append_u32(std::string& out, uint32_t value) {
    for (int shift = 24; shift >= 0; shift -= 8) out += char(value >> shift);
}

// Rounds up to a multiple of four: 5 becomes 8, and 8 stays 8.
size_t padded(size_t size) {
    return (size + 3) & ~size_t(3);
}

// Holds a view, so the string behind `bytes` must live until join_tables returns.
struct NewTable {
    FontTag tag;
    uint32_t checksum;
    std::string_view bytes;
};

// Builds a font file: `head`, the list of its tables, then the tables themselves.
std::string join_tables(std::string_view head, const std::vector<NewTable>& tables) {
    std::string font(head);
    size_t at = head_size + record_size * tables.size();
    for (const NewTable& table : tables) {
        // The length is written without padding, while the offset of the next table counts it.
        for (uint32_t value : {table.tag, table.checksum, uint32_t(at), uint32_t(table.bytes.size())}) {
            append_u32(font, value);
        }
        at += padded(table.bytes.size());
    }
    font.reserve(at);
    for (const NewTable& table : tables) {
        font += table.bytes;
        // The head and the list end on a multiple of four, so padding the whole font lands on the
        // offsets written above.
        font.resize(padded(font.size()));
    }
    return font;
}

}  // namespace

std::optional<std::string> extract_collection_face(std::string_view file, uint32_t index) {
    const FontTable all = table_of(file);
    if (file.size() < 4) return std::nullopt;
    // A file that isn't a collection counts as its own face 0, whatever it holds.
    if (all.u32(0) != font_tag("ttcf")) return index == 0 ? std::optional<std::string>(file) : std::nullopt;
    // Summed in 64 bits, so that a large index can't wrap around; index 1 gives place 16.
    const uint64_t place = 12 + 4 * uint64_t(index), at = all.u32(place);
    if (index >= all.u32(8) || !all.has(place, 4) || !all.has(at, head_size)) return std::nullopt;
    std::vector<NewTable> tables;
    size_t size = 0;
    for (uint64_t i = 0; i < all.u16(at + 4); ++i) {
        const uint64_t row = at + head_size + i * record_size;
        // Offsets count from the start of the collection, not of the face, because faces may share
        // tables.
        const uint64_t begin = all.u32(row + 8), length = all.u32(row + 12);
        if (!all.has(row, record_size) || !all.has(begin, length)) return std::nullopt;
        tables.push_back({all.u32(row), all.u32(row + 4), file.substr(begin, length)});
        // Without this limit, a small file that lists one large table many times would grow to gigabytes.
        if ((size += length) > file.size()) return std::nullopt;
    }
    // The old head still fits, because the new font has as many tables.
    return join_tables(file.substr(at, head_size), tables);
}

// ---- Web fonts

namespace {

using Unpacked = Result<std::string, std::string_view>;

Unpacked unpack_woff(std::string_view file) {
    constexpr size_t woff_head = 44, woff_record = 20;
    const FontTable all = table_of(file);
    const size_t count = all.u16(12);
    if (!all.has(woff_head, count * woff_record))
        return fail(std::string_view("the list of tables is cut off"));
    // Gets its full size now, because `tables` keeps views into these strings and a growing vector
    // would move them.
    std::vector<std::string> unpacked(count);
    std::vector<NewTable> tables;
    size_t size = 0;
    for (size_t i = 0; i < count; ++i) {
        const FontTable row = all.part(woff_head + i * woff_record);
        const uint32_t begin = row.u32(4), packed = row.u32(8), length = row.u32(12);
        // Equal lengths mean that the table is stored as it is; a packed length above the unpacked
        // one is invalid.
        if (!all.has(begin, packed) || packed > length) return fail(std::string_view("a table is cut off"));
        if ((size += length) > max_unpacked) return fail(std::string_view("it is too large"));
        std::string& bytes = unpacked[i] = file.substr(begin, packed);
        if (packed < length) {
            bytes.assign(length, 0);
            // uncompress reads the room from `got` and writes back the number of bytes, so a table
            // that comes out short is noticed.
            uLongf got = length;
            const int done = ::uncompress(reinterpret_cast<Bytef*>(bytes.data()), &got,
                                          reinterpret_cast<const Bytef*>(file.data()) + begin, packed);
            if (done != Z_OK || got != length) return fail(std::string_view("a table doesn't unpack"));
        }
        tables.push_back({row.u32(0), row.u32(16), bytes});
    }
    // The header tells readers how to search the list, using the largest power of two within its length.
    uint16_t power = 0;
    while (count >> (power + 1)) ++power;
    // With 10 tables, the power is 3, the range is 16 * 8 = 128, and 160 - 128 = 32 is left for
    // the last field.
    const uint16_t range = uint16_t(record_size << power);
    std::string head(file.substr(4, 4));
    append_u32(head, uint32_t(count) << 16 | range);
    append_u32(head, uint32_t(power) << 16 | uint16_t(count * record_size - range));
    return join_tables(head, tables);
}

Unpacked unpack_woff2(std::string_view file) {
    const auto* bytes = reinterpret_cast<const uint8_t*>(file.data());
    std::string font;
    woff2::WOFF2StringOut out(&font);
    out.SetMaxSize(max_unpacked);
    if (!woff2::ConvertWOFF2ToTTF(bytes, file.size(), &out)) return fail(std::string_view("it is damaged"));
    font.resize(out.Size());
    return font;
}

bool is_sfnt(std::string_view file) {
    // The first mark needs its length, because a C string would end at its leading zero byte.
    constexpr std::string_view marks[] = {std::string_view("\0\1\0\0", 4), "OTTO", "true", "ttcf"};
    return std::ranges::find(marks, file.substr(0, 4)) != std::end(marks);
}

}  // namespace

bool is_font_file(std::string_view bytes) {
    return is_sfnt(bytes) || bytes.starts_with("wOFF") || bytes.starts_with("wOF2");
}

DesignResult<std::string> to_sfnt(std::string file) {
    if (is_sfnt(file)) return file;
    const bool is_first = file.starts_with("wOFF");
    if (!is_first && !file.starts_with("wOF2")) {
        return fail(DesignError("invalid_font", "글꼴 파일(ttf · otf · ttc · woff · woff2)이 아닙니다."));
    }
    Unpacked font = is_first ? unpack_woff(file) : unpack_woff2(file);
    if (font) return *std::move(font);
    return fail(DesignError("invalid_font", fill("웹 글꼴을 풀지 못했습니다: {}", font.error())));
}

// ---- Fonts as they are named

DesignError unknown_font_error(std::string_view names) {
    return {"not_found", fill("글꼴 목록에 없는 글꼴입니다. design_fonts_list의 {}를 주세요.", names)};
}

DesignResult<std::string> read_font_file(const FontCatalogEntry& font) {
    const OpenFile file(::open(font.path.c_str(), O_RDONLY | O_CLOEXEC));
    if (!file) return fail(DesignError(last_file_error()));
    std::string bytes;
    bytes.reserve(size_t(TRY(file_info(file)).st_size));
    TRY(read_pieces(file, [&](std::string_view piece) { bytes += piece; }));
    return bytes;
}

namespace {

DesignResult<LoadedFont> load_catalog_font(const std::string& id, bool whole) {
    // Keeps the catalogue alive while `font` points into it.
    const FontCatalogPtr catalog = font_catalog();
    const FontCatalogEntry* font = find_catalog_font(*catalog, id);
    if (!font) return fail(unknown_font_error("id"));
    std::string bytes = TRY(read_font_file(*font));
    LoadedFont loaded = {fs::path(font->path).filename(), std::move(bytes), font->index};
    if (whole) return loaded;
    // The extracted face gets index 0, as the one face of its file. If it can't be extracted, the
    // whole file goes back with the original index.
    if (auto face = extract_collection_face(loaded.bytes, font->index))
        return LoadedFont{loaded.file_name, *face};
    return loaded;
}

}  // namespace

DesignResult<LoadedFont> load_font(const FontSource& source, bool whole) {
    // Equal means that both or neither are given.
    if (source.font_id.has_value() == source.bundled.has_value()) {
        return fail(DesignError("bad_args", "fontId와 bundled 중 하나만 주세요."));
    }
    if (source.bundled) {
        const std::string& path = *source.bundled;
        const auto font = TRY(load_page_font(path));
        // google-fonts/a.woff2 gives the name a.woff2, though the bytes are unpacked by now.
        return LoadedFont{path.substr(path.rfind('/') + 1), *font};
    }
    LoadedFont font = TRY(load_catalog_font(*source.font_id, whole));
    font.bytes = TRY(to_sfnt(std::move(font.bytes)));
    return font;
}

}  // namespace app
