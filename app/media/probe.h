// What ffmpeg says of a media file, and how large a browser shows a drawing.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "base/process/process.h"
#include "stage-core/pixels.h"

namespace app {

struct MediaProbe {
    std::string matrix = {};    // of the colours: "bt601", "bt709", "bt2020" or "smpte240m"
    std::string transfer = {};  // "smpte2084" or "arib-std-b67"; empty: not HDR
    double duration = 0;        // seconds
    double fps = 0;
    // What the shortest picture would need, where they last differently: screen recordings stand still.
    double finest_fps = 0;
    uint32_t width = 0, height = 0;  // as shown
    bool has_audio = false, mono = false;
    bool has_video = false;  // a cover picture is none
};

// ffmpeg with a file as its input, which may not lead to other files. The error is a text for users.
stage::Result<stage::ChildCommand, std::string> media_command(
    const std::filesystem::path& file, std::initializer_list<std::string_view> before = {});

stage::Result<MediaProbe, std::string> probe_media_file(const std::filesystem::path& file);
// Of a file that doesn't tell its length: all of it is read.
double measure_duration(const std::filesystem::path& file);

MediaProbe parse_ffmpeg_probe_output(std::string_view text);
std::optional<double> parse_clock_seconds(std::string_view text);  // hours:minutes:seconds
std::optional<stage::FrameSize> svg_intrinsic_size(std::string text);

}  // namespace app
