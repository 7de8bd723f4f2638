// Finds out what viewers say about a video, and whether it is an advertisement.
#pragma once

#include "video_steps/step.h"

namespace app {

// Returns the comments from the site's data, most popular first.
stage::JsonValue::Array read_comments(const stage::JsonValue& info);

struct VideoFacts {
    std::string title, channel;
    stage::JsonValue dataset;  // null until it is made
};
// Returns one line per comment for the question to a model. Empty if too few viewers have written anything.
std::string comment_lines(const stage::JsonValue::Array& comments);
AgentAnswer sum_up_comments(const AiClient& client, const VideoFacts& video, std::string_view lines);
// Returns `ad` and `reason`.
AgentAnswer judge_advertisement(const AiClient& client, const VideoFacts& video);

}  // namespace app
