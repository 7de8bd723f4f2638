// Decodes Windows and OS/2 bitmaps.
#include <algorithm>
#include <array>
#include <bit>

#include "stage-media/still/bytes.h"
#include "stage-media/still/still.h"

namespace stage {
namespace {

// Turns the bytes of a bitmap into RGBA pixels with the top row first. read_header moves one
// ByteReader through the header and fills a BmpHeader, which is_supported must accept before
// pixels are read, because the readers below rely on its bit depths. Uncompressed rows go through
// read_row straight into the output, while run-length data is first expanded by read_runs into one
// colour index per pixel. Indices of either kind become colours in put_color.
enum Compression : uint32_t { Plain, RunsOf8, RunsOf4, Fields, FieldsWithAlpha = 6 };

struct BmpHeader {
    // Wider than the 32-bit numbers in the file, so that the height -2147483648 can still be
    // negated.
    int64_t width = 0, height = 0;
    bool from_top = false;
    uint16_t bits = 0;
    uint32_t compression = Plain;
    std::array<uint32_t, 4> masks = {};  // red, green, blue, alpha
    std::vector<std::array<uint8_t, 3>> colors;
    // Counted from the start of the file. Also the limit at which reading the colour table stops.
    uint32_t pixels_at = 0;
};

void read_masks(BmpHeader& header, ByteReader& reader, uint32_t header_size) {
    if (header.compression == Fields || header.compression == FieldsWithAlpha) {
        // The reader has passed 40 header bytes here, so the masks begin at the same place whether
        // a longer header contains them or they follow a short one.
        size_t count = header_size >= 56 || header.compression == FieldsWithAlpha ? 4 : 3;
        for (size_t i = 0; i < count; ++i) header.masks[i] = reader.u32();
    } else if (header.bits == 16) {
        // Five bits per colour, with the highest bit unused.
        header.masks = {0x7c00, 0x3e0, 0x1f, 0};
    } else if (header.bits == 32) {
        // An alpha mask of 0 makes read_row write 255, so the fourth byte of such pixels is
        // ignored.
        header.masks = {0xff0000, 0xff00, 0xff, 0};
    }
}

BmpHeader read_header(ByteReader& reader) {
    constexpr uint32_t file_header = 14, old_header = 12;
    BmpHeader header;
    reader.skip(10);
    header.pixels_at = reader.u32();
    uint32_t size = reader.u32();
    uint32_t color_count = 0;
    bool old = size == old_header;
    if (old) {
        header.width = reader.u16();
        header.height = reader.u16();
        reader.skip(2);
        header.bits = reader.u16();
    } else {
        header.width = reader.i32();
        header.height = reader.i32();
        // A negative height means that the first row in the file is the top one.
        header.from_top = header.height < 0;
        header.height = std::abs(header.height);
        reader.skip(2);
        header.bits = reader.u16();
        header.compression = reader.u32();
        reader.skip(12);
        color_count = reader.u32();
        reader.skip(4);
    }
    read_masks(header, reader, size);
    if (header.bits > 8) return header;
    // After a header of 40 bytes, the colours come after the masks. Longer headers contain the masks.
    reader.seek(std::max<size_t>(reader.at(), size_t(file_header) + size));
    // A missing or excessive count means a full table, such as 16 colours for 4 bits. The old
    // header has no count and always ends up here.
    if (color_count == 0 || color_count > 256) color_count = 1u << header.bits;
    // Stopping at the pixels keeps a table that is shorter than announced from taking pixel bytes
    // as colours.
    for (uint32_t i = 0; i < color_count && !reader.at_end() && reader.at() < header.pixels_at; ++i) {
        uint8_t blue = reader.u8(), green = reader.u8(), red = reader.u8();
        header.colors.push_back({red, green, blue});
        // Entries have a fourth, unused byte, except after the old header.
        if (!old) reader.skip(1);
    }
    return header;
}

// Extracts the bits of a mask and scales them to 0 to 255.
uint8_t masked(uint32_t value, uint32_t mask) {
    // Counting the trailing zeros of an empty mask would give a shift by 32, which is undefined.
    if (mask == 0) return 0;
    // For the mask 0x7c00 the shift is 10 and `most` is 31. A field of 16 becomes (16 * 255 + 15)
    // / 31 = 132, and 31 becomes 255.
    uint32_t most = mask >> std::countr_zero(mask), bits = (value & mask) >> std::countr_zero(mask);
    return uint8_t((uint64_t(bits) * 255 + most / 2) / most);
}

void put_color(const BmpHeader& header, size_t index, uint8_t* out) {
    // An index beyond the table leaves the three colour bytes as they were.
    if (index < header.colors.size()) std::copy_n(header.colors[index].begin(), 3, out);
    out[3] = 255;
}

void read_row(const BmpHeader& header, ByteReader reader, uint8_t* out) {
    uint32_t byte = 0;
    for (int64_t x = 0; x < header.width; ++x, out += 4) {
        if (header.bits <= 8) {
            // Pixels start at the highest bits. With 4 bits, x = 2 reads a new byte and shifts it
            // by 4, then x = 3 has `left` = 4 and takes the lower half of the same byte.
            int left = int(x * header.bits % 8);
            if (left == 0) byte = reader.u8();
            put_color(header, byte >> (8 - header.bits - left) & ((1u << header.bits) - 1), out);
        } else if (header.bits == 24) {
            out[2] = reader.u8(), out[1] = reader.u8(), out[0] = reader.u8(), out[3] = 255;
        } else {
            uint32_t value = uint32_t(reader.number(header.bits / 8));
            for (size_t c = 0; c < 3; ++c) out[c] = masked(value, header.masks[c]);
            out[3] = header.masks[3] ? masked(value, header.masks[3]) : 255;
        }
    }
}

// Reads runs of one or two alternating colours, and pieces that are copied unchanged. A zero byte starts a
// command.
bool read_runs(const BmpHeader& header, ByteReader& reader, std::vector<uint8_t>& indices) {
    bool halves = header.compression == RunsOf4;
    int64_t x = 0, y = 0;
    auto put = [&](uint8_t index) {
        // Runs may go past the edges. Such pixels are dropped, but x still advances, so the
        // position stays right for later commands.
        if (x < header.width && y < header.height) indices[size_t(y * header.width + x)] = index;
        ++x;
    };
    while (!reader.failed()) {
        uint8_t count = reader.u8(), value = reader.u8();
        if (count > 0) {
            for (int i = 0; i < count; ++i) put(halves ? (i % 2 ? value & 15 : value >> 4) : value);
        } else if (value == 0) {
            x = 0, ++y;
        } else if (value == 1) {
            return true;
        } else if (value == 2) {
            // Moves ahead without writing. The skipped pixels keep index 0.
            x += reader.u8(), y += reader.u8();
        } else {
            uint8_t byte = 0;
            for (int i = 0; i < value; ++i) {
                if (!halves || i % 2 == 0) byte = reader.u8();
                put(halves ? (i % 2 ? byte & 15 : byte >> 4) : byte);
            }
            // Copied pieces are padded to an even number of bytes: 5 half-byte pixels take 3 bytes
            // and one of padding, 7 take 4 and none.
            if ((halves ? (value + 1) / 2 : value) % 2) reader.skip(1);
        }
    }
    return false;
}

bool is_supported(const BmpHeader& header) {
    switch (header.compression) {
        case Plain:
            return header.bits == 1 || header.bits == 2 || header.bits == 4 || header.bits == 8 ||
                   header.bits == 16 || header.bits == 24 || header.bits == 32;
        case RunsOf8:
            // Run-length data is accepted only with the bottom row first.
            return header.bits == 8 && !header.from_top;
        case RunsOf4:
            return header.bits == 4 && !header.from_top;
        case Fields:
        case FieldsWithAlpha:
            return header.bits == 16 || header.bits == 32;
        default:
            return false;
    }
}

}  // namespace

MediaResult<Still> decode_bmp(std::string_view file) {
    ByteReader reader(file);
    BmpHeader header = read_header(reader);
    if (reader.failed()) return read_failure("BMP header is cut off");
    if (!is_supported(header)) return read_failure("unsupported BMP format");
    // Clamping keeps a negative width from turning into a huge unsigned one.
    auto side = [](int64_t length) { return uint32_t(std::clamp<int64_t>(length, 0, UINT32_MAX)); };
    Still still;
    still.size = TRY(check_image_size(side(header.width), side(header.height)));
    size_t width = still.size.width, height = still.size.height;
    still.pixels.resize(width * height * 4);
    reader.seek(header.pixels_at);

    bool runs = header.compression == RunsOf8 || header.compression == RunsOf4;
    // Rows are padded to a multiple of 4 bytes: 5 pixels of 24 bits need 15 bytes and take 16.
    size_t stride = (width * header.bits + 31) / 32 * 4;
    std::vector<uint8_t> indices(runs ? width * height : 0);
    if (runs ? !read_runs(header, reader, indices) : reader.rest().size() < stride * height) {
        return read_failure("BMP picture is cut off");
    }
    std::string_view rows = reader.rest();
    for (size_t y = 0; y < height; ++y) {
        // Unless the file starts at the top, its row 0 belongs in the last row of the output.
        uint8_t* out = still.pixels.data() + (header.from_top ? y : height - 1 - y) * width * 4;
        if (!runs) read_row(header, ByteReader(rows.substr(y * stride, stride)), out);
        for (size_t x = 0; runs && x < width; ++x) put_color(header, indices[y * width + x], out + x * 4);
    }
    return still;
}

}  // namespace stage
