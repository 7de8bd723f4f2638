// How long a media file lasts, where its head doesn't say it.
#pragma once

#include <filesystem>

#include "stage-media/process.h"

namespace stage {

// ffmpeg writes this when it guessed a length from the file's size.
inline constexpr std::string_view guessed_length_mark = "Estimating duration from bitrate";

struct MediaLength {
    double seconds = 0;     // from the first picture or sound to the end of the last
    uint64_t pictures = 0;  // of its first film
};
// Reads all packets of the first film and the first sound, without decoding them. What can't be read counts
// as nothing.
MediaLength measure_media(const Ffmpeg& ffmpeg, const std::filesystem::path& file);

}  // namespace stage
