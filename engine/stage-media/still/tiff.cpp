/*
 * Decodes TIFF pictures with libtiff into 8-bit samples, four per pixel. The tags are gathered
 * into a `Layout` first, which decides between two paths: plain layouts are read by rows or tiles
 * and converted here, and the rest go through the library's own RGBA conversion. Dimensions and
 * block sizes are checked before the buffers that depend on them are allocated. Orientation and
 * colour profile are only passed on with the result, not applied. Failures return the library's
 * last message, which is kept for each thread.
 */
#include <tiffio.h>

#include <algorithm>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <memory>

#include "stage-media/still/still.h"

namespace stage {
namespace {

// The library reports errors to one handler for the whole program, which stores the texts separately for each
// thread.
thread_local char last_error[1024];

void keep_error(const char*, const char* format, va_list values) {
    std::vsnprintf(last_error, sizeof last_error, format, values);
}

using Tiff = std::unique_ptr<TIFF, decltype(&TIFFClose)>;

// The handlers are global, so a static initializer installs them just once, even if several
// threads open their first file together. Clearing the text keeps a message of an earlier file on
// this thread from being reported for this one.
Tiff open_tiff(const std::filesystem::path& file) {
    [[maybe_unused]] static const bool prepared = [] {
        TIFFSetErrorHandler(keep_error);
        TIFFSetWarningHandler(nullptr);
        return true;
    }();
    last_error[0] = 0;
    return Tiff(TIFFOpen(file.c_str(), "r"), TIFFClose);
}

// The general text covers failures found by our own checks, for which the library reported
// nothing.
std::unexpected<MediaError> tiff_failure() {
    return read_failure(last_error[0] ? last_error : "TIFF picture is damaged");
}

struct Layout {
    uint32_t width = 0, height = 0;
    uint16_t bits = 1, samples = 1, format = SAMPLEFORMAT_UINT, photometric = PHOTOMETRIC_MINISBLACK;
    uint16_t planes = PLANARCONFIG_CONTIG;
    uint16_t extra_count = 0, extra = 0;  // the meaning of the first sample that isn't a colour

