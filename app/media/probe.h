// Reads ffmpeg's description of media files, and the size at which browsers show drawings.
#pragma once

#include <filesystem>
#include <optional>
#include <span>
#include <string>

#include "base/process/process.h"
#include "stage-core/pixels.h"
#include "stage-media/length.h"

namespace app {

struct MediaProbe {
    std::string format = {};     // of the file, such as "matroska,webm"
    std::string codec = {};      // of the video
    std::string matrix = {};     // "bt601", "bt709", "bt2020" or "smpte240m"
    bool is_full_range = false;  // whether black is 0, not 16
    std::string transfer = {};   // "smpte2084" or "arib-std-b67" for HDR, otherwise empty
    double duration = 0;         // seconds
    double start = 0;            // where the film's clock starts, in seconds
    double fps = 0;
    // The frame rate that its shortest picture would need. It can be far higher than `fps` in screen
    // recordings, whose pictures vary in length.
    double finest_fps = 0;
    uint32_t width = 0, height = 0;  // as shown
    bool has_audio = false, mono = false;
    bool has_video = false;  // cover pictures don't count
    bool has_alpha = false, is_interlaced = false;
    bool is_length_exact = false;  // if false, it is unknown, estimated, or may include time before the start
    bool is_in_pieces = false, is_mirrored = false;  // see FilmFile; read from the file itself
};

inline constexpr std::string_view no_ffmpeg_text = "내장 FFmpeg 을 찾지 못했어요";

// Returns a command that runs ffmpeg with this input, which can't refer to other files. The error is a text
// for users.
stage::Result<stage::ChildCommand, std::string> media_command(const std::filesystem::path& file,
                                                              std::span<const std::string_view> before);
stage::Result<stage::ChildCommand, std::string> media_command(
    const std::filesystem::path& file, std::initializer_list<std::string_view> before = {});

stage::Result<MediaProbe, std::string> probe_media_file(const std::filesystem::path& file);
// Returns ffmpeg's description of a file.
stage::Result<std::string, std::string> describe_media_file(const std::filesystem::path& file);
// Returns the decoder that keeps transparency, if the codec's usual one drops it. Otherwise returns an empty
// text.
std::string_view clear_decoder(std::string_view codec);

// Measures the length by reading all packets.
stage::MediaLength measure_media_file(const std::filesystem::path& file);

// Explains to users in one sentence why a file can't be used as a film.
std::string film_fault(const std::filesystem::path& file);

// A filter for "-af" that keeps the sound in step with the film's clock, even if it starts later.
inline constexpr std::string_view sound_in_time = "aresample=async=1:first_pts=0";

MediaProbe parse_ffmpeg_probe_output(std::string_view text);
std::optional<double> parse_clock_seconds(std::string_view text);  // reads hours:minutes:seconds
std::optional<stage::FrameSize> svg_intrinsic_size(std::string text);

}  // namespace app
