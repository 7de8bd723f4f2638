// Finds the moments of a fashion video and the products in each.
#pragma once

#include "video_jobs/context.h"
#include "video_steps/transcript_steps.h"

namespace app {

// `frame_count` is the number of stills in the job's folder, one per second.
VideoAnswer<stage::JsonValue::Array> find_moments(const VideoJobContext& job, const AiClient& client,
                                                  const AboutVideo& video, uint64_t frame_count,
                                                  const VideoReport& report);

inline constexpr std::string_view no_speech_moments_notice = "자막이 없어서 20초마다 장면을 골랐어요";

}  // namespace app