    // The minimum keeps the subtraction from wrapping if a file claims more extra samples than
    // samples.
    size_t colors() const { return size_t(samples) - std::min(extra_count, samples); }
    // Whether we read the samples ourselves. The library can convert everything else, but it premultiplies
    // colours by the alpha, can't read floating-point values and converts inks without their profile.
    bool is_simple() const {
        bool deep = (bits == 8 || bits == 16) && format == SAMPLEFORMAT_UINT;
        bool fraction = bits == 32 && format == SAMPLEFORMAT_IEEEFP;
        // The number of colours that the photometric type needs. A palette picture with one sample
        // has one colour but gets 0 here, so it is left to the library.
        size_t wanted = photometric == PHOTOMETRIC_RGB          ? 3
                        : photometric == PHOTOMETRIC_SEPARATED  ? 4
                        : photometric <= PHOTOMETRIC_MINISBLACK ? 1
                                                                : 0;
        return planes == PLANARCONFIG_CONTIG && (deep || fraction) && colors() == wanted && extra_count <= 1;
    }
};

// Fields without a tag keep the defaults of `Layout`. A missing width or height thus stays 0 and
// is passed to the size check in `decode_tiff`.
Layout read_layout(TIFF* tiff) {
    Layout layout;
    TIFFGetField(tiff, TIFFTAG_IMAGEWIDTH, &layout.width);
    TIFFGetField(tiff, TIFFTAG_IMAGELENGTH, &layout.height);
    TIFFGetFieldDefaulted(tiff, TIFFTAG_BITSPERSAMPLE, &layout.bits);
    TIFFGetFieldDefaulted(tiff, TIFFTAG_SAMPLESPERPIXEL, &layout.samples);
    TIFFGetFieldDefaulted(tiff, TIFFTAG_SAMPLEFORMAT, &layout.format);
    TIFFGetFieldDefaulted(tiff, TIFFTAG_PLANARCONFIG, &layout.planes);
    TIFFGetField(tiff, TIFFTAG_PHOTOMETRIC, &layout.photometric);
    uint16_t* extra = nullptr;
    if (TIFFGetField(tiff, TIFFTAG_EXTRASAMPLES, &layout.extra_count, &extra) && layout.extra_count) {
        layout.extra = extra[0];
    }
    return layout;
}

// Returns one sample as 8 bits. The bytes are copied into a variable because `at` may not be
// aligned for wider types.
uint8_t read_sample(const uint8_t* at, const Layout& layout) {
    if (layout.bits == 8) return *at;
    if (layout.bits == 16) {
        uint16_t value;
        std::memcpy(&value, at, 2);
        // Rounds to the nearest value: 65535 becomes 255 and 32768 becomes 128. The product fits
        // into 32 bits.
        return uint8_t((value * 255u + 32767) / 65535);
    }
    float value;
    std::memcpy(&value, at, 4);
    // NaN has to be replaced first, since clamping would let it through and rounding it has no
    // defined result. Values outside 0 to 1 are cut off, and 0.5 becomes 128.
    return uint8_t(std::lround(std::clamp(std::isnan(value) ? 0 : value, 0.f, 1.f) * 255));
}

// Converts `count` neighbouring pixels. A single gray sample is repeated for red, green and blue,
// while four inks fill all four output bytes, which leaves no room for an alpha.
void put_samples(const uint8_t* in, size_t count, const Layout& layout, uint8_t* out) {
    size_t sample = layout.bits / 8, colors = layout.colors();
    for (size_t i = 0; i < count; ++i, in += sample * layout.samples, out += 4) {
        for (size_t c = 0; c < std::max<size_t>(colors, 3); ++c) {
            out[c] = read_sample(in + (colors == 1 ? 0 : c) * sample, layout);
            // Turns the scale around so that 0 is black. The alpha is written after this loop and
            // isn't inverted.
            if (layout.photometric == PHOTOMETRIC_MINISWHITE) out[c] = uint8_t(255 - out[c]);
        }
        if (colors < 4) out[3] = layout.extra_count ? read_sample(in + colors * sample, layout) : 255;
    }
}

// Whole tiles or strips are loaded into memory, whatever size the file claims for them.
bool has_fitting_blocks(TIFF* tiff, FrameSize size) {
    constexpr uint64_t max_pixel_bytes = 20;   // four inks and an alpha as 32-bit floats
    constexpr uint64_t padding = 1024 * 1024;  // small pictures may have tiles of the usual size
    const uint64_t bytes = TIFFIsTiled(tiff) ? TIFFTileSize64(tiff) : TIFFStripSize64(tiff);
    // The limit grows with the picture: 100 x 100 pixels allow (10000 + 1048576) * 20 bytes, about
    // 21 MB. A size of 0 is how the library reports one that it can't compute.
    return bytes > 0 && bytes <= (uint64_t(size.width) * size.height + padding) * max_pixel_bytes;
}

bool read_rows(TIFF* tiff, const Layout& layout, Still& still) {
    std::vector<uint8_t> row(size_t(TIFFScanlineSize64(tiff)));
    // `put_samples` trusts the layout and would read past the end of a shorter row.
    if (row.size() < size_t(layout.width) * layout.samples * layout.bits / 8) return false;
    for (uint32_t y = 0; y < layout.height; ++y) {
        if (TIFFReadScanline(tiff, row.data(), y) < 0) return false;
        put_samples(row.data(), layout.width, layout, still.pixels.data() + size_t(y) * layout.width * 4);
    }
    return true;
}

bool read_tiles(TIFF* tiff, const Layout& layout, Still& still) {
    uint32_t width = 0, height = 0;
    TIFFGetField(tiff, TIFFTAG_TILEWIDTH, &width);
    TIFFGetField(tiff, TIFFTAG_TILELENGTH, &height);
    size_t stride = size_t(width) * layout.samples * layout.bits / 8;
    std::vector<uint8_t> tile(size_t(TIFFTileSize64(tiff)));
    // A height of 0 would divide by zero in the next condition, and a width of 0 would keep the
    // inner loop from advancing. The last condition makes sure that every row read from the tile
    // lies inside the buffer.
    if (width == 0 || height == 0 || tile.size() / height < stride) return false;
    for (uint32_t y = 0; y < layout.height; y += height) {
        for (uint32_t x = 0; x < layout.width; x += width) {
            if (TIFFReadTile(tiff, tile.data(), x, y, 0, 0) < 0) return false;
            // Tiles at the right and bottom edges reach beyond the picture, and only their inner
            // part is copied. With tiles 256 wide, a picture of 300 pixels takes 44 columns from
            // the second one.
            for (uint32_t row = 0; row < std::min(height, layout.height - y); ++row) {
                put_samples(tile.data() + row * stride, std::min(width, layout.width - x), layout,
                            still.pixels.data() + (size_t(y + row) * layout.width + x) * 4);
            }
        }
    }
    return true;
}

// Reads all other layouts.
bool read_with_library(TIFF* tiff, const Layout& layout, Still& still) {
    // The library writes its reason straight into the buffer and expects room for 1024 characters,
    // so `last_error` must not become smaller.
    if (!TIFFRGBAImageOK(tiff, last_error)) return false;
    uint16_t as_stored = 1;  // the orientation is applied later
    TIFFGetFieldDefaulted(tiff, TIFFTAG_ORIENTATION, &as_stored);
    // Asking for the orientation that the file already has makes the library leave the rows and
    // columns as they are. Otherwise the picture would be turned twice. The final 1 stops at the
    // first error.
    return TIFFReadRGBAImageOriented(tiff, layout.width, layout.height,
                                     reinterpret_cast<uint32_t*>(still.pixels.data()), as_stored, 1) == 1;
}

}  // namespace

MediaResult<Still> decode_tiff(const std::filesystem::path& file) {
    Tiff tiff = open_tiff(file);
    if (!tiff) return tiff_failure();
    Layout layout = read_layout(tiff.get());
    Still still;
    still.size = TRY(check_image_size(layout.width, layout.height));
    if (!has_fitting_blocks(tiff.get(), still.size)) return tiff_failure();
    still.pixels.resize(size_t(layout.width) * layout.height * 4);
    still.associated = layout.extra_count && layout.extra == EXTRASAMPLE_ASSOCALPHA;
    uint16_t orientation = 1;
    if (TIFFGetField(tiff.get(), TIFFTAG_ORIENTATION, &orientation)) still.orientation = orientation;
    uint32_t profile_size = 0;
    void* profile = nullptr;
    if (TIFFGetField(tiff.get(), TIFFTAG_ICCPROFILE, &profile_size, &profile)) {
        // The profile belongs to the library and goes away when the file is closed, so it is
        // copied.
        still.icc.assign(static_cast<char*>(profile), profile_size);
    }

    bool read;
    if (layout.is_simple()) {
        if (layout.photometric == PHOTOMETRIC_SEPARATED) still.space = SampleSpace::Cmyk;
        if (layout.photometric <= PHOTOMETRIC_MINISBLACK) still.space = SampleSpace::Gray;
        read = TIFFIsTiled(tiff.get()) ? read_tiles(tiff.get(), layout, still)
                                       : read_rows(tiff.get(), layout, still);
    } else {
        read = read_with_library(tiff.get(), layout, still);
        // Replaces the value set above: the library's output is premultiplied even if the file's
        // own colours weren't.
        still.associated = layout.extra_count > 0;
        if (layout.photometric == PHOTOMETRIC_SEPARATED) still.icc.clear();  // already converted to colours
    }
    if (!read) return tiff_failure();
    return still;
}

}  // namespace stage
