/*
 * Checks the required tables of every face in a font file and then reads its measures. A face
 * passes through read_font_tables, check_tables and read_metrics in this order, because the
 * measures are divided by the units per em, which must be known to lie in range first. A fault in
 * the required tables ends the whole check, and its text gains the table or face number on the way
 * up. An absent optional measure is no fault: the default in FontMetrics stays.
 */
#include "stage-text/fonts/font_check.h"

#include <algorithm>

#include "base/message.h"
#include "base/text/unicode.h"

namespace stage {
namespace {

using Fault = Result<void, std::string>;

// More faces than any collection has. Many records may refer to the same face, and each would be checked.
constexpr uint32_t max_faces = 1024;

std::string missing_table_error(FontTag tag) {
    return fill("필수 표 '{}'가 없다", font_tag_text(tag));
}

Result<FontTable, std::string> require_table(const FontTables& tables, FontTag tag) {
    if (auto table = tables.find(tag)) return *table;
    return fail(missing_table_error(tag));
}

// --- cmap

// Where a subtable stores its length, and the shortest length allowed.
struct CmapFormat {
    uint16_t format;
    uint8_t length_at, length_bytes, min_length;
};
// The length is 16 bits at byte 2 in the old formats and 32 bits at byte 4 in the wide ones.
// Format 14 has 32 bits directly after its number, so at byte 2.
constexpr CmapFormat cmap_formats[] = {{0, 2, 2, 6},   {2, 2, 2, 6},   {4, 2, 2, 6},
                                       {6, 2, 2, 6},   {8, 4, 4, 16},  {10, 4, 4, 16},
                                       {12, 4, 4, 16}, {13, 4, 4, 16}, {14, 2, 4, 10}};

bool has_groups(uint16_t format) {
    return format == 12 || format == 13;
}

bool counts_fit(FontTable subtable, uint16_t format, uint64_t length) {
    // A header of 16 bytes is followed by 12 bytes for each group. The sum is done in 64 bits,
    // since a count near the 32-bit limit would wrap around and seem to fit.
    if (has_groups(format)) return length >= 16 + 12 * uint64_t(subtable.u32(12));
    if (format != 4) return true;
    const uint16_t segments = subtable.u16(6);  // twice the number of segments
    // Four arrays hold 2 bytes per segment each, which is 4 times the doubled count. One segment
    // is stored as 2 and needs 16 + 8 = 24 bytes.
    return length >= 8 && segments != 0 && segments % 2 == 0 && length >= 16 + 4 * uint64_t(segments);
}

bool is_unicode(uint16_t platform, uint16_t encoding) {
    return platform == 0 || platform == 2 ||
           (platform == 3 && (encoding == 0 || encoding == 1 || encoding == 10));
}

// Returns the format if there is no error.
Result<uint16_t, std::string_view> check_cmap_subtable(FontTable cmap, uint32_t offset) {
    if (!cmap.has(offset, 2)) return fail("하위 표가 표 밖을 가리킨다");
    const FontTable subtable = cmap.part(offset);
    const uint16_t number = subtable.u16(0);
    const auto* format = std::ranges::find(cmap_formats, number, &CmapFormat::format);
    if (format == std::end(cmap_formats)) return fail("모르는 하위 표 형식이다");
    const uint32_t length =
        format->length_bytes == 2 ? subtable.u16(format->length_at) : subtable.u32(format->length_at);
    // A length field that is cut off is refused here together with one whose value is too small
    // for its format.
    if (!subtable.has(format->length_at, format->length_bytes) || length < format->min_length)
        return fail("하위 표 길이가 짧다");
    if (!subtable.has(0, length)) return fail("하위 표가 표 밖으로 나간다");
    if (!counts_fit(subtable, number, length)) return fail("하위 표의 항목 수가 길이와 맞지 않는다");
    return number;
}

Result<void, std::string_view> check_cmap_subtables(FontTable cmap) {
    if (!cmap.has(0, 2) || cmap.u16(0) != 0) return fail("판 번호가 0이 아니다");
    const uint16_t count = cmap.u16(2);
    if (count == 0 || !cmap.has(4, 8 * uint64_t(count)))
        return fail("하위 표 목록이 비었거나 표 밖으로 나간다");
    bool found = false;
    // A record has 8 bytes: platform, encoding and the offset of the subtable from the start of
    // cmap. Subtables that will not be used are checked too, so a single broken one refuses the
    // face.
    for (uint64_t record = 4; record < 4 + 8 * uint64_t(count); record += 8) {
        const uint16_t format = TRY(check_cmap_subtable(cmap, cmap.u32(record + 4)));
        // Other known formats may be present, but they don't count as the Unicode subtable that a
        // face must have.
        found |= (format == 4 || has_groups(format)) && is_unicode(cmap.u16(record), cmap.u16(record + 2));
    }
    if (!found) return fail("유니코드 하위 표(형식 4, 12, 13)가 없다");
    return {};
}

// --- The other tables

Fault check_widths(const FontTables& tables, uint32_t glyphs) {
    const FontTable hhea = TRY(require_table(tables, font_tag("hhea")));
    const uint32_t widths = hhea.u16(34);
    // This must come before the size check below, where glyphs - widths would wrap around if there
    // were more widths than glyphs.
    if (widths == 0 || widths > glyphs)
        return fail(fill("hhea 표의 폭 개수({})가 글리프 수({})와 맞지 않는다", widths, glyphs));
    const FontTable hmtx = TRY(require_table(tables, font_tag("hmtx")));
    // Glyphs with their own width take 4 bytes, the rest 2, as they share the last width. Four
    // glyphs with two widths need 8 + 4 = 12 bytes.
    if (hmtx.size() < 4 * widths + 2 * (glyphs - widths)) return fail("hmtx 표가 글리프 수보다 짧다");
    return {};
}

Fault check_glyphs(const FontTables& tables, uint32_t glyphs, bool long_offsets) {
    const auto has = [&](const char(&tag)[5]) { return tables.find(font_tag(tag)).has_value(); };
    // The presence of loca makes glyf required, even if the face has other kinds of shapes as
    // well. Without loca one of the other kinds must be there, and CBDT counts only together with
    // CBLC, which tells where its pictures are.
    if (const auto loca = tables.find(font_tag("loca"))) {
        TRY(require_table(tables, font_tag("glyf")));
        // There is one offset more than glyphs, to mark the end of the last one. Four glyphs need
        // 10 bytes with short offsets and 20 with long ones.
        if (loca->size() < (glyphs + 1) * (long_offsets ? 4 : 2)) return fail("loca 표가 글리프 수보다 짧다");
    } else if (!has("CFF ") && !has("CFF2") && !has("sbix") && !(has("CBDT") && has("CBLC"))) {
        return fail("글리프 모양을 담은 표(glyf, CFF, CFF2, CBDT, sbix)가 없다");
    }
    return {};
}

// Returns the units per em.
Result<uint16_t, std::string> check_tables(const FontTables& tables) {
    if (tables.outside()) return fail("표 목록을 읽을 수 없거나 표가 파일 밖을 가리킨다");
    const FontTable cmap = TRY(require_table(tables, font_tag("cmap")));
    if (const auto checked = check_cmap_subtables(cmap); !checked)
        return fail(fill("글자 표(cmap)가 깨졌다: {}", checked.error()));

    const FontTable head = TRY(require_table(tables, font_tag("head")));
    // 54 bytes cover the fields read from head in this function, up to the offset format at byte
    // 50.
    if (head.size() < 54 || head.u32(12) != 0x5F0F3CF5) return fail("head 표가 깨졌다");
    const uint16_t em = head.u16(18);
    if (em < 16 || em > 16384) return fail(fill("unitsPerEm({})이 16~16384 밖이다", em));

    const FontTable maxp = TRY(require_table(tables, font_tag("maxp")));
    const uint32_t glyphs = maxp.u16(4);
    if (glyphs == 0) return fail("maxp 표의 글리프 수가 0이다");
    TRY(check_widths(tables, glyphs));
    TRY(check_glyphs(tables, glyphs, head.u16(50) == 1));
    return em;
}

// --- Measures

void read_line_metrics(FontTable hhea, double em, FontMetrics& out) {
    // Each measure is replaced only if its field lies inside the table, so a short or absent hhea
    // keeps the defaults. The font counts descent upwards, so its sign is turned: -300 of 1000
    // units becomes 0.3.
    if (hhea.has(4, 2)) out.ascent = hhea.i16(4) / em;
    if (hhea.has(6, 2)) out.descent = -hhea.i16(6) / em;
    if (hhea.has(8, 2)) out.line_gap = std::max(hhea.i16(8) / em, 0.0);
}

void read_underline(FontTable post, double em, FontMetrics& out) {
    if (post.has(8, 2)) out.underline_position = post.i16(8) / em;
    if (post.i16(10) > 0) out.underline_thickness = post.i16(10) / em;
}

void read_small_letters(FontTable os2, double em, FontMetrics& out) {
    const auto size = [&](int at, double& to) {
        const double value = os2.i16(at) / em;
        // Sizes outside 0 to 2 font sizes keep the default: 3000 of 1000 units would be 3 and is
        // ignored. The offsets are read separately and don't depend on this.
        if (value > 0 && value <= 2) to = value;
    };
    size(12, out.subscript_size);
    if (os2.has(16, 2)) out.subscript_offset = os2.i16(16) / em;
    size(20, out.superscript_size);
    if (os2.has(24, 2)) out.superscript_offset = os2.i16(24) / em;
}

void read_strikeout_and_heights(FontTable os2, double em, FontMetrics& out) {
    if (os2.i16(26) > 0) out.strikeout_thickness = os2.i16(26) / em;
    if (os2.has(28, 2)) out.strikeout_position = os2.i16(28) / em + out.strikeout_thickness / 2;
    // These heights exist from version 2 of the table on. Before that they stay empty, and
    // measure_spans estimates them from the ascent.
    if (os2.u16(0) < 2) return;
    if (os2.has(86, 2)) out.x_height = os2.i16(86) / em;
    if (os2.has(88, 2)) out.cap_height = os2.i16(88) / em;
}

std::vector<FontTag> read_features(FontTable gsub) {
    std::vector<FontTag> tags;
    if (gsub.u16(6) == 0) return tags;
    const FontTable list = gsub.part(gsub.u16(6));
    // A record is a tag of 4 bytes and an offset of 2. The loop also ends where the table does, so
    // a count that is too large adds nothing.
    for (uint64_t i = 0; i < list.u16(0) && list.has(2 + 6 * i, 6); ++i) tags.push_back(list.u32(2 + 6 * i));
    std::ranges::sort(tags);
    // unique drops only neighbours, so the tags must be sorted before. A feature can be listed
    // several times, for different scripts or languages.
    tags.erase(std::ranges::unique(tags).begin(), tags.end());
    return tags;
}

std::string read_name(FontTable text, bool single_bytes) {
    std::string out;
    if (single_bytes) {
        // Each byte becomes the character with the same number, which is exact for ASCII.
        for (uint8_t byte : text.bytes) append_char(out, byte);
        return out;
    }
    for (uint64_t at = 0; text.has(at, 2); at += 2) {
        char32_t c = text.u16(at);
        const bool lead = c >= 0xD800 && c < 0xDC00, trail = c >= 0xDC00 && c < 0xE000;
        if (lead && text.u16(at + 2) >= 0xDC00 && text.u16(at + 2) < 0xE000) {
            // Joins a surrogate pair: D83D DE00 gives 0x10000 + 0xF400 + 0x200 = 0x1F600. The
            // extra step of 2 skips the second half, while a half without its partner becomes
            // U+FFFD.
            c = 0x10000 + ((c - 0xD800) << 10) + (text.u16(at + 2) - 0xDC00);
            at += 2;
        } else if (lead || trail) {
            c = 0xFFFD;
        }
        append_char(out, c);
    }
    return out;
}

std::string read_version(FontTable name) {
    constexpr uint16_t version_text = 5;
    const FontTable texts = name.part(name.u16(4));
    std::string found;
    for (uint64_t i = 0; i < name.u16(2) && name.has(6 + 12 * i, 12); ++i) {
        const FontTable record = name.part(6 + 12 * i, 12);
        if (record.u16(6) != version_text) continue;
        const uint16_t platform = record.u16(0);
        const bool english = platform == 3 && record.u16(2) == 1 && record.u16(4) == 0x0409;
        // The first version text with any content is kept as a substitute until the Windows record
        // in US English turns up, which replaces it and ends the search.
        if (found.empty() || english)
            found = read_name(texts.part(record.u16(10), record.u16(8)), platform == 1);
        if (english) break;
    }
    return found;
}

FontMetrics read_metrics(const FontTables& tables, double em) {
    // An absent table becomes an empty one, so the readers need no case of their own for it.
    const auto table = [&](const char(&tag)[5]) { return tables.find(font_tag(tag)).value_or(FontTable{}); };
    FontMetrics metrics;
    read_line_metrics(table("hhea"), em, metrics);
    read_underline(table("post"), em, metrics);
    read_small_letters(table("OS/2"), em, metrics);
    read_strikeout_and_heights(table("OS/2"), em, metrics);
    metrics.features = read_features(table("GSUB"));
    metrics.version = read_version(table("name"));
    return metrics;
}

Result<CheckedFace, std::string> check_face(std::span<const uint8_t> file, uint32_t face) {
    auto tables = read_font_tables(file, face);
    if (!tables) return fail("표 목록을 읽을 수 없거나 표가 파일 밖을 가리킨다");
    const uint16_t em = TRY(check_tables(*tables));
    FontMetrics metrics = read_metrics(*tables, em);
    return CheckedFace{std::move(*tables), std::move(metrics)};
}

}  // namespace

Result<std::vector<CheckedFace>, TextError> check_font_faces(std::span<const uint8_t> file) {
    const uint32_t count = font_face_count(file);
    // The limit is tested before the loop, so a forged count costs no work.
    if (count == 0 || count > max_faces) {
        return fail(
            TextError{TextError::Kind::Font, "글꼴 파일로 읽을 수 없다(ttf, otf, ttc 가 아니거나 깨졌다)"});
    }
    std::vector<CheckedFace> faces;
    for (uint32_t i = 0; i < count; ++i) {
        auto face = check_face(file, i);
        if (!face) return fail(TextError{TextError::Kind::Font, fill("{}번 글꼴: {}", i, face.error())});
        faces.push_back(std::move(*face));
    }
    return faces;
}

}  // namespace stage
