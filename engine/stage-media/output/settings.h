// The formats in which video files can be written, with the ffmpeg arguments for them.
#pragma once

#include <cstdint>
#include <string_view>
#include <variant>

#include "stage-core/frame_time.h"
#include "stage-core/pixels.h"
#include "stage-media/process.h"

namespace stage {

enum class VideoCodec : uint8_t { H264, Hevc, ProRes422, PngMov, ProRes4444, Vp9, Av1, Gif };
// Whether the codec accepts a constant quality or a bit rate. The others always keep everything.
bool codec_takes_quality(VideoCodec codec);

enum class ColorMode : uint8_t { SdrLimited, SdrFull, Sdr10, HdrPq, HdrHlg };

// Constant quality. Smaller values are better.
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
    // Ticks per second in the video track. With the numerator of the frame rate, every frame starts on a
    // tick.
    uint32_t timescale() const { return fps.num(); }
};

// Whether frames with this many bits are sent in the form of YuvRows instead of RGBA.
bool takes_yuv(const OutputSettings& settings, uint8_t bits);

// Adds the input's colour properties before a raw input. ffmpeg 7 and later uses these and ignores the
// options of the output.
void add_raw_color_args(ChildCommand& command, const OutputSettings& settings, uint8_t bits);

// Adds the encoder's arguments to a command that reads raw video. The caller adds the path after them.
// Returns the file extension.
MediaResult<std::string_view> add_video_encoder_args(ChildCommand& command, const OutputSettings& settings,
                                                     uint8_t bits = 8);

// Returns the error for a GIF with sound, so that callers can refuse it before writing any frame.
MediaError make_gif_audio_error();

// Returns "영상 출력: {}".
std::unexpected<MediaError> output_error(std::string_view reason);

}  // namespace stage
