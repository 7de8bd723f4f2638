// Makes fonts for tests with known measures: an em has 1000 units, ASCII letters are 500 wide, the space 250
// and all other characters 1000.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "base/files.h"
#include "stage-text/frame/frame.h"

namespace stage::testing {

struct Bytes {
    std::vector<uint8_t> data = {};

    Bytes& put(uint32_t value, int bytes) {
        for (int shift = 8 * (bytes - 1); shift >= 0; shift -= 8) data.push_back(uint8_t(value >> shift));
        return *this;
    }
    Bytes& u16(std::initializer_list<int> values) {
        for (int value : values) put(uint16_t(value), 2);
        return *this;
    }
    Bytes& u32(std::initializer_list<uint32_t> values) {
        for (uint32_t value : values) put(value, 4);
        return *this;
    }
    Bytes& text(std::string_view text) {
        data.insert(data.end(), text.begin(), text.end());
        return *this;
    }
    void set16(size_t at, int value) {
        data[at] = uint8_t(value >> 8);
        data[at + 1] = uint8_t(value);
    }
};

using Tables = std::map<std::string, Bytes>;

struct FontSpec {
    std::string family = "Test";
    int ascent = 800, descent = 200, line_gap = 0;
    bool has_ellipsis = true;
};

// Glyph 1 is the space, 2 any ASCII letter, and 3 everything else.
inline Tables font_tables(const FontSpec& spec = {}) {
    Tables tables;
    const uint32_t groups[][3] = {{0x20, 0x20, 1},     {0x21, 0x7E, 2},     {0xA0, 0x2025, 3},
                                  {0x2026, 0x2026, 3}, {0x2027, 0xD7FF, 3}, {0x1F300, 0x1FAFF, 3}};
    const uint32_t count = spec.has_ellipsis ? 6 : 5;
    Bytes& cmap = tables["cmap"].u16({0, 1, 3, 10}).u32({12}).u16({13, 0}).u32({16 + 12 * count, 0, count});
    for (const auto& group : groups)
        if (spec.has_ellipsis || group[0] != 0x2026) cmap.u32({group[0], group[1], group[2]});

    tables["head"].u32({0x10000, 0, 0, 0x5F0F3CF5}).u16({0, 1000}).u32({0, 0, 0, 0});
    tables["head"].u16({0, 0, 1000, 1000, 0, 8, 2, 0, 0});
    tables["hhea"].u32({0x10000}).u16({spec.ascent, -spec.descent, spec.line_gap, 1000, 0, 0, 0, 1, 0});
    tables["hhea"].u16({0, 0, 0, 0, 0, 0, 4});
    tables["hmtx"].u16({600, 0, 250, 0, 500, 0, 1000, 0});
    tables["maxp"].u32({0x10000}).u16({4, 0, 0, 0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0});
    tables["loca"].u16({0, 0, 0, 0, 0});
    tables["glyf"].u32({0});

    Bytes& name = tables["name"].u16({0, 1, 18, 3, 1, 0x409, 1, int(2 * spec.family.size()), 0});
    for (char c : spec.family) name.u16({c});
    return tables;
}

// The tables are stored in the order of their tags.
inline void append_face(Bytes& file, const Tables& tables) {
    const size_t start = file.data.size();
    file.u32({0x10000}).u16({int(tables.size()), 0, 0, 0});
    uint32_t offset = uint32_t(start + 12 + 16 * tables.size());
    for (const auto& [tag, table] : tables) {
        file.text(tag).u32({0, offset, uint32_t(table.data.size())});
        offset += uint32_t(table.data.size() + 3) / 4 * 4;
    }
    for (const auto& [tag, table] : tables) {
        file.data.insert(file.data.end(), table.data.begin(), table.data.end());
        while (file.data.size() % 4 != 0) file.data.push_back(0);
    }
}

inline SharedBytes font_bytes(const Tables& tables) {
    Bytes file;
    append_face(file, tables);
    return std::make_shared<const std::vector<uint8_t>>(std::move(file.data));
}

inline FontRegistry test_fonts(const std::vector<FontSpec>& specs = {{}}) {
    FontRegistry fonts;
    for (const FontSpec& spec : specs) {
        const auto faces = register_font_data(fonts, font_bytes(font_tables(spec)));
        if (!faces) std::abort();
    }
    return fonts;
}

// Uses the font above at size 20: letters are 10 wide, spaces 5 and all others 20.
inline TextSource source_of(std::string text, double width = 0) {
    TextSource source;
    source.spans.resize(1);
    source.spans[0].text = std::move(text);
    source.spans[0].families = {"Test"};
    source.spans[0].size = 20;
    source.paragraphs.resize(1);
    source.width = width;
    if (width > 0) source.box = TextBox::AutoHeight;
    return source;
}

// For all characters.
inline std::vector<double> lefts(const ComposedFrame& frame) {
    std::vector<double> x;
    for (const CharPlacement& placement : frame.block.placements) x.push_back(placement.box.min.x);
    return x;
}

// From the packages that the tests need.
inline SharedBytes noto(const std::string& name) {
    const auto file = read_file("/usr/share/fonts/" + name);
    if (!file) return nullptr;
    return std::make_shared<const std::vector<uint8_t>>(file->begin(), file->end());
}
inline constexpr const char* korean_font = "opentype/noto/NotoSansCJK-Regular.ttc";
inline constexpr const char* latin_font = "truetype/noto/NotoSans-Regular.ttf";
inline constexpr const char* arabic_font = "truetype/noto/NotoSansArabic-Regular.ttf";

}  // namespace stage::testing
