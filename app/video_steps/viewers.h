// What viewers say of a video, and whether it advertises.
#pragma once

#include "video_steps/step.h"

namespace app {

// The comments of what the site says of a video, the most liked ones first.
stage::JsonValue::Array read_comments(const stage::JsonValue& info);

struct VideoFacts {
    std::string title, channel;
    stage::JsonValue dataset;  // null while none was made
};
// What is asked about: a line for each. Empty where too few viewers say anything.
std::string comment_lines(const stage::JsonValue::Array& comments);
AgentAnswer sum_up_comments(const AiClient& client, const VideoFacts& video, std::string_view lines);
// `ad` and `reason`
AgentAnswer judge_advertisement(const AiClient& client, const VideoFacts& video);

}  // namespace app
