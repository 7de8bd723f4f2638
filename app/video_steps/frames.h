// Lets a model describe each picture of a video.
#pragma once

#include "video_steps/step.h"
#include "video_tools/pictures/scan_frames.h"

namespace app {

// Reports a step: its name for the program, a text for people, and the progress.
using VideoReport =
    std::function<void(const std::string& step, const std::string& label, std::optional<double> ratio)>;

// Returns the record "frame_scan". If a request fails, everything fails.
VideoAnswer<stage::JsonValue> analyze_frames_in_batches(const AiClient& client, std::string_view title,
                                                        std::string_view domain, const ScanFrameSet& set,
                                                        const VideoReport& report);

// If there are many pictures, keeps 48 that are evenly distributed.
std::vector<ScanFrame> thin_frames(std::vector<ScanFrame> frames);

}  // namespace app
