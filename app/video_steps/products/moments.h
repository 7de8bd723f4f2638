// The stretches of a fashion video in which clothes are shown.
#pragma once

#include "video_steps/transcript_steps.h"

namespace app {

// {start, end, summary, mentioned} each, at most 30, in the film's order. Without speech there is one every
// 20 seconds.
VideoAnswer<stage::JsonValue::Array> select_moments(const AiClient& client, const AboutVideo& video,
                                                    uint64_t last_second);

// Within the film, with `frames`: the stills that show it, {second, path} each.
stage::JsonValue with_moment_frames(stage::JsonValue moment, const std::filesystem::path& frames,
                                    uint64_t last_second);

}  // namespace app
