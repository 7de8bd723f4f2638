/*
 * Decodes a JPEG held in memory to four bytes per pixel, RGBA or inks, with its orientation and
 * profile. read_jpeg calls the library in two guarded runs, first for the header and size, then
 * for the pixels. The Still is filled in between and after them, because an error jumps straight
 * back into run, past any destructors. JpegReader keeps the library's state across both runs and
 * releases it at the end, also after a failure.
 */
#include <cstdio>

#include <jpeglib.h>

#include <jerror.h>

#include <csetjmp>
#include <cstdlib>
#include <cstring>

#include "stage-media/still/still.h"

namespace stage {
namespace {

// Encoders write about ten. Each scan processes the whole picture, so a tiny file could otherwise take very
// long.
constexpr int max_jpeg_scans = 64;

// The library reports errors through a function that must not return. It jumps out of the library, past C
// code only.
struct JpegReader {
    jpeg_decompress_struct jpeg = {};
    jpeg_error_mgr errors = {};
    jpeg_progress_mgr progress = {};
    // Each run sets this anew, because a jump is allowed only while the function that called
    // setjmp is still active.
    std::jmp_buf out;
    char message[JMSG_LENGTH_MAX] = {};

    JpegReader() {
        jpeg.err = jpeg_std_error(&errors);
        jpeg.client_data = this;
        errors.error_exit = fail;
        errors.emit_message = warn;
        errors.output_message = [](j_common_ptr) {};
        progress.progress_monitor = count_scans;
    }
    JpegReader(const JpegReader&) = delete;
    ~JpegReader() { jpeg_destroy_decompress(&jpeg); }

    static void fail(j_common_ptr jpeg) {
        auto* reader = static_cast<JpegReader*>(jpeg->client_data);
        jpeg->err->format_message(jpeg, reader->message);
        std::longjmp(reader->out, 1);
    }
    // Otherwise the missing part of an incomplete file would be grey. Lesser errors are common and harmless.
    static void warn(j_common_ptr jpeg, int level) {
        // Level -1 marks a warning, and 0 or more are trace messages.
        if (level < 0 && jpeg->err->msg_code == JWRN_JPEG_EOF) fail(jpeg);
    }

    static void count_scans(j_common_ptr jpeg) {
        if (reinterpret_cast<j_decompress_ptr>(jpeg)->input_scan_number <= max_jpeg_scans) return;
        auto* reader = static_cast<JpegReader*>(jpeg->client_data);
        std::strcpy(reader->message, "Too many scans");
        std::longjmp(reader->out, 1);
    }

    // Runs calls of the library, and returns false if one fails. The body must not own anything that needs a
    // destructor.
    template <class Body>
    bool run(Body body) {
        if (setjmp(out) != 0) return false;
        body();
        return true;
    }
};

std::string_view marker_text(const jpeg_marker_struct& marker) {
    return {reinterpret_cast<const char*>(marker.data), marker.data_length};
}

int find_orientation(const jpeg_decompress_struct& jpeg) {
    using namespace std::string_view_literals;
    for (const jpeg_marker_struct* marker = jpeg.marker_list; marker; marker = marker->next) {
        std::string_view text = marker_text(*marker);
        // XMP data uses the same marker, so the text decides. Its six bytes come off, as offsets
        // in EXIF count from the byte order mark.
        if (marker->marker == JPEG_APP0 + 1 && text.starts_with("Exif\0\0"sv))
            return exif_orientation(text.substr(6));
    }
    return 1;
}

std::string find_profile(jpeg_decompress_struct& jpeg) {
    JOCTET* data = nullptr;
    unsigned size = 0;
    std::string profile;
    // Joins the parts of a profile that is split over several markers. Without a usable profile
    // the result is empty.
    if (jpeg_read_icc_profile(&jpeg, &data, &size)) profile.assign(reinterpret_cast<char*>(data), size);
    std::free(data);
    return profile;
}

MediaResult<Still> read_jpeg(std::string_view file, bool shrinks) {
    JpegReader reader;
    jpeg_decompress_struct& jpeg = reader.jpeg;
    bool read = reader.run([&] {
        jpeg_create_decompress(&jpeg);
        // Has to come after jpeg_create_decompress, which clears the struct except for err and
        // client_data.
        jpeg.progress = &reader.progress;
        jpeg_mem_src(&jpeg, reinterpret_cast<const unsigned char*>(file.data()), file.size());
        // The library drops these markers unless asked before it reads the header. APP1 holds
        // EXIF, APP2 the ICC profile.
        jpeg_save_markers(&jpeg, JPEG_APP0 + 1, 0xffff);
        jpeg_save_markers(&jpeg, JPEG_APP0 + 2, 0xffff);
        jpeg_read_header(&jpeg, TRUE);
        // If shrinks is set, tries the scales 1, 1/2, 1/4 and 1/8 until the size is accepted, so a
        // width of 40000 can become 20000, 10000 or 5000. If none fits, the check after the run
        // returns the error.
        do jpeg_calc_output_dimensions(&jpeg);
        while (shrinks && !check_image_size(jpeg.output_width, jpeg.output_height) &&
               (jpeg.scale_denom *= 2) <= 8);
    });
    if (!read) return read_failure(reader.message);

    Still still;
    still.size = TRY(check_image_size(jpeg.output_width, jpeg.output_height));
    still.orientation = find_orientation(jpeg);
    still.icc = find_profile(jpeg);
    bool inks = jpeg.jpeg_color_space == JCS_CMYK || jpeg.jpeg_color_space == JCS_YCCK;
    if (inks) still.space = SampleSpace::Cmyk;
    if (jpeg.jpeg_color_space == JCS_GRAYSCALE) still.space = SampleSpace::Gray;
    // The library can't turn inks into RGB, so they stay CMYK and finish_rgba8_image converts them
    // later.
    jpeg.out_color_space = inks ? JCS_CMYK : JCS_EXT_RGBA;

    size_t stride = size_t(still.size.width) * 4;
    still.pixels.resize(stride * still.size.height);
    uint8_t* pixels = still.pixels.data();
    read = reader.run([&] {
        jpeg_start_decompress(&jpeg);
        while (jpeg.output_scanline < jpeg.output_height) {
            JSAMPROW row = pixels + stride * jpeg.output_scanline;
            jpeg_read_scanlines(&jpeg, &row, 1);
        }
        jpeg_finish_decompress(&jpeg);
    });
    if (!read) return read_failure(reader.message);
    if (inks && jpeg.saw_Adobe_marker) {
        for (uint8_t& ink : still.pixels) ink = uint8_t(255 - ink);  // such files store light, not ink
    }
    return still;
}

}  // namespace

MediaResult<Still> decode_jpeg(std::string_view file) {
    return read_jpeg(file, false);
}

// Also accepts pictures that decode_jpeg refuses as too large, if an eighth of their size or more
// fits.
MediaResult<Still> decode_shrunk_jpeg(std::string_view file) {
    return read_jpeg(file, true);
}

}  // namespace stage
