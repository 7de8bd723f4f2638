// What a video file can be written as, and the arguments that make ffmpeg write it.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <variant>

#include "stage-core/pixels.h"
#include "stage-media/process.h"

namespace stage {

enum class VideoCodec : uint8_t { H264, Hevc, ProRes422, PngMov, ProRes4444, Vp9, Av1, Gif };
enum class ColorMode : uint8_t { SdrLimited, SdrFull, Sdr10, HdrPq, HdrHlg };

struct Crf {
    uint32_t value;
};
struct Bitrate {
    uint64_t bits_per_second;
};
using Quality = std::variant<std::monostate, Crf, Bitrate>;

struct OutputSettings {
    VideoCodec codec = VideoCodec::H264;
    bool alpha = false;
    ColorMode color = ColorMode::SdrLimited;
    Quality quality;
    FrameSize size;
    uint32_t rate_num = 30, rate_den = 1;
    // Ticks a second of the video track; the rate's numerator keeps every frame exact.
    uint32_t timescale() const { return rate_num; }
};

// Appends the encoder's arguments to a command whose input is raw video; the path comes after them. Gives the
// file extension.
MediaResult<std::string_view> add_video_encoder_args(FfmpegCommand& command, const OutputSettings& settings);

// The refusal of a GIF with sound, for callers to give before a frame is written.
MediaError make_gif_audio_error();

}  // namespace stage
