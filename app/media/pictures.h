// How ffmpeg gives the pictures of a film as all of the program shows them: whole ones, also where the film
// has halves, with square pixels, HDR toned down.
#pragma once

#include <string>

#include "media/cache.h"

namespace app {

enum class PictureForm : uint8_t {
    Jpeg,
    Png,   // for films that something shines through
    Film,  // for an encoder of plain films
    Clear  // for one that keeps what shines through
};
// As single pictures.
PictureForm picture_form(const MediaProbe& probe);

// Behind other filters: from version 7 on, ffmpeg takes these from the pictures and not from its options.
inline constexpr std::string_view film_colors =
    ",setparams=colorspace=bt709:color_primaries=bt709:color_trc=bt709";
// A filter that makes pictures at most so high, with square pixels.
std::string scale_filter(uint32_t height);
// Never enlarged. `before` stands before the input; `timing` is a filter that moves the pictures in time.
stage::Result<stage::ChildCommand, std::string> picture_command(
    const MediaJob& job, PictureForm form, uint32_t height, std::initializer_list<std::string_view> before,
    std::string_view timing = {});

}  // namespace app
