// What the decoders of still pictures return, before the picture is turned upright and converted to sRGB.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

#include "stage-media/picture.h"

namespace stage {

// The meaning of the four bytes of a pixel.
enum class SampleSpace : uint8_t {
    Rgb,   // red, green, blue, alpha
    Gray,  // the same, with equal red, green and blue
    Cmyk,  // four inks, where 255 is full ink; opaque
};

struct Still {
    FrameSize size;
    Pixels pixels;  // four bytes per pixel
    SampleSpace space = SampleSpace::Rgb;
    std::string icc;          // the colour profile, or empty
    int orientation = 1;      // 1 to 8, as in EXIF
    bool associated = false;  // whether the alpha is premultiplied
};

// Returns "이미지 읽기 실패: {}".
std::unexpected<MediaError> read_failure(std::string_view reason);

// Reads a whole file. If it is larger than `largest` bytes, returns `refusal` as the error.
MediaResult<std::string> read_limited(const std::filesystem::path& file, uintmax_t largest,
                                      std::string_view refusal);

// Each of these checks the size before decoding.
MediaResult<Still> decode_jpeg(std::string_view file);
// Photos that are too large are reduced to a half, a quarter or an eighth of their size.
MediaResult<Still> decode_shrunk_jpeg(std::string_view file);
MediaResult<Still> decode_png(std::string_view file);
MediaResult<Still> decode_webp(std::string_view file);
MediaResult<Still> decode_gif(std::string_view file);
MediaResult<Still> decode_bmp(std::string_view file);
MediaResult<Still> decode_tga(std::string_view file);
MediaResult<Still> decode_tiff(const std::filesystem::path& file);
MediaResult<DecodedImage> decode_exr(const std::filesystem::path& file);

// Returns the orientation from EXIF data, or 1 if there is none. The data must start with its byte order.
int exif_orientation(std::string_view exif);

// The last steps for all pictures: turns them upright, removes premultiplied alpha and converts them to sRGB.
MediaResult<DecodedImage> finish_still(Still still);
MediaResult<DecodedImage> finish_rgba8_image(uint32_t width, uint32_t height, Pixels pixels,
                                             std::string_view icc, bool associated_alpha,
                                             SampleSpace space = SampleSpace::Rgb);

void turn_upright(Still& still);

}  // namespace stage
