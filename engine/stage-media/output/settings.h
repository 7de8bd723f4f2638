// What a video file can be written as, and the arguments that make ffmpeg write it.
#pragma once

#include <cstdint>
#include <string_view>
#include <variant>

#include "stage-core/frame_time.h"
#include "stage-core/pixels.h"
#include "stage-media/process.h"

namespace stage {

enum class VideoCodec : uint8_t { H264, Hevc, ProRes422, PngMov, ProRes4444, Vp9, Av1, Gif };
// A constant quality or a bit rate; others always write all there is.
bool codec_takes_quality(VideoCodec codec);

enum class ColorMode : uint8_t { SdrLimited, SdrFull, Sdr10, HdrPq, HdrHlg };

// Of the constant quality that an encoder holds: the less, the better.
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
    FpsParts fps;
    // Ticks a second of the video track: with the numerator of the rate, every frame begins on a tick.
    uint32_t timescale() const { return fps.num(); }
};

// Whether frames of so many bits are handed over as YuvRows makes them, and not as RGBA.
bool takes_yuv(const OutputSettings& settings, uint8_t bits);

// Says before a raw input what its colours are. Since 7 ffmpeg goes by the frames themselves, and not by what
// is said of the output.
void add_raw_color_args(ChildCommand& command, const OutputSettings& settings, uint8_t bits);

// Appends the encoder's arguments to a command whose input is raw video; the path comes after them. Gives the
// file extension.
MediaResult<std::string_view> add_video_encoder_args(ChildCommand& command, const OutputSettings& settings,
                                                     uint8_t bits = 8);

// The refusal of a GIF with sound, for callers to give before a frame is written.
MediaError make_gif_audio_error();

// "영상 출력: {}"
std::unexpected<MediaError> output_error(std::string_view reason);

}  // namespace stage
