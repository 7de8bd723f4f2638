// Finds out everything about a video file that must be known before decoding it.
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
    // When each frame is shown, in seconds since the first one. Empty if all frames have the same length.
    std::vector<double> times;
    double tick = 0;                  // the precision of these times: the step in which the file counts them
    std::vector<uint64_t> keyframes;  // frame numbers in ascending order
    std::string codec;
    std::optional<std::string> color_range;   // "tv" or "pc"
    std::optional<std::string> color_matrix;  // such as "bt709"
    std::optional<std::string> transfer;      // "smpte2084" or "arib-std-b67"; empty unless HDR
    std::string pixel_format;
    bool progressive = true;
    uint32_t width = 0, height = 0;  // as shown: with square pixels and after rotation
    FrameSize coded;                 // as stored
    uint32_t rate_num = 0, rate_den = 1;
    uint64_t frame_count = 0;
    double duration = 0;    // in seconds
    uint16_t rotation = 0;  // clockwise: 0, 90, 180, 270
    bool has_alpha = false;
    bool has_audio = false;
    double start_offset = 0;  // time of the first frame since the start of the file
    AlphaKind alpha_kind = AlphaKind::Unknown;
    uint8_t alpha_layer = 0;  // for HEVC: the layer that contains the alpha
    bool transport_stream = false;
    bool makes_times = false;  // whether ffmpeg must compute times that the file doesn't contain

    bool has_square_pixels() const {
        return uint64_t(width) * height == uint64_t(coded.width) * coded.height;
    }
    // Returns when a frame is shown.
    double time_of(uint64_t frame) const {
        return frame < times.size() ? times[frame] : double(frame) * rate_den / rate_num;
    }
};

MediaResult<VideoProbe> probe_video(const Ffmpeg& ffmpeg, const std::filesystem::path& source);

}  // namespace stage
