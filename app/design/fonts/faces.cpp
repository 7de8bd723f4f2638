// Reads the faces of a font file. Only the tables that describe them are read, never the glyphs, since
// collections can have hundreds of megabytes.
#include <fcntl.h>
#include <unicode/unistr.h>
#include <unistd.h>

#include <algorithm>

#include "base/sha256.h"
#include "base/text/unicode.h"
#include "design/fonts/catalog.h"
#include "files/open_file.h"
#include "stage-paint/font_file.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

// Bounds both the number of faces and the first read of a file: 12 + 4 * 1024 = 4108 bytes hold
// the header and the offsets of that many faces.
constexpr uint32_t max_faces = 1024;
constexpr uint32_t max_table = 4 << 20;  // the longest lists of names have about 100 KB

// Owns the bytes that its tables look at, so a part must outlive each table taken from it. Moving
// it can also move the bytes, as short strings are stored inside the object.
struct FontPart {
    std::string bytes;
    FontTable table() const { return {{reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()}}; }
};

// Reads up to `size` bytes, fewer at the end of the file.
FontPart read_part(const OpenFile& file, uint64_t at, size_t size) {
    FontPart part = {std::string(size, 0)};
    // Offsets are absolute and no file position is changed, so reads can come in any order. An
    // error gives -1, which becomes an empty part just like a read past the end.
    const ssize_t got = ::pread(file.number(), part.bytes.data(), size, off_t(at));
    part.bytes.resize(size_t(std::max<ssize_t>(got, 0)));
    return part;
}

// ---- Names

constexpr uint16_t windows = 3, mac = 1, unicode = 0;

struct NameRecord {
    uint16_t platform, encoding, language, id;
    std::optional<std::string_view> bytes;  // empty if it isn't within the table
};

// Reads big-endian UTF-16. An odd byte at the end is ignored.
std::string utf16_text(std::string_view bytes) {
    std::string text;
    // The casts to unsigned matter where char is signed: a byte such as 0xff would otherwise turn
    // negative and spoil the upper bits.
    const auto unit = [&](size_t at) { return char32_t(uint8_t(bytes[at]) << 8 | uint8_t(bytes[at + 1])); };
    for (size_t at = 0; at + 1 < bytes.size(); at += 2) {
        char32_t c = unit(at);
        const bool is_pair =
            c >= 0xd800 && c < 0xdc00 && at + 3 < bytes.size() && (unit(at + 2) & 0xfc00) == 0xdc00;
        // D83D DE00 gives 0x10000 + 0xf400 + 0x200 = 0x1f600. Reading the second half also
        // advances `at`, so the loop goes on after the pair.
        if (is_pair) c = 0x10000 + ((c & 0x3ff) << 10) + (unit(at += 2) & 0x3ff);
        // Half of a pair on its own isn't a character and can't be written as UTF-8, so it is
        // replaced.
        append_char(text, c >= 0xd800 && c < 0xe000 ? U'\ufffd' : c);
    }
    return text;
}

// Encodings that aren't handled give an empty text, which lets find() go on to the next record.
std::string name_text(const NameRecord& record) {
    const std::string_view bytes = record.bytes.value_or("");
    const bool is_wide = record.platform == unicode ||
                         (record.platform == windows && (record.encoding <= 1 || record.encoding == 10));
    if (is_wide) return utf16_text(bytes);
    std::string text;
    if (record.platform == mac && record.encoding == 0) {
        icu::UnicodeString(bytes.data(), int32_t(bytes.size()), "macintosh").toUTF8String(text);
    }
    return text;
}

