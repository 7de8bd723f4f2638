// Reads the records of a colour glyph's paint graph.
#pragma once

#include "stage-paint/fonts/face.h"
#include "stage-paint/fonts/variation.h"

namespace stage {

enum class PaintFormat : uint8_t {
    Layers = 1,
    Solid = 2,
    LinearGradient = 4,
    RadialGradient = 6,
    SweepGradient = 8,
    Glyph = 10,
    ColorGlyph = 11,
    Transform = 12,
    Translate = 14,
    Scale = 16,
    ScaleAround = 18,
    ScaleEvenly = 20,
    ScaleEvenlyAround = 22,
    Rotate = 24,
    RotateAround = 26,
    Skew = 28,
    SkewAround = 30,
    Composite = 32,
};

// Reads the numbers of a record in order, each with its variation applied.
class PaintNumbers {
  public:
    PaintNumbers(const FontTable& table, uint64_t at, const VariationStore& store, uint32_t variation)
        : table_(table), at_(at), store_(store), variation_(variation) {}

    double units() { return number(table_.i16(at_), 2); }
    double size() { return number(table_.u16(at_), 2); }  // never below 0
    double part() { return number(table_.i16(at_), 2) / 16384; }
    double fixed() { return number(int32_t(table_.u32(at_)), 4) / 65536; }
    Point point() {
        const double x = units(), y = units();
        return {x, y};
    }
    // Skips bytes that don't vary.
    void skip(int bytes) { at_ += uint64_t(bytes); }

  private:
    double number(double value, int bytes) {
        at_ += uint64_t(bytes);
        if (variation_ != none) value += store_.delta(variation_++);
        return value;
    }

    static constexpr uint32_t none = 0xffffffff;
    const FontTable& table_;
    uint64_t at_;
    const VariationStore& store_;
    uint32_t variation_;
};

struct PaintRecord {
    PaintFormat format{};
    bool varies = false;
    uint64_t at = 0;  // position in the table
};
// Returns nothing if there can't be such a record.
std::optional<PaintRecord> read_paint(const FontTable& table, uint64_t at);
// The child record, whose offset follows the format in every record that has one.
inline uint64_t child_of(const FontTable& table, const PaintRecord& record) {
    return record.at + table.u24(record.at + 1);
}
// The numbers that begin `from` bytes into the record and take up `size` bytes. Their variation index follows
// them.
PaintNumbers numbers_of(const FontTable& table, const PaintRecord& record, uint64_t from, uint64_t size,
                        const VariationStore& store);

bool is_transform(PaintFormat format);
Affine read_transform(const FontTable& table, const PaintRecord& record, const VariationStore& store);

}  // namespace stage
