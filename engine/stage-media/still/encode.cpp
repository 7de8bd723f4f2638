/*
 * Encodes RGBA pixels in memory as PNG, JPEG or WebP. Each public function first checks the pixel
 * bytes against the size, because row addresses are then worked out from the size alone. libpng
 * and libjpeg report errors by a long jump, so a writer object in the caller owns their state
 * while a separate function makes the calls. After a failure that function returns false, the
 * message is in the writer, and the writer's destructor releases the memory either way.
 */
#include "stage-media/still/encode.h"

#include <cstdio>

#include <jpeglib.h>
#include <png.h>
#include <webp/encode.h>

#include <algorithm>
#include <csetjmp>
#include <cstdlib>
#include <memory>
#include <vector>

namespace stage {
namespace {

std::string size_text(FrameSize size, size_t bytes) {
    return fmt_frame_size_error({size.width, size.height, uint64_t(size.width) * size.height * 4, bytes});
}

struct PngWriter {
    png_structp png = nullptr;
    png_infop info = nullptr;
    std::string out, message;

    PngWriter() {
        // libpng keeps the address of this object for its error callback, so the writer must stay
        // in place and can't be copied.
        png = png_create_write_struct(PNG_LIBPNG_VER_STRING, this, fail, [](png_structp, png_const_charp) {});
        if (png) info = png_create_info_struct(png);
    }
    PngWriter(const PngWriter&) = delete;
    ~PngWriter() { png_destroy_write_struct(&png, &info); }
    // libpng requires that its error function never returns. The text is copied before the jump
    // leaves the library.
    static void fail(png_structp png, png_const_charp text) {
        static_cast<PngWriter*>(png_get_error_ptr(png))->message = text;
        png_longjmp(png, 1);
    }
    static void write(png_structp png, png_bytep bytes, size_t size) {
        static_cast<PngWriter*>(png_get_io_ptr(png))->out.append(reinterpret_cast<char*>(bytes), size);
    }
};

// setjmp needs its own function, in which nothing has a destructor.
bool write_png(PngWriter& writer, FrameSize size, png_bytepp rows) {
    png_structp png = writer.png;
    // Gives 0 now, and comes back with another value when fail jumps here, so an error in any call
    // below ends in this line.
    if (setjmp(png_jmpbuf(png)) != 0) return false;
    png_set_write_fn(png, &writer, PngWriter::write, nullptr);
    png_set_IHDR(png, writer.info, size.width, size.height, 8, PNG_COLOR_TYPE_RGBA, PNG_INTERLACE_NONE,
                 PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    // Such pictures are usually viewed only once. A fast level makes them a tenth larger but takes a third of
    // the time.
    png_set_compression_level(png, 2);
    png_set_filter(png, 0, PNG_FILTER_SUB | PNG_FILTER_UP);
    png_set_sRGB(png, writer.info, PNG_sRGB_INTENT_PERCEPTUAL);
    png_write_info(png, writer.info);
    png_write_image(png, rows);
    png_write_end(png, nullptr);
    return true;
}

struct JpegWriter {
    jpeg_compress_struct jpeg = {};
    jpeg_error_mgr errors = {};
    std::jmp_buf out;
    char message[JMSG_LENGTH_MAX] = {};
    // jpeg_mem_dest allocates this with malloc and the library may replace it as it grows, so it's
    // released with free and read only after jpeg_finish_compress.
    unsigned char* bytes = nullptr;
    unsigned long size = 0;

    JpegWriter() {
        // Must be set before jpeg_create_compress, which can already report an error and keeps
        // only err and client_data when it clears the struct.
        jpeg.err = jpeg_std_error(&errors);
        jpeg.client_data = this;
        errors.error_exit = [](j_common_ptr jpeg) {
            auto* writer = static_cast<JpegWriter*>(jpeg->client_data);
            jpeg->err->format_message(jpeg, writer->message);
            std::longjmp(writer->out, 1);
        };
        errors.output_message = [](j_common_ptr) {};
    }
    JpegWriter(const JpegWriter&) = delete;
    ~JpegWriter() {
        jpeg_destroy_compress(&jpeg);
        std::free(bytes);
    }
};

bool write_jpeg(JpegWriter& writer, FrameSize size, const uint8_t* pixels, int quality) {
    jpeg_compress_struct& jpeg = writer.jpeg;
    if (setjmp(writer.out) != 0) return false;
    jpeg_create_compress(&jpeg);
    jpeg_mem_dest(&jpeg, &writer.bytes, &writer.size);
    jpeg.image_width = size.width;
    jpeg.image_height = size.height;
    jpeg.input_components = 4;
    jpeg.in_color_space = JCS_EXT_RGBX;
    // Picks the file's colour space from in_color_space, so that must be set first. It also resets
    // other settings, so the quality has to follow.
    jpeg_set_defaults(&jpeg);
    jpeg_set_quality(&jpeg, quality, TRUE);
    jpeg_start_compress(&jpeg, TRUE);
    while (jpeg.next_scanline < jpeg.image_height) {
        auto* row = const_cast<uint8_t*>(pixels + size_t(jpeg.next_scanline) * size.width * 4);
        jpeg_write_scanlines(&jpeg, &row, 1);
    }
    jpeg_finish_compress(&jpeg);
    return true;
}

}  // namespace

Result<std::string, std::string> encode_png(FrameSize size, std::span<const uint8_t> pixels) {
    if (!check_frame_bytes(size, pixels.size())) return fail(size_text(size, pixels.size()));
    PngWriter writer;
    if (!writer.info) return fail(std::string("out of memory"));
    std::vector<png_bytep> rows(size.height);
    for (size_t y = 0; y < rows.size(); ++y) {
        rows[y] = const_cast<uint8_t*>(pixels.data()) + y * size.width * 4;
    }
    if (!write_png(writer, size, rows.data())) return fail(writer.message);
    return std::move(writer.out);
}

Result<void, std::string> append_jpeg(std::string& out, FrameSize size, std::span<const uint8_t> pixels,
                                      int quality) {
    if (!check_frame_bytes(size, pixels.size())) return fail(size_text(size, pixels.size()));
    JpegWriter writer;
    if (!write_jpeg(writer, size, pixels.data(), std::clamp(quality, 1, 100))) {
        return fail(std::string(writer.message));
    }
    // Reached only after success, so a failed encoding leaves the caller's data as it was.
    out.append(reinterpret_cast<char*>(writer.bytes), writer.size);
    return {};
}

Result<std::string, std::string> encode_webp(FrameSize size, std::span<const uint8_t> pixels, int quality) {
    if (!check_frame_bytes(size, pixels.size())) return fail(size_text(size, pixels.size()));
    uint8_t* bytes = nullptr;
    const size_t length = WebPEncodeRGBA(pixels.data(), int(size.width), int(size.height),
                                         int(size.width) * 4, float(std::clamp(quality, 1, 100)), &bytes);
    // Takes the buffer over at once, so it's released even if making the string throws.
    const std::unique_ptr<uint8_t, decltype(&WebPFree)> owner(bytes, WebPFree);
    if (!length) return fail(std::string("the picture can't be encoded"));
    return std::string(reinterpret_cast<char*>(bytes), length);
}

}  // namespace stage