class FontNames {
  public:
    // The table is taken from the member and not from the parameter, because the records keep
    // views into these bytes. For the same reason the class can't be copied.
    explicit FontNames(FontPart part) : part_(std::move(part)) {
        const FontTable table = part_.table();
        const uint64_t texts = table.u16(4);
        // Records of 12 bytes follow a header of 6, so the third starts at 30. The second
        // condition stops a count that promises more records than the table holds.
        for (int i = 0; i < table.u16(2) && table.has(6 + 12 * i, 12); ++i) {
            const FontTable row = table.part(6 + 12 * i);
            const uint64_t at = texts + row.u16(10), size = row.u16(8);
            NameRecord record = {row.u16(0), row.u16(2), row.u16(4), row.u16(6), {}};
            // The position counts from the start of the text area. A record that points outside
            // the table is kept without bytes, because family_record() also depends on which
            // record is first.
            if (table.has(at, size)) record.bytes = std::string_view(part_.bytes).substr(at, size);
            records_.push_back(record);
        }
    }
    FontNames(const FontNames&) = delete;

    // Returns the English name, or else any.
    std::optional<std::string> find(uint16_t id) const {
        // The first round accepts only English names and the second accepts any language, each in
        // the order of the file.
        for (bool any : {false, true}) {
            for (const NameRecord& record : records_) {
                const bool is_english = (record.platform == windows && record.language == 0x409) ||
                                        (record.platform == mac && record.language == 0);
                if (record.id != id || !record.bytes || !(any || is_english)) continue;
                std::string text = name_text(record);
                if (!is_all_white_space(text)) return text;
            }
        }
        return std::nullopt;
    }

    // Prefers the name of the whole family to the one that only covers the four usual styles.
    std::string family() const {
        // A light face may call itself "Example Light" in name 1 and "Example" in name 16. Taking
        // 16 first lists it together with the rest of its family.
        for (uint16_t id : {16, 1}) {
            const NameRecord* record = family_record(id);
            if (record && record->bytes) return name_text(*record);
        }
        return "";
    }

    std::optional<std::string> korean_family() const {
        for (uint16_t id : {16, 1}) {
            for (const NameRecord& record : records_) {
                const bool is_korean = (record.platform == windows && record.language == 0x412) ||
                                       (record.platform == mac && record.language == 23);
                if (record.id != id || !is_korean || !record.bytes) continue;
                std::string text = name_text(record);
                if (!is_all_white_space(text)) return text;
            }
        }
        return std::nullopt;
    }

  private:
    const NameRecord* family_record(uint16_t id) const {
        // The language is compared without the platform, so 0 matches Macintosh English as well as
        // records of the Unicode platform. After that only the very first record is considered,
        // and only if it has the right ID.
        for (uint16_t language : {0x409, 0}) {
            const auto is_it = [&](const NameRecord& record) {
                return record.id == id && record.language == language;
            };
            const auto at = std::ranges::find_if(records_, is_it);
            if (at != records_.end()) return &*at;
        }
        return !records_.empty() && records_[0].id == id ? &records_[0] : nullptr;
    }

    FontPart part_;
    std::vector<NameRecord> records_;
};

// ---- One face

struct FaceFile {
    // Only a reference, so the open file must outlive the face.
    const OpenFile& file;
    FontPart directory;  // 12 bytes of header, then 16 for each table

    std::optional<std::pair<uint32_t, uint32_t>> find(FontTag tag) const {
        const FontTable table = directory.table();
        for (uint64_t at = 12; table.has(at, 16); at += 16) {
            // A directory row holds tag, checksum, offset and length, 4 bytes each. Offsets count
            // from the start of the file, even inside a collection, so read() can use them as they
            // are.
            if (table.u32(at) == tag) return std::pair(table.u32(at + 8), table.u32(at + 12));
        }
        return std::nullopt;
    }
    bool has(FontTag tag) const { return find(tag).has_value(); }
    FontPart read(FontTag tag) const {
        const auto place = find(tag);
        // A missing table and an empty one look the same to the caller, and a very long one is cut
        // off at the limit.
        return place ? read_part(file, place->first, std::min(place->second, max_table)) : FontPart();
    }
};

