// What ffmpeg says of a media file, and how large a browser shows a drawing.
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
    std::string format = {};    // of the file: "matroska,webm"
    std::string codec = {};     // of the pictures
    std::string matrix = {};    // of the colours: "bt601", "bt709", "bt2020" or "smpte240m"
    std::string transfer = {};  // "smpte2084" or "arib-std-b67"; empty: not HDR
    double duration = 0;        // seconds
    double start = 0;           // at which its clock begins
    double fps = 0;
    // What the shortest picture would need, where they last differently: screen recordings stand still.
    double finest_fps = 0;
    uint32_t width = 0, height = 0;  // as shown
    bool has_audio = false, mono = false;
    bool has_video = false;  // a cover picture is none
    bool has_alpha = false, is_interlaced = false;
    bool is_length_exact = false;  // else it was guessed, isn't told, or may count what lies before the start
    bool is_in_pieces = false;     // see FilmFile; read from the file itself
};

inline constexpr std::string_view no_ffmpeg_text = "내장 FFmpeg 을 찾지 못했어요";

// ffmpeg with a file as its input, which may not lead to other files. The error is a text for users.
stage::Result<stage::ChildCommand, std::string> media_command(const std::filesystem::path& file,
                                                              std::span<const std::string_view> before);
stage::Result<stage::ChildCommand, std::string> media_command(
    const std::filesystem::path& file, std::initializer_list<std::string_view> before = {});

stage::Result<MediaProbe, std::string> probe_media_file(const std::filesystem::path& file);
// What ffmpeg writes about a file.
stage::Result<std::string, std::string> describe_media_file(const std::filesystem::path& file);
// For codecs whose usual decoder drops transparency: the one that keeps it. Else empty.
std::string_view clear_decoder(std::string_view codec);

// What all of its packets tell together.
stage::MediaLength measure_media_file(const std::filesystem::path& file);

// Why a file can't be used as a film, in a sentence for its owner.
std::string film_fault(const std::filesystem::path& file);

// Makes the first sound of a file begin where its clock does, also when it is first heard later. For "-af".
inline constexpr std::string_view sound_in_time = "aresample=async=1:first_pts=0";

MediaProbe parse_ffmpeg_probe_output(std::string_view text);
std::optional<double> parse_clock_seconds(std::string_view text);  // hours:minutes:seconds
std::optional<stage::FrameSize> svg_intrinsic_size(std::string text);

}  // namespace app
