/*
 * Decodes records of a paint graph straight from the table's bytes. read_paint identifies the
 * record at a position, numbers_of sets up a cursor over its numbers, and read_transform uses that
 * cursor to reduce a transform record to one matrix. The cursor moves on with each read and takes
 * the next variation index, so reads must happen in the order of the bytes.
 */
#include "stage-paint/fonts/paint_reader.h"

#include <numbers>

namespace stage {

namespace {

// Moves the centre to the origin, applies the transform and moves back, so that the centre stays
// where it is.
Affine around(Point centre, const Affine& what) {
    return Affine::translate(centre) * what * Affine::translate(-centre);
}
// Angles are stored with 1 as a half turn: a raw 8192 reads as 0.5 and gives a quarter turn.
double half_turns(double value) {
    return value * std::numbers::pi;
}

// How many bytes of numbers follow the child's offset.
int number_bytes(PaintFormat format) {
    switch (format) {
        case PaintFormat::ScaleEvenly:
        case PaintFormat::Rotate:
            return 2;
        case PaintFormat::Translate:
        case PaintFormat::Scale:
        case PaintFormat::Skew:
            return 4;
        case PaintFormat::ScaleEvenlyAround:
        case PaintFormat::RotateAround:
            return 6;
        // ScaleAround and SkewAround: two factors and a centre, four numbers of two bytes.
        default:
            return 8;
    }
}

}  // namespace

std::optional<PaintRecord> read_paint(const FontTable& table, uint64_t at) {
    const uint8_t number = table.u8(at);
    if (at == 0 || number < 1 || number > 32) return {};
    // Each format with numbers is followed by its variable twin.
    const bool varies = number % 2 == 1 && number != 1 && number != 11;
    // Number 13 becomes Transform (12) with varies set. 1 and 11 are odd too, but are formats of
    // their own.
    return PaintRecord{PaintFormat(number - varies), varies, at};
}

PaintNumbers numbers_of(const FontTable& table, const PaintRecord& record, uint64_t from, uint64_t size,
                        const VariationStore& store) {
    const uint64_t at = record.at + from;
    // Without variation, the index is the value that PaintNumbers takes as none, so no deltas are
    // looked up.
    return {table, at, store, record.varies ? table.u32(at + size) : 0xffffffff};
}

bool is_transform(PaintFormat format) {
    // Relies on the enum's order, with all transforms between these two. Twins are already folded
    // into their even format.
    return format >= PaintFormat::Transform && format < PaintFormat::Composite;
}

Affine read_transform(const FontTable& table, const PaintRecord& record, const VariationStore& store) {
    if (record.format == PaintFormat::Transform) {
        // The matrix lies apart from its record, at an offset stored after the format byte and the
        // child's three-byte offset. A record made up for that place keeps the varies flag, so the
        // index is found behind the 24 bytes of the matrix.
        const PaintRecord matrix{record.format, record.varies, record.at + table.u24(record.at + 4)};
        PaintNumbers n = numbers_of(table, matrix, 0, 24, store);
        Affine m;
        for (double* value : {&m.a, &m.b, &m.c, &m.d, &m.e, &m.f}) *value = n.fixed();
        return m;
    }
    PaintNumbers n = numbers_of(table, record, 4, uint64_t(number_bytes(record.format)), store);
    const auto scale = [&] {
        // Separate declarators are evaluated left to right; as two function arguments, the reads
        // could happen in either order.
        const double x = n.part(), y = n.part();
        return Affine::scale(x, y);
    };
    const auto even_scale = [&] {
        const double both = n.part();
        return Affine::scale(both, both);
    };
    const auto turn = [&] { return Affine::rotate(half_turns(n.part())); };
    const auto skew = [&] {
        const double x = n.part(), y = n.part();
        return Affine{1, std::tan(half_turns(y)), -std::tan(half_turns(x)), 1, 0, 0};
    };
    // The argument is evaluated before the body runs, so the factors are read before the centre,
    // as they are stored.
    const auto centred = [&](const Affine& what) { return around(n.point(), what); };
    switch (record.format) {
        case PaintFormat::Translate:
            return Affine::translate(n.point());
        case PaintFormat::Scale:
            return scale();
        case PaintFormat::ScaleAround:
            return centred(scale());
        case PaintFormat::ScaleEvenly:
            return even_scale();
        case PaintFormat::ScaleEvenlyAround:
            return centred(even_scale());
        case PaintFormat::Rotate:
            return turn();
        case PaintFormat::RotateAround:
            return centred(turn());
        case PaintFormat::Skew:
            return skew();
        case PaintFormat::SkewAround:
            return centred(skew());
        default:
            return {};
    }
}

}  // namespace stage
