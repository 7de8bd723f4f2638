// Measures the length of media files whose headers don't contain it.
#pragma once

#include <filesystem>

#include "stage-media/process.h"

namespace stage {

// ffmpeg prints this if it estimated the length from the file's size.
inline constexpr std::string_view guessed_length_mark = "Estimating duration from bitrate";

struct MediaLength {
    double seconds = 0;     // from the first picture or sound to the end of the last one
    uint64_t pictures = 0;  // in the first video stream
};
// Reads all packets of the first video and the first sound stream without decoding them. Ignores what can't
// be read.
MediaLength measure_media(const Ffmpeg& ffmpeg, const std::filesystem::path& file);

}  // namespace stage
