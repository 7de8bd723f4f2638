// Single pictures of videos, for pages that draw them frame by frame. They come from running ffmpegs, one for
// each place that is being played, which stay for a while: the next frame is then there at once.
#pragma once

#include "media/cache.h"

namespace app {

// A frame of a clip: `frame` / `fps` seconds after it began, at a time of the video that follows from where
// the clip begins in it and how fast it runs.
struct ClipFrame {
    double source_start = 0;  // seconds
    double fps = 60, speed = 1;
    uint64_t frame = 0;
    uint32_t height = 2160;
};
// A time of the video, where clips don't run evenly.
struct SourceMoment {
    double time = 0;         // seconds
    double fps = 60;         // of whoever shows it
    uint32_t mapping = 0;    // the page's own number for the way that its times take
    bool backwards = false;  // the frames before it come next
    uint32_t height = 2160;
};

inline constexpr double max_frame = 1e12;  // later times don't fit into ffmpeg's microseconds
// A JPEG, or a PNG of a film that something shines through; nothing when there is no picture. Behind the end
// it is the last one.
using FramePicture = std::shared_ptr<const std::string>;
FramePicture editor_frame_by_index(const MediaJob& job, const ClipFrame& wanted);
FramePicture editor_frame_at_time(const MediaJob& job, const SourceMoment& wanted);

void drop_frame_streams(const std::string& media);
void clear_frame_streams();

}  // namespace app
