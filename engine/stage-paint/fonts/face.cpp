/*
 * Reads the few tables that drawing relies on and either fills a FaceInfo or says why the font is
 * refused. check_face goes from the table list to the units, the glyph count and, if there is a
 * COLR table, the colours and their palette; TRY ends it at the first error. The bad_font errors
 * stand for a broken file, the unsupported ones for a font that this code doesn't handle.
 */
#include "stage-paint/fonts/face.h"

#include "base/message.h"

namespace stage {

namespace {

auto bad_font(std::string reason) {
    return fail(PaintError{PaintError::BadFont{std::move(reason)}});
}
auto unsupported(std::string reason) {
    return fail(PaintError{PaintError::Unsupported{std::move(reason)}});
}

// The size covers the fixed fields that the caller reads: maxp needs 6 bytes because its count
// takes bytes 4 and 5.
Result<FontTable, PaintError> need(const FontTables& tables, FontTag tag, size_t size) {
    const auto table = tables.find(tag);
    if (!table) return bad_font(fill("{} 표가 없다", font_tag_text(tag)));
    if (table->size() < size) return bad_font(fill("{} 표가 너무 짧다", font_tag_text(tag)));
    return *table;
}

Result<uint32_t, PaintError> count_glyphs(const FontTables& tables) {
    // This table exists in fonts with more than 65,535 glyphs.
    if (tables.find(font_tag("MAXP"))) return TRY(need(tables, font_tag("MAXP"), 7)).u24(4);
    return TRY(need(tables, font_tag("maxp"), 6)).u16(4);
}

Result<void, PaintError> check_color_table(const FontTable& colr) {
    if (const uint16_t version = colr.u16(0); version > 1) return unsupported(fill("COLR 버전 {}", version));
    // Offset 0 stands for a list that isn't there, whatever its count says.
    const auto lies_inside = [&](uint32_t offset, uint64_t size) {
        return offset == 0 || colr.has(offset, size);
    };
    // Glyph records have 6 bytes and layer records 4, so nine glyphs at offset 14 need a table of
    // at least 68 bytes.
    const bool inside = lies_inside(colr.u32(4), uint64_t(colr.u16(2)) * 6) &&
                        lies_inside(colr.u32(8), uint64_t(colr.u16(12)) * 4) &&
                        (colr.u16(0) == 0 || (lies_inside(colr.u32(14), 4) && lies_inside(colr.u32(18), 4)));
    if (!inside) return bad_font("COLR 표의 목록이 표 밖으로 나간다");
    return {};
}

Result<FontTable, PaintError> read_palette(const FontTables& tables) {
    const FontTable cpal = TRY(need(tables, font_tag("CPAL"), 12));
    const uint16_t entries = cpal.u16(2), palettes = cpal.u16(4), records = cpal.u16(6);
    if (!cpal.has(cpal.u32(8), uint64_t(records) * 4)) return bad_font("CPAL 기본 팔레트를 읽을 수 없다");
    if (cpal.has(12, uint64_t(palettes) * 2) && palettes > 0 && cpal.u16(12) != 0)
        return unsupported("0번 레코드에서 시작하지 않는 기본 팔레트");
    // A palette that starts at record 0 then has all its colours inside the records checked above.
    if (entries > records) return bad_font("CPAL 기본 팔레트를 읽을 수 없다");
    return cpal;
}

}  // namespace

Result<FaceInfo, PaintError> check_face(const FontFace& face) {
    const auto tables = read_font_tables(*face.bytes, face.index);
    if (!tables) return bad_font("글꼴의 표 목록을 읽을 수 없다");
    if (const auto* record = tables->outside())
        return bad_font(fill("{} 표가 파일 범위를 벗어난다", font_tag_text(record->tag)));

    FaceInfo info;
    info.units_per_em = TRY(need(*tables, font_tag("head"), 54)).u16(18);
    if (info.units_per_em < 16 || info.units_per_em > 16384)
        return bad_font("head 표의 글꼴 단위가 잘못됐다");
    info.glyph_count = TRY(count_glyphs(*tables));
    if (tables->find(font_tag("COLR"))) {
        info.color_table = TRY(need(*tables, font_tag("COLR"), 14));
        TRY(check_color_table(info.color_table));
        info.palette = TRY(read_palette(*tables));
        info.palette_entries = info.palette.u16(2);
    }
    // Without this table the count stays 0, so the face has no axes.
    if (const auto axes = tables->find(font_tag("fvar"))) info.axis_count = axes->u16(8);
    return info;
}

}  // namespace stage
