// Reads the list of packets that ffmpeg prints for a video track, and derives the frames with their times and
// keyframes.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "stage-media/error.h"

namespace stage {

struct PacketEntry {
    int64_t time = 0, duration = 0;  // in ticks
    bool keyframe = false;
    auto operator<=>(const PacketEntry&) const = default;
};

struct PacketList {
    uint32_t tick_num = 0, tick_den = 0;    // the length of a tick in seconds
    uint32_t width = 0, height = 0;         // as encoded
    uint32_t shape_num = 0, shape_den = 0;  // width divided by height of a pixel; 0 means square
    std::vector<PacketEntry> packets;       // in decoding order
    std::optional<int64_t> last_decode_time;
    std::optional<int64_t> backward_decode_time;  // the first one that is earlier than the one before it
    bool broken = false;                          // whether a line couldn't be read
    bool lacks_times = false;                     // whether some packets don't say when they are shown

    void add_line(std::string_view line);
};

struct FrameIndex {
    std::vector<double> times;  // empty if all frames have the same length
    double tick = 0;            // in seconds
    std::vector<uint64_t> keyframes;
    uint32_t rate_num = 0, rate_den = 0;
    uint64_t frame_count = 0;
    double first_time = 0;  // in seconds
};

// Sorts the packets by the time at which they are shown. Returns an error if the file is damaged.
MediaResult<FrameIndex> build_frame_index(PacketList list);

}  // namespace stage