// Tells whether the font can be searched for Unicode characters.
bool has_unicode_map(const FaceFile& face) {
    const auto place = face.find(font_tag("cmap"));
    if (!place) return false;
    constexpr size_t max_maps = 64;
    // Reads just the list of maps, at most 4 + 8 * 64 = 516 bytes, and none of the maps
    // themselves, which can be large.
    const FontPart head = read_part(face.file, place->first, 4 + 8 * max_maps);
    const FontTable maps = head.table();
    for (size_t i = 0; i < std::min<size_t>(maps.u16(2), max_maps); ++i) {
        const FontTable map = maps.part(4 + 8 * i);
        const uint16_t platform = map.u16(0), encoding = map.u16(2);
        // Windows encoding 1 covers the basic plane and 10 all of Unicode. A font that only has a
        // Windows symbol map, encoding 0, doesn't pass.
        if (platform == unicode || (platform == windows && (encoding == 1 || encoding == 10))) return true;
    }
    return false;
}

// Converts a signed 16.16 number: 0x00018000 is 1.5, and 0xffff0000 is -1 thanks to the signed
// cast.
float fixed(const FontTable& table, uint64_t at) {
    return float(int32_t(table.u32(at))) / 65536.f;
}

void read_look(const FaceFile& face, FontCatalogEntry& font) {
    // Indexed by the width class, which runs from 1 to 9 with 5 as normal. Entry 0 repeats the
    // narrowest width, and classes above 9 count as 9.
    constexpr float widths[] = {0.5f, 0.5f, 0.625f, 0.75f, 0.875f, 1, 1.125f, 1.25f, 1.5f, 2};
    const FontPart os2 = face.read(font_tag("OS/2")), head = face.read(font_tag("head"));
    // The shortest version of this table has 78 bytes, which covers the fields read here.
    if (const FontTable table = os2.table(); table.size() >= 78) {
        font.weight = table.u16(4);
        font.stretch = widths[std::min<uint16_t>(table.u16(6), 9)];
        const uint16_t style = table.u16(62);
        // Shifting binds tighter than &, so this tests bit 9. Italic wins if both bits are set.
        font.slant = style & 1 ? "italic" : style & 1 << 9 ? "oblique" : "normal";
    } else if (const FontTable table = head.table(); table.size() >= 54) {
        // Without a usable OS/2 table only bold and italic are known, from bits 0 and 1 of this
        // field, and the stretch keeps its default of 1.
        const uint16_t style = table.u16(44);
        font.weight = style & 1 ? 700 : 400;
        font.slant = style & 2 ? "italic" : "normal";
    }
    font.italic = font.slant != "normal";
}

void read_axes(const FaceFile& face, const FontNames& names, FontCatalogEntry& font) {
    const FontPart part = face.read(font_tag("fvar"));
    const FontTable table = part.table();
    const uint64_t at = table.u16(4), count = table.u16(8), styles = table.u16(12), size = table.u16(14);
    constexpr uint64_t axis_size = 20;
    // Checks the whole list of axes at once. After this, font.axes gets exactly `count` entries,
    // which the loop over the instances relies on.
    if (table.size() < 16 || at == 0 || !table.has(at, count * axis_size)) return;
    for (uint64_t i = 0; i < count; ++i) {
        const FontTable axis = table.part(at + i * axis_size);
        const std::string tag = to_utf8(std::string_view(part.bytes).substr(at + i * axis_size, 4));
        // The file stores minimum, default and maximum, while the struct has the default last,
        // hence the offsets 4, 12 and 8.
        font.axes.push_back({std::string(trim_white_space_end(tag)), names.find(axis.u16(18)), fixed(axis, 4),
                             fixed(axis, 12), fixed(axis, 8), bool(axis.u16(16) & 1)});
    }
    // An instance has 4 bytes of name and flags, then 4 for each axis, and may end with 2 for a
    // PostScript name. With two axes that is 12 bytes, or 14 with the name, which then starts at
    // 12.
    const uint64_t first = at + count * axis_size, with_name = 6 + 4 * count;
    if (size < 4 + 4 * count || !table.has(first, styles * size)) return;
    for (uint64_t i = 0; i < styles; ++i) {
        const FontTable row = table.part(first + i * size, size);
        auto name = names.find(row.u16(0));
        // An instance without a readable name is left out, but the face and its other instances
        // stay.
        if (!name) continue;
        CatalogInstance instance = {*std::move(name), {}, {}};
        for (uint64_t axis = 0; axis < count; ++axis) {
            instance.coordinates.insert_or_assign(font.axes[axis].tag, fixed(row, 4 + 4 * axis));
        }
        // 0xffff means that the instance has no PostScript name, so rows too short to hold one are
        // treated the same way.
        const uint16_t own_name = size >= with_name ? row.u16(with_name - 2) : 0xffff;
        if (own_name != 0xffff) instance.postscript_name = names.find(own_name);
        font.instances.push_back(std::move(instance));
    }
}

