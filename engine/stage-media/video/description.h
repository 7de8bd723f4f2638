// Reads what ffmpeg prints about its input.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "stage-media/error.h"

namespace stage {

struct InputDescription {
    std::string format;           // such as "mov,mp4,m4a,3gp,3g2,mj2"
    std::optional<double> start;  // seconds
    std::vector<bool> sounds;     // whether each sound track can be played

    // These describe the first video stream that isn't a cover picture.
    bool has_video = false;
    std::string codec, pixel_format;
    std::optional<std::string> color_range, color_matrix, transfer;
    bool has_alpha = false;
    uint16_t rotation = 0;  // clockwise
    bool progressive = true;

    bool is_transport_stream() const { return format == "mpegts"; }
    bool has_sound(size_t track = 0) const { return track < sounds.size() && sounds[track]; }
};

MediaResult<InputDescription> read_input_description(std::string_view error_text);

// Whether the sound in such a line ("Stream #0:0: Audio: mp3, 44100 Hz, …") can be played. At a few samples a
// second, each packet would become gigabytes of sound.
bool has_playable_sound(std::string_view stream_line);

// Returns the last three lines, which contain ffmpeg's reason for an error.
std::string last_error_lines(std::string_view text);

// Returns the HDR transfer found in a trace of the video's headers.
std::optional<std::string> transfer_of_trace(std::string_view error_text);

}  // namespace stage
