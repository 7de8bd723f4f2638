// What the codecs of still pictures make of a file, before it is turned upright and brought to sRGB.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

#include "stage-media/picture.h"

namespace stage {

// What the first bytes of a pixel are.
enum class SampleSpace : uint8_t {
    Rgb,   // red, green, blue, alpha
    Gray,  // the same with three equal colours
    Cmyk,  // four inks, 255 being full ink; opaque
};

struct Still {
    FrameSize size;
    Pixels pixels;  // four bytes each
    SampleSpace space = SampleSpace::Rgb;
    std::string icc;          // the colour profile, or nothing
    int orientation = 1;      // as EXIF counts: 1 to 8
    bool associated = false;  // the colours are multiplied by the alpha
};

// "이미지 읽기 실패: {}"
std::unexpected<MediaError> read_failure(std::string_view reason);

// A whole file, or `refusal` when it has more bytes than that.
MediaResult<std::string> read_limited(const std::filesystem::path& file, uintmax_t largest,
                                      std::string_view refusal);

// Each checks the size before it decodes.
MediaResult<Still> decode_jpeg(std::string_view file);
// Photos that are too large come at a half, a quarter or an eighth of their size.
MediaResult<Still> decode_shrunk_jpeg(std::string_view file);
MediaResult<Still> decode_png(std::string_view file);
MediaResult<Still> decode_webp(std::string_view file);
MediaResult<Still> decode_gif(std::string_view file);
MediaResult<Still> decode_bmp(std::string_view file);
MediaResult<Still> decode_tga(std::string_view file);
MediaResult<Still> decode_tiff(const std::filesystem::path& file);
MediaResult<DecodedImage> decode_exr(const std::filesystem::path& file);

// The orientation in EXIF data, which begins with its byte order. 1 when it names none.
int exif_orientation(std::string_view exif);

// The last steps for all: turns the picture upright, divides by an associated alpha, and converts to sRGB.
MediaResult<DecodedImage> finish_still(Still still);
MediaResult<DecodedImage> finish_rgba8_image(uint32_t width, uint32_t height, Pixels pixels,
                                             std::string_view icc, bool associated_alpha,
                                             SampleSpace space = SampleSpace::Rgb);

void turn_upright(Still& still);

}  // namespace stage
