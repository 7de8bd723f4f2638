/*
 * Finds the width and height of a picture from its headers alone. `read_picture_size` picks a
 * parser by the first bytes of the file and gives it a fresh `ByteReader`. The parsers don't check
 * each read: they return an empty size for data they don't understand, and running past the end is
 * noticed once, after they return.
 */
#include "stage-media/still/size.h"

#include <cstdlib>

#include "stage-media/still/bytes.h"

namespace stage {
namespace {

FrameSize png_size(ByteReader& in) {
    in.set_big_endian(true);
    // Skips the signature of 8 bytes and the length of the first chunk.
    in.seek(12);
    if (in.take(4) != "IHDR") return {};
    const uint32_t width = in.u32();
    return {width, in.u32()};
}

FrameSize jpeg_size(ByteReader& in) {
    in.set_big_endian(true);
    in.seek(2);
    while (!in.failed()) {
        if (in.u8() != 0xff) return {};
        uint8_t marker = in.u8();
        while (marker == 0xff && !in.failed()) marker = in.u8();
        if (marker == 0x01 || (marker & 0xf8) == 0xd0) continue;  // these have no data
        const size_t begin = in.at();
        // The length counts its own two bytes, so it is added to the position before them.
        const size_t next = begin + in.u16();
        // C0 to CF start a frame, except for those that start tables and extensions.
        const bool is_frame =
            marker >= 0xc0 && marker <= 0xcf && marker != 0xc4 && marker != 0xc8 && marker != 0xcc;
        if (is_frame) {
            in.skip(1);
            const uint16_t height = in.u16();
            return {in.u16(), height};
        }
        // The picture data starts at DA, so no frame header came before it. A length below 2 would
        // lead backwards and could repeat the loop forever.
        if (marker == 0xda || next < in.at()) return {};
        in.seek(next);
    }
    return {};
}

FrameSize webp_size(ByteReader& in) {
    in.seek(12);
    const std::string_view chunk = in.take(4);
    in.skip(4);
    if (chunk == "VP8 ") {
        in.skip(3);
        if (in.take(3) != "\x9d\x01\x2a") return {};
        const uint32_t width = in.u16() & 0x3fff;
        return {width, in.u16() & 0x3fffu};
    }
    if (chunk == "VP8L") {
        if (in.u8() != 0x2f) return {};
        const uint32_t bits = in.u32();
        // Both sides are stored less one in 14 bits each: 640×480 is stored as 639 and 479.
        return {(bits & 0x3fff) + 1, (bits >> 14 & 0x3fff) + 1};
    }
    if (chunk != "VP8X") return {};
    in.skip(4);
    const uint32_t width = uint32_t(in.number(3)) + 1;
    return {width, uint32_t(in.number(3)) + 1};
}

FrameSize bmp_size(ByteReader& in) {
    in.seek(14);
    if (in.u32() == 12) {
        const uint16_t width = in.u16();
        return {width, in.u16()};
    }
    // In 64 bits, even the smallest 32-bit number has an absolute value.
    const int64_t width = in.i32(), height = in.i32();
    return {uint32_t(std::abs(width)), uint32_t(std::abs(height))};  // negative for top-down rows
}

struct Format {
    std::string_view mark;
    FrameSize (*size)(ByteReader& in);
};
constexpr Format formats[] = {
    {"\x89PNG\r\n\x1a\n", png_size}, {"\xff\xd8\xff", jpeg_size}, {"RIFF", webp_size}, {"BM", bmp_size}};

}  // namespace

std::optional<FrameSize> read_picture_size(std::string_view file) {
    for (const Format& format : formats) {
        if (!file.starts_with(format.mark)) continue;
        ByteReader in(file);
        const FrameSize size = format.size(in);
        if (!in.failed() && size.width > 0 && size.height > 0) return size;
    }
    return std::nullopt;
}

}  // namespace stage
