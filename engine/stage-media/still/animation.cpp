/*
 * Decodes each picture of an animated WebP onto the full canvas, encodes it as a PNG and moves the
 * compressed data into one growing animated PNG. AnimatedPng writes its headers when constructed,
 * then needs one add() for each picture in order, and finish() last, which gives its bytes away.
 * As every picture covers the whole canvas, none needs an offset or blending. Limits apply to the
 * file, to the pixels of all pictures together and to the growing result.
 */
#include "stage-media/still/animation.h"

#include <webp/demux.h>
#include <zlib.h>

#include <algorithm>
#include <fstream>
#include <memory>

#include "stage-media/still/encode.h"
#include "stage-media/still/still.h"

namespace stage {
namespace {

constexpr uintmax_t max_file_bytes = 256 << 20;
constexpr size_t max_unpacked_bytes = 512 << 20;
constexpr uint64_t max_unpacked_pixels = 2'000'000'000;  // of all pictures together: a minute's work

std::string big_endian(uint32_t value) {
    return {char(value >> 24), char(value >> 16), char(value >> 8), char(value)};
}
void add_chunk(std::string& png, std::string_view name, std::string_view data) {
    const std::string body = std::string(name) + std::string(data);
    png += big_endian(uint32_t(data.size())) + body;
    // The checksum covers the name and the data, but not the length.
    png += big_endian(uint32_t(crc32(0, reinterpret_cast<const Bytef*>(body.data()), uInt(body.size()))));
}

// Builds an animated PNG by copying the image data of complete PNGs and adding what goes between.
class AnimatedPng {
  public:
    AnimatedPng(FrameSize size, uint32_t count) : size_(size) {
        out_ = "\x89PNG\r\n\x1a\n";
        // Image data is copied unchanged, so the PNGs given to add() must have this format too: 8
        // bits per channel, RGBA. The explicit length keeps the zero bytes in the string.
        add_chunk(out_, "IHDR",
                  big_endian(size.width) + big_endian(size.height) + std::string("\x8\x6\0\0\0", 5));
        add_chunk(out_, "acTL", big_endian(count) + big_endian(1));
    }
    void add(std::string_view png, uint32_t milliseconds) {
        // The duration is a fraction of two 16-bit numbers, here milliseconds over 1000, so it is
        // capped at 65535.
        const std::string time = big_endian(std::min(milliseconds, 65535u)).substr(2) + "\x3\xe8";
        add_chunk(out_, "fcTL",
                  big_endian(number_++) + big_endian(size_.width) + big_endian(size_.height) +
                      std::string(8, '\0') + time + std::string(2, '\0'));
        // Control and data chunks share one sequence of numbers, which is at 1 only after the
        // first control chunk. The first picture stays in plain IDAT chunks, without numbers, so
        // that readers without animation support can show it.
        const bool is_first = number_ == 1;
        // Starts after the 8-byte signature. Each chunk has 12 bytes besides its data: length,
        // name and checksum.
        for (size_t at = 8; at + 12 <= png.size();) {
            const auto byte = [&](size_t i) { return uint32_t(uint8_t(png[at + i])); };
            const uint32_t length = byte(0) << 24 | byte(1) << 16 | byte(2) << 8 | byte(3);
            const std::string_view data = png.substr(at + 8, length);
            if (png.substr(at + 4, 4) == "IDAT") {
                is_first ? add_chunk(out_, "IDAT", data)
                         : add_chunk(out_, "fdAT", big_endian(number_++) + std::string(data));
            }
            at += size_t(length) + 12;
        }
    }
    size_t bytes() const { return out_.size(); }
    std::string finish() {
        add_chunk(out_, "IEND", "");
        return std::move(out_);
    }

  private:
    FrameSize size_;
    std::string out_;
    uint32_t number_ = 0;
};

}  // namespace

bool is_webp_animation(const std::filesystem::path& file) {
    char head[21] = {};
    // If the file is shorter, the rest stays zero and the checks below fail.
    std::ifstream(file, std::ios::binary).read(head, sizeof head);
    const std::string_view bytes(head, sizeof head);
    constexpr char animation_flag = 2;
    // Bytes 4 to 7 hold a size that doesn't matter here. Byte 20 holds the flags of the VP8X
    // chunk, after its name and size.
    return bytes.starts_with("RIFF") && bytes.substr(8, 8) == "WEBPVP8X" && (bytes[20] & animation_flag);
}

MediaResult<std::string> unpack_webp_animation(const std::filesystem::path& path) {
    const std::string file = TRY(read_limited(path, max_file_bytes, "WebP 파일이 너무 크다"));
    const WebPData data = {reinterpret_cast<const uint8_t*>(file.data()), file.size()};
    WebPAnimDecoderOptions options;
    WebPAnimDecoderOptionsInit(&options);
    options.use_threads = 1;
    // The decoder reads from `file` without copying it, so `file` must outlive it.
    const std::unique_ptr<WebPAnimDecoder, decltype(&WebPAnimDecoderDelete)> decoder(
        WebPAnimDecoderNew(&data, &options), WebPAnimDecoderDelete);
    WebPAnimInfo info;
    if (!decoder || !WebPAnimDecoderGetInfo(decoder.get(), &info))
        return read_failure("WebP picture is damaged or cut off");
    const FrameSize size = TRY(check_image_size(info.canvas_width, info.canvas_height));
    // Checked before any picture is decoded: a canvas of 1000×1000 may have up to 2000 pictures.
    if (uint64_t(size.width) * size.height * info.frame_count > max_unpacked_pixels)
        return read_failure("WebP animation is too long");
    AnimatedPng animation(size, info.frame_count);
    uint8_t* canvas = nullptr;
    // The decoder reports when each picture ends, so its duration is the difference from the
    // previous end.
    for (int time = 0, end = 0; WebPAnimDecoderHasMoreFrames(decoder.get()); time = end) {
        if (!WebPAnimDecoderGetNext(decoder.get(), &canvas, &end))
            return read_failure("WebP picture is damaged or cut off");
        const auto png = encode_png(size, {canvas, size_t(size.width) * size.height * 4});
        if (!png) return read_failure(png.error());
        // Browsers show frames for a tenth of a second if their duration is too short to see.
        animation.add(*png, end - time > 10 ? uint32_t(end - time) : 100);
        if (animation.bytes() > max_unpacked_bytes) return read_failure("WebP animation is too long");
    }
    return animation.finish();
}

}  // namespace stage
