// What ffmpeg says about its input in its error output.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "stage-media/error.h"

namespace stage {

struct InputDescription {
    std::string format;           // "mov,mp4,m4a,3gp,3g2,mj2"
    std::optional<double> start;  // seconds
    bool has_audio = false;

    // Of the first video stream that isn't a cover picture.
    bool has_video = false;
    std::string codec, pixel_format;
    std::optional<std::string> color_range, color_matrix, transfer;
    bool has_alpha = false;
    uint16_t rotation = 0;  // clockwise
    bool progressive = true;

    bool is_transport_stream() const { return format == "mpegts"; }
};

MediaResult<InputDescription> read_input_description(std::string_view error_text);

// The last three lines, which hold ffmpeg's reason.
std::string last_error_lines(std::string_view text);

// The HDR transfer that a trace of the video's headers names.
std::optional<std::string> transfer_of_trace(std::string_view error_text);

}  // namespace stage
