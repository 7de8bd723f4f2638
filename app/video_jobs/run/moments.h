// The moments of a fashion video with the products that each of them shows.
#pragma once

#include "video_jobs/context.h"
#include "video_steps/transcript_steps.h"

namespace app {

// `frame_count`: the stills in the job's folder, one a second.
VideoAnswer<stage::JsonValue::Array> find_moments(const VideoJobContext& job, const AiClient& client,
                                                  const AboutVideo& video, uint64_t frame_count,
                                                  const VideoReport& report);

inline constexpr std::string_view no_speech_moments_notice = "자막이 없어서 20초마다 장면을 골랐어요";

}  // namespace app
