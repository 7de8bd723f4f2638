/*
 * Computes how far a number in the font moves at the given axis coordinates. delta turns an index
 * into a row, then sums the row's changes, each weighted by how much its region applies. Absent
 * stores, missing rows and truncated data give 0, so callers can add the result without checking.
 */
#include "stage-paint/fonts/variation.h"

namespace stage {

namespace {

constexpr uint32_t no_variation = 0xffffffff;

// Rows are identified by two numbers: a part of the store, and a row within it.
struct Row {
    uint32_t outer, inner;
};

Row find_row(const FontTable& map, uint32_t index) {
    // Without a map, the index holds both numbers: 0x00020005 is row 5 of part 2.
    if (map.size() == 0) return {index >> 16, index & 0xffff};
    const bool large = map.u8(0) == 1;
    const uint32_t format = map.u8(1), count = large ? map.u32(2) : map.u16(2);
    // No part can have this number, since the count has 16 bits, so delta returns 0.
    if (count == 0) return {0xffff, 0xffff};
    // A format of 0x13 means entries of 2 bytes with 4 inner bits; an entry of 0x25 is then part
    // 2, row 5.
    const uint32_t size = (format >> 4 & 3) + 1, inner_bits = (format & 15) + 1;
    // Indices past the end use the last entry.
    const uint64_t at = (large ? 6 : 4) + uint64_t(std::min(index, count - 1)) * size;
    uint32_t entry = 0;
    for (uint32_t i = 0; i < size; ++i) entry = entry << 8 | map.u8(at + i);
    return {entry >> inner_bits, entry & ((1u << inner_bits) - 1)};
}

// How much of a region's change applies at a place on one axis: all of it at the peak.
double axis_part(int start, int peak, int end, int at) {
    // An axis with a peak of 0 or an impossible range has no say, hence 1. Returning at the peak
    // here also keeps the divisions below from dividing by 0 where start or end equals the peak.
    // From 0 to a peak of 16384, a coordinate of 4096 gives 0.25.
    if (start > peak || peak > end || (start < 0 && end > 0 && peak != 0) || peak == 0 || at == peak)
        return 1;
    if (at <= start || at >= end) return 0;
    return at < peak ? double(at - start) / (peak - start) : double(end - at) / (end - peak);
}

}  // namespace

VariationStore::VariationStore(FontTable store, FontTable map, std::span<const int16_t> coords)
    : store_(store), map_(map), coords_(coords) {}

double VariationStore::region_part(uint32_t region) const {
    const FontTable list = store_.part(store_.u32(2));
    const uint32_t axes = list.u16(0);
    double part = 1;
    for (uint32_t axis = 0; axis < axes && part != 0; ++axis) {
        const uint64_t at = 4 + (uint64_t(region) * axes + axis) * 6;
        // Trailing zeros are left out of the coordinates, so missing ones are 0.
        const int coord = axis < coords_.size() ? coords_[axis] : 0;
        part *= axis_part(list.i16(at), list.i16(at + 2), list.i16(at + 4), coord);
    }
    return part;
}

double VariationStore::delta(uint32_t index) const {
    if (store_.size() == 0 || coords_.empty() || index == no_variation) return 0;
    const Row row = find_row(map_, index);
    if (row.outer >= store_.u16(6)) return 0;
    const FontTable data = store_.part(store_.u32(8 + uint64_t(row.outer) * 4));
    if (row.inner >= data.u16(0)) return 0;
    // The first few numbers of a row take twice as many bytes as the others.
    const uint32_t words = data.u16(2), long_count = words & 0x7fff, regions = data.u16(4);
    const uint32_t short_size = words & 0x8000 ? 2 : 1, long_size = 2 * short_size;
    // Long numbers are twice the short size, so each adds one more short size: three regions with
    // one long number of 2 bytes make 4 bytes.
    const uint64_t row_size = uint64_t(regions) * short_size + uint64_t(long_count) * short_size;
    uint64_t at = 6 + uint64_t(regions) * 2 + row.inner * row_size;
    // Checked before the loop, which reads the whole row.
    if (long_count > regions || !data.has(at, row_size)) return 0;
    double sum = 0;
    for (uint32_t i = 0; i < regions; ++i) {
        const uint32_t size = i < long_count ? long_size : short_size;
        const int32_t change = size == 4   ? int32_t(data.u32(at))
                               : size == 2 ? data.i16(at)
                                           : int8_t(data.u8(at));
        // The column's region number comes from the list ahead of the rows; a change of 0 spares
        // the walk over the axes.
        if (change != 0) sum += change * region_part(data.u16(6 + uint64_t(i) * 2));
        at += size;
    }
    return sum;
}

}  // namespace stage
