// Decodes Targa pictures, which have no signature at the start.
#include <algorithm>

#include "stage-media/still/bytes.h"
#include "stage-media/still/still.h"

namespace stage {
namespace {

// A type byte of 10 splits into kind 2 and the flag 8, which means run-length encoded true colour.
enum Kind : uint8_t { Mapped = 1, True = 2, Gray = 3 };  // plus 8 if run-length encoded

struct TgaHeader {
    uint8_t kind, bits, alpha_bits;
    bool runs, from_right, from_top;
    // The pixel value `map_first` refers to the first stored entry of the map.
    uint16_t map_first, map_size;
    uint8_t map_bits;
};

// Also converts entries of the colour map, so `bits` is then the depth of an entry and not that of
// the pixel's index.
void put_pixel(uint32_t value, int bits, bool gray, bool has_alpha, uint8_t* out) {
    if (gray) {
        out[0] = out[1] = out[2] = uint8_t(value);
        out[3] = bits == 16 ? uint8_t(value >> 8) : 255;
    } else if (bits <= 16) {
        // Five bits per colour, red highest. Adding 15 before dividing by 31 rounds to the nearest
        // value: 31 becomes 255 and 16 becomes 132.
        for (int c = 0; c < 3; ++c) out[c] = uint8_t(((value >> (10 - 5 * c) & 31) * 255 + 15) / 31);
        out[3] = has_alpha && !(value & 0x8000) ? 0 : 255;
    } else {
        for (int c = 0; c < 3; ++c) out[c] = uint8_t(value >> (16 - 8 * c));
        out[3] = bits == 32 && has_alpha ? uint8_t(value >> 24) : 255;
    }
}

bool is_supported(const TgaHeader& h) {
    auto color_bits = [](int bits) { return bits == 15 || bits == 16 || bits == 24 || bits == 32; };
    switch (h.kind) {
        case Mapped:
            return (h.bits == 8 || h.bits == 16) && color_bits(h.map_bits);
        case True:
            return color_bits(h.bits);
        case Gray:
            return h.bits == 8 || h.bits == 16;
        default:
            return false;
    }
}

}  // namespace

MediaResult<Still> decode_tga(std::string_view file) {
    ByteReader reader(file);
    uint8_t id_size = reader.u8();
    reader.skip(1);
    uint8_t kind = reader.u8();
    TgaHeader h = {};
    h.kind = kind & 7;
    h.runs = kind & 8;
    h.map_first = reader.u16();
    h.map_size = reader.u16();
    h.map_bits = reader.u8();
    reader.skip(4);
    uint16_t width = reader.u16(), height = reader.u16();
    h.bits = reader.u8();
    uint8_t flags = reader.u8();
    h.alpha_bits = flags & 15;
    h.from_right = flags & 16;
    h.from_top = flags & 32;
    // One check after all fields is enough, since nothing read so far has been used for a size or
    // an offset.
    if (reader.failed()) return read_failure("TGA header is cut off");
    if (!is_supported(h)) return read_failure("unsupported TGA format");

    Still still;
    still.size = TRY(check_image_size(width, height));
    if (h.kind == Gray) still.space = SampleSpace::Gray;
    reader.skip(id_size);
    // Rounds up to whole bytes, so entries of 15 bits take two.
    const size_t color_bytes = (h.map_bits + 7u) / 8;
    std::vector<uint32_t> map(h.kind == Mapped ? h.map_size : 0);
    for (uint32_t& color : map) color = uint32_t(reader.number(color_bytes));
    if (h.kind != Mapped) reader.skip(h.map_size * color_bytes);  // some programs add an unused colour map

    // Many programs say that there are no alpha bits although the fourth byte is the alpha.
    bool has_alpha = h.alpha_bits > 0 || (h.kind == Mapped ? h.map_bits : h.bits) == 32;
    still.pixels.resize(size_t(width) * height * 4);
    uint32_t value = 0;
    int left = 0;  // pixels left in the current packet
    bool repeated = false;
    // A packet may continue into the next row, because `left` is not reset there. Byte 0x83 gives
    // four pixels with `repeated` set: the first reads a value and the other three reuse it.
    // Without run-length encoding `left` just goes below zero and has no effect.
    for (size_t i = 0; i < size_t(width) * height && !reader.failed(); ++i, --left) {
        bool first = left == 0;
        if (h.runs && first) {
            uint8_t packet = reader.u8();
            left = (packet & 127) + 1;
            repeated = packet & 128;
        }
        if (!h.runs || !repeated || first) value = uint32_t(reader.number((h.bits + 7u) / 8));
        size_t x = i % width, y = i / width;
        if (h.from_right) x = width - 1u - x;
        // Rows are stored from the bottom unless the flag says otherwise, so in a picture of 10
        // rows the first one goes to y = 9.
        if (!h.from_top) y = height - 1u - y;
        uint8_t* out = still.pixels.data() + (y * width + x) * 4;
        if (h.kind == Mapped) {
            // An index below `map_first` wraps to a huge number, so the single comparison with the
            // map's size catches both ends. Such pixels get the value 0, which is black.
            size_t index = value - h.map_first;
            put_pixel(index < map.size() ? map[index] : 0, h.map_bits, false, has_alpha, out);
        } else {
            put_pixel(value, h.bits, h.kind == Gray, has_alpha, out);
        }
    }
    // The loop also stops when the data ends, so a partly filled picture must be rejected here.
    if (reader.failed()) return read_failure("TGA picture is cut off");
    return still;
}

}  // namespace stage
