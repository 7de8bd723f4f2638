// Returns single pictures of videos for pages that draw them frame by frame. Each place being played has its
// own ffmpeg, which keeps running for a while so that the next frame is ready at once.
#pragma once

#include "media/cache.h"

namespace app {

// A frame of a clip, `frame` / `fps` seconds after the clip's start. Its time in the video follows from the
// clip's `source_start` and `speed`.
struct ClipFrame {
    double source_start = 0;  // seconds
    double fps = 60, speed = 1;
    uint64_t frame = 0;
    uint32_t height = 2160;
};
// A time in the video, for clips whose speed changes.
struct SourceMoment {
    double time = 0;         // seconds
    double fps = 60;         // frame rate of the film that shows it
    uint32_t mapping = 0;    // the page's own number for this course of times
    bool backwards = false;  // whether earlier frames will be requested next
    uint32_t height = 2160;
};

// Web views don't end requests for pictures that aren't needed any more. So pages count their turns, and the
// first request of a new turn ends those of earlier ones.
struct FrameViewer {
    std::string page;  // its own random name, or empty if it waits for every picture
    uint64_t turn = 0;
    bool operator==(const FrameViewer&) const = default;
};

inline constexpr double max_frame = 1e12;  // ffmpeg's microseconds can't express later times
// A JPEG, or a PNG if the film has transparency. It is null if there is no picture. After the film's end it
// is the last picture.
using FramePicture = std::shared_ptr<const std::string>;
FramePicture editor_frame_by_index(const MediaJob& job, const ClipFrame& wanted,
                                   const FrameViewer& viewer = {});
FramePicture editor_frame_at_time(const MediaJob& job, const SourceMoment& wanted,
                                  const FrameViewer& viewer = {});

void drop_frame_streams(const std::string& media);
void clear_frame_streams();

}  // namespace app
