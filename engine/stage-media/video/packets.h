// The list of packets that ffmpeg prints for a video track, and what follows from it: frames, times,
// keyframes.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "stage-media/error.h"

namespace stage {

struct PacketEntry {
    int64_t time = 0, duration = 0;  // ticks
    bool keyframe = false;
    auto operator<=>(const PacketEntry&) const = default;
};

struct PacketList {
    uint32_t tick_num = 0, tick_den = 0;    // a tick in seconds
    uint32_t width = 0, height = 0;         // as coded
    uint32_t shape_num = 0, shape_den = 0;  // width by height of a pixel; 0: square
    std::vector<PacketEntry> packets;       // in the order of decoding
    std::optional<int64_t> last_decode_time;
    std::optional<int64_t> backward_decode_time;  // the first that went back
    bool broken = false;                          // a line couldn't be read
    bool lacks_times = false;                     // some packets don't say when they are shown

    void add_line(std::string_view line);
};

struct FrameIndex {
    std::vector<double> times;  // empty when all frames last equally long
    double tick = 0;            // seconds
    std::vector<uint64_t> keyframes;
    uint32_t rate_num = 0, rate_den = 0;
    uint64_t frame_count = 0;
    double first_time = 0;  // seconds
};

// Sorts the packets by time of showing. The file may be damaged, so it can fail.
MediaResult<FrameIndex> build_frame_index(PacketList list);

}  // namespace stage
