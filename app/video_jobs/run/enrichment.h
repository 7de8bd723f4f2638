// Learns from an analysed video, step by step.
#pragma once

#include "agents/question/ai_client.h"
#include "video_jobs/context.h"

namespace app {

// Whether to use the existing corrections of the transcript or make new ones.
enum class Corrections : uint8_t { Stored, New };

// `record` is the job's, or the result of its analysis. Failed steps only leave a note. An error ends the
// run, and the caller must record it.
VideoAnswer<void> run_video_enrichment(const VideoJobContext& job, const AiClient& client,
                                       const stage::JsonValue& record, const VideoReport& report,
                                       Corrections corrections);

}  // namespace app
