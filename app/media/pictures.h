// Commands for ffmpeg that return a film's pictures as the whole program shows them: deinterlaced, with
// square pixels, and with HDR converted to normal colours.
#pragma once

#include <string>

#include "media/cache.h"

namespace app {

enum class PictureForm : uint8_t {
    Jpeg,
    Png,   // for films with transparency
    Film,  // for encoding opaque films
    Clear  // for encoding films with transparency
};
// Returns the form for single pictures.
PictureForm picture_form(const MediaProbe& probe);

// Goes after other filters, since ffmpeg 7 and later takes the colour space from the pictures and ignores its
// own options.
inline constexpr std::string_view film_colors =
    ",setparams=colorspace=bt709:color_primaries=bt709:color_trc=bt709";
// Returns a filter that limits the height and makes pixels square.
std::string scale_filter(uint32_t height);
// Never enlarges pictures. `before` contains options for the input, and `timing` is a filter that changes the
// times of the pictures.
stage::Result<stage::ChildCommand, std::string> picture_command(
    const MediaJob& job, PictureForm form, uint32_t height, std::initializer_list<std::string_view> before,
    std::string_view timing = {});

}  // namespace app
