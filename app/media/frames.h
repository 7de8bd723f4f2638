// Single pictures of videos, for pages that draw them frame by frame. They come from running ffmpegs, one for
// each way in which a video is played, which stay for a while: the next frame is then there at once.
#pragma once

#include "media/cache.h"

namespace app {

// How a page plays a video.
struct FrameStreamKey {
    std::string media, stamp;
    uint64_t source_start = 0;        // microseconds
    uint32_t rate = 0, speed = 1000;  // thousandths
    uint32_t height = 0;
    uint32_t mapping = 0;  // the page's own number for a mapping of times
    bool reverse = false;
    auto operator<=>(const FrameStreamKey&) const = default;
};

inline constexpr double max_frame = 1e12;  // later times don't fit into ffmpeg's microseconds
// JPEG; nothing when there is no picture. Behind the end it is the last one.
using FrameJpeg = std::shared_ptr<const std::string>;
FrameJpeg editor_frame_by_index(const MediaJob& job, const FrameStreamKey& key, uint64_t frame);
FrameJpeg editor_frame_at_time(const MediaJob& job, uint32_t height, uint32_t mapping, bool reverse,
                               double time, double rate);

void drop_frame_streams(const std::string& media);
void clear_frame_streams();

}  // namespace app
