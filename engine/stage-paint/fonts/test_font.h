// Makes small fonts in memory for tests.
#pragma once

#include <functional>
#include <map>
#include <memory>

#include "stage-paint/draw_list.h"

namespace stage::testing_fonts {

// Big-endian numbers, as font tables have them.
struct Table {
    std::vector<uint8_t> bytes;

    // Writes the highest byte first: 0x010203 with size 3 gives 1, 2, 3. Bits above the size are
    // dropped, so negative values come out in two's complement.
    Table& put(uint32_t value, int size) {
        for (int shift = 8 * (size - 1); shift >= 0; shift -= 8) bytes.push_back(uint8_t(value >> shift));
        return *this;
    }
    Table& u8(std::initializer_list<int> values) { return all(values, 1); }
    Table& u16(std::initializer_list<int> values) { return all(values, 2); }
    Table& u24(uint32_t value) { return put(value, 3); }
    Table& u32(std::initializer_list<int> values) { return all(values, 4); }
    Table& add(const Table& other) {
        bytes.insert(bytes.end(), other.bytes.begin(), other.bytes.end());
        return *this;
    }
    // Overwrites two bytes that must already exist; it doesn't grow the table.
    void set16(size_t at, int value) {
        bytes[at] = uint8_t(value >> 8);
        bytes[at + 1] = uint8_t(value);
    }
    int size() const { return int(bytes.size()); }

  private:
    Table& all(std::initializer_list<int> values, int size) {
        for (const int value : values) put(uint32_t(value), size);
        return *this;
    }
};
using Tables = std::map<std::string, Table>;

// A rectangle above the baseline; an em has 1000 units. Without a width it has no outline at all.
struct TestGlyph {
    int left = 0, right = 0, top = 0;
};

inline Table glyph_data(const TestGlyph& g) {
    Table data;
    // No bytes at all, which gives the glyph two equal offsets in loca and so marks it as empty.
    if (g.left == g.right) return data;
    // One contour and its bounding box, then 3 as the index of the last point, no instructions,
    // and four flags for points on the curve.
    data.u16({1, g.left, 0, g.right, g.top}).u16({3, 0}).u8({1, 1, 1, 1});
    // Coordinates are steps from the previous point, all x before all y. With left 100, right 600
    // and top 700, x goes 100, 0, 500, 0 and y goes 0, 700, 0, -700: up the left side, across, and
    // down the right.
    data.u16({g.left, 0, g.right - g.left, 0}).u16({0, g.top, 0, -g.top});
    return data;
}

inline Tables font_tables(const std::vector<TestGlyph>& glyphs) {
    Tables t;
    const int count = int(glyphs.size());
    t["head"].u32({0x10000, 0, 0, 0x5f0f3cf5}).u16({0, 1000}).u32({0, 0, 0, 0});
    t["head"].u16({0, 0, 1000, 1000, 0, 8, 2, 1, 0});
    t["maxp"].u32({0x10000}).u16({count, 4, 1, 0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0});
    t["hhea"].u32({0x10000}).u16({800, -200, 0, 1000, 0, 0, 1000, 1, 0, 0, 0, 0, 0, 0, 0, count});
    // Starts with 0 and gets the end of each glyph after its data is added, so there is one entry
    // more than glyphs. The entries have 32 bits, as the second to last number in head announces.
    t["loca"].u32({0});
    for (const TestGlyph& glyph : glyphs) {
        t["hmtx"].u16({1000, glyph.left});
        t["glyf"].add(glyph_data(glyph));
        t["loca"].u32({t["glyf"].size()});
    }
    return t;
}

inline SharedBytes make_font(const Tables& tables) {
    Table file, data;
    file.u32({0x10000}).u16({int(tables.size()), 0, 0, 0});
    // The directory takes 12 bytes and 16 per table, so three tables put the data at 60.
    const int start = 12 + 16 * int(tables.size());
    // The map iterates in order of the tags, as the directory needs. Tags must have four letters.
    for (const auto& [tag, table] : tables) {
        for (const char letter : tag) file.u8({letter});
        // Offset and length are taken before the data is added. The padding that follows aligns
        // the next table and isn't part of the length.
        file.u32({0, start + data.size(), table.size()});
        data.add(table);
        while (data.size() % 4) data.u8({0});
    }
    return std::make_shared<std::vector<uint8_t>>(file.add(data).bytes);
}

// Red, green, blue and half-transparent white.
inline Table test_palette() {
    Table cpal;
    cpal.u16({0, 4, 1, 4}).u32({14}).u16({0});
    // Colours are stored as blue, green, red, alpha, so the first one is red.
    return cpal.u8({0, 0, 255, 255, 0, 255, 0, 255, 255, 0, 0, 255, 255, 255, 255, 128});
}

inline GlyphRun test_run(const SharedBytes& font, std::vector<DrawGlyph> glyphs, float size = 10) {
    GlyphRun run;
    run.font = {font, 0};
    run.glyphs = std::move(glyphs);
    run.size = size;
    run.color = {0, 0, 0, 1};
    return run;
}

}  // namespace stage::testing_fonts
