/*
 * Decodes a PNG file held in memory into four bytes per pixel, with its colour profile and
 * orientation beside them. `decode_png` creates a `PngReader`, whose callbacks feed the library
 * from the remaining bytes and keep its error text. The work takes two runs: the header comes
 * first, so that the size is checked before the pixels are allocated, then the picture and the
 * chunks after it. A failure inside a run jumps back to `run`, and the stored text becomes the
 * error.
 */
#include <png.h>
#include <zlib.h>

#include <algorithm>
#include <csetjmp>
#include <cstring>

#include "stage-media/still/still.h"

namespace stage {
namespace {

constexpr size_t max_profile_bytes = 16 << 20;

// If the library fails, it jumps out: see `run`.
struct PngReader {
    png_structp png = nullptr;
    png_infop info = nullptr;
    std::string_view rest;
    char message[256] = {};

    explicit PngReader(std::string_view file) : rest(file) {
        png = png_create_read_struct(PNG_LIBPNG_VER_STRING, this, fail, [](png_structp, png_const_charp) {});
        if (png) info = png_create_info_struct(png);
    }
    // The library holds a pointer to this object, which a copy would not update, and both copies
    // would destroy the same structures.
    PngReader(const PngReader&) = delete;
    ~PngReader() { png_destroy_read_struct(&png, &info, nullptr); }

    static void fail(png_structp png, png_const_charp text) {
        auto* reader = static_cast<PngReader*>(png_get_error_ptr(png));
        // `message` starts as zeros and its last byte is never written, so a text cut at 255
        // characters still ends with a zero.
        std::strncpy(reader->message, text, sizeof reader->message - 1);
        png_longjmp(png, 1);
    }
    static void read(png_structp png, png_bytep out, size_t size) {
        auto* reader = static_cast<PngReader*>(png_get_io_ptr(png));
        // `png_error` doesn't return, so the copy below runs only if `size` bytes are left.
        if (size > reader->rest.size()) png_error(png, "unexpected end of file");
        std::memcpy(out, reader->rest.data(), size);
        reader->rest.remove_prefix(size);
    }

    // Returns false if a call of the library fails. The body must not own anything that needs a destructor.
    template <class Body>
    bool run(Body body) {
        // The function that calls `setjmp` must still be running when the library jumps, so each
        // run sets the target anew.
        if (setjmp(png_jmpbuf(png)) != 0) return false;
        body();
        return true;
    }
};

// The chunk contains the profile's name, a zero, the compression method and the compressed profile.
std::string unpack_profile(std::string_view chunk) {
    size_t name = chunk.find('\0');
    std::string profile;
    if (name == chunk.npos || chunk.size() < name + 2) return "?";  // too short for a profile: refused later
    z_stream stream = {};
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(chunk.data() + name + 2));
    stream.avail_in = uInt(chunk.size() - name - 2);
    if (inflateInit(&stream) != Z_OK) return "?";
    char part[16384];
    // The limit is checked before each part, so the result may exceed it by less than one part.
    // What came out before an error is kept.
    for (int state = Z_OK; state == Z_OK && profile.size() < max_profile_bytes;) {
        stream.next_out = reinterpret_cast<Bytef*>(part);
        stream.avail_out = sizeof part;
        state = inflate(&stream, Z_NO_FLUSH);
        profile.append(part, sizeof part - stream.avail_out);
    }
    inflateEnd(&stream);
    // An empty result would look like a picture without a profile.
    return profile.empty() ? "?" : profile;
}

// Reads the profile directly, since the library would drop one that it considers invalid, and the colours
// would be wrong.
std::string find_profile(PngReader& reader) {
    png_unknown_chunkp chunks = nullptr;
    int count = png_get_unknown_chunks(reader.png, reader.info, &chunks);
    for (int i = 0; i < count; ++i) {
        if (std::memcmp(chunks[i].name, "iCCP", 4) != 0) continue;
        return unpack_profile({reinterpret_cast<const char*>(chunks[i].data), chunks[i].size});
    }
    return {};
}

int find_orientation(PngReader& reader) {
    png_uint_32 size = 0;
    png_bytep exif = nullptr;
    if (!png_get_eXIf_1(reader.png, reader.info, &size, &exif)) return 1;
    return exif_orientation({reinterpret_cast<const char*>(exif), size});
}

}  // namespace

MediaResult<Still> decode_png(std::string_view file) {
    PngReader reader(file);
    if (!reader.info) return read_failure("out of memory");
    png_structp png = reader.png;
    png_infop info = reader.info;
    bool read = reader.run([&] {
        png_set_read_fn(png, &reader, PngReader::read);
        png_set_user_limits(png, 0x7fffffff, 0x7fffffff);  // check_image_size has the better error
        png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_ALWAYS, reinterpret_cast<png_const_bytep>("iCCP"),
                                    1);
        png_read_info(png, info);
    });
    if (!read) return read_failure(reader.message);

    Still still;
    still.size = TRY(check_image_size(png_get_image_width(png, info), png_get_image_height(png, info)));
    still.icc = find_profile(reader);
    // Must come before the second run, which turns grey into RGB and updates the colour type. A
    // palette counts as colour, even if its entries are grey.
    if (!(png_get_color_type(png, info) & PNG_COLOR_MASK_COLOR)) still.space = SampleSpace::Gray;
    size_t stride = size_t(still.size.width) * 4;
    still.pixels.resize(stride * still.size.height);
    // Like the pixels, the row pointers live outside the body, since a jump would skip their
    // destructor.
    std::vector<png_bytep> rows(still.size.height);
    for (size_t y = 0; y < rows.size(); ++y) rows[y] = still.pixels.data() + y * stride;
    read = reader.run([&] {
        // Together these bring every colour type and depth to the four bytes that `stride`
        // assumes: palettes and small depths are expanded, 16 bits become 8, grey is tripled, and
        // pictures without alpha get 255.
        png_set_expand(png);
        png_set_scale_16(png);
        png_set_gray_to_rgb(png);
        png_set_add_alpha(png, 255, PNG_FILLER_AFTER);
        png_set_interlace_handling(png);
        png_read_update_info(png, info);
        png_read_image(png, rows.data());
        png_read_end(png, info);
    });
    if (!read) return read_failure(reader.message);
    still.orientation = find_orientation(reader);  // the chunk may come after the picture
    return still;
}

}  // namespace stage
