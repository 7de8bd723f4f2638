// Finds the parts of a fashion video in which clothes are shown.
#pragma once

#include "video_steps/transcript_steps.h"

namespace app {

// Returns up to 30 objects {start, end, summary, mentioned} in the order of the film. Without speech there is
// one every 20 seconds.
VideoAnswer<stage::JsonValue::Array> select_moments(const AiClient& client, const AboutVideo& video,
                                                    uint64_t last_second);

// Limits the moment to the film and adds `frames`, a list of {second, path} with the stills that show it.
stage::JsonValue with_moment_frames(stage::JsonValue moment, const std::filesystem::path& frames,
                                    uint64_t last_second);

}  // namespace app
