// What each picture of a video shows, read by a model.
#pragma once

#include "video_steps/step.h"
#include "video_tools/pictures/scan_frames.h"

namespace app {

// A run tells of a step: for the program, for people, and how much is done.
using VideoReport =
    std::function<void(const std::string& step, const std::string& label, std::optional<double> ratio)>;

// The record "frame_scan". One failed request fails it all.
VideoAnswer<stage::JsonValue> analyze_frames_in_batches(const AiClient& client, std::string_view title,
                                                        std::string_view domain, const ScanFrameSet& set,
                                                        const VideoReport& report);

// Of many pictures 48, spread evenly.
std::vector<ScanFrame> thin_frames(std::vector<ScanFrame> frames);

}  // namespace app
