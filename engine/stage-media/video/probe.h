// What there is to know about a video file before a picture of it is decoded.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "stage-core/pixels.h"
#include "stage-media/process.h"
#include "stage-media/source.h"

namespace stage {

enum class AlphaKind : uint8_t { Straight, Premultiplied, Unknown };

struct VideoProbe {
    FileIdentity source;
    // Seconds since the first frame, one for each frame in the order of showing; empty when all frames last
    // equally long.
    std::vector<double> times;
    double tick = 0;                  // how exact these are: the file counts time in such steps
    std::vector<uint64_t> keyframes;  // frame numbers, ascending
    std::string codec;
    std::optional<std::string> color_range;   // "tv", "pc"
    std::optional<std::string> color_matrix;  // "bt709", …
    std::optional<std::string> transfer;      // "smpte2084" or "arib-std-b67"; none: not HDR
    std::string pixel_format;
    bool progressive = true;
    uint32_t width = 0, height = 0;  // as shown: with square pixels, after the rotation
    FrameSize coded;                 // as stored
    uint32_t rate_num = 0, rate_den = 1;
    uint64_t frame_count = 0;
    double duration = 0;    // seconds
    uint16_t rotation = 0;  // clockwise: 0, 90, 180, 270
    bool has_alpha = false;
    bool has_audio = false;
    double start_offset = 0;  // of the first frame, from the start of the file
    AlphaKind alpha_kind = AlphaKind::Unknown;
    uint8_t alpha_layer = 0;  // HEVC: the layer that holds the alpha
    bool transport_stream = false;
    bool makes_times = false;  // ffmpeg works out when some packets are shown: the file doesn't say

    bool has_square_pixels() const {
        return uint64_t(width) * height == uint64_t(coded.width) * coded.height;
    }
    // When frame n is shown.
    double time_of(uint64_t frame) const {
        return frame < times.size() ? times[frame] : double(frame) * rate_den / rate_num;
    }
};

MediaResult<VideoProbe> probe_video(const Ffmpeg& ffmpeg, const std::filesystem::path& source);

}  // namespace stage