std::optional<FontCatalogEntry> read_face(const FaceFile& face, const std::string& path, uint32_t index) {
    if (face.has(font_tag("hvgl")) || !has_unicode_map(face)) return std::nullopt;
    const FontNames names(face.read(font_tag("name")));
    FontCatalogEntry font;
    font.family = names.family();
    if (font.family.empty()) return std::nullopt;
    // The zero byte can't occur in a path, so it separates path and index clearly. Without it,
    // face 12 of "f" and face 2 of "f1" would both be hashed as "f12".
    font.id = digest_hex(sha256(path + '\0' + std::to_string(index))).substr(0, 16);
    font.localized_family = names.korean_family();
    if (font.localized_family == font.family) font.localized_family.reset();
    // As with families, the more precise name 17 comes before name 2, which only knows the usual
    // styles.
    font.style = names.find(17).value_or(names.find(2).value_or("Regular"));
    font.postscript_name = names.find(6);
    font.path = path;
    font.index = index;
    // Any of these tables can hold coloured glyphs. Tags have four characters, so the space in
    // "SVG " belongs to it.
    for (FontTag tag : {font_tag("COLR"), font_tag("CBDT"), font_tag("sbix"), font_tag("SVG ")}) {
        font.color |= face.has(tag);
    }
    read_look(face, font);
    read_axes(face, names, font);
    return font;
}

}  // namespace

std::vector<FontCatalogEntry> read_font_file_faces(const fs::path& path) {
    std::vector<FontCatalogEntry> fonts;
    // O_NONBLOCK keeps the program from hanging if the path is a named pipe that nobody writes to.
    // O_CLOEXEC keeps child processes from inheriting the file.
    const OpenFile file(::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
    if (!file) return fonts;
    const FontPart head = read_part(file, 0, 12 + 4 * max_faces);
    const FontTable table = head.table();
    const bool is_collection = table.u32(0) == font_tag("ttcf");
    const uint32_t count = is_collection ? std::min(table.u32(8), max_faces) : 1;
    for (uint32_t i = 0; i < count; ++i) {
        // A collection lists the offset of each face's directory after its 12 bytes of header. A
        // plain font has its only directory at the start.
        const uint64_t at = is_collection ? table.u32(12 + 4 * i) : 0;
        const FontPart begin = read_part(file, at, 12);
        const uint32_t version = begin.table().u32(0);
        if (version != 0x10000 && version != font_tag("OTTO") && version != font_tag("true")) continue;
        // The number of tables in the header sets how much to read: a face with 10 tables has a
        // directory of 12 + 160 = 172 bytes.
        const FaceFile face = {file, read_part(file, at, 12 + 16 * size_t(begin.table().u16(4)))};
        // `i` also counts faces that were skipped, so the index stored with a font stays its true
        // position in the file.
        if (auto font = read_face(face, to_utf8(path.native()), i)) fonts.push_back(*std::move(font));
    }
    return fonts;
}

}  // namespace app
