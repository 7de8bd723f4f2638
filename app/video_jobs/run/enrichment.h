// What can be learned from an analysed video, step by step.
#pragma once

#include "agents/question/ai_client.h"
#include "video_jobs/context.h"

namespace app {

// Whether the transcript's corrections are those of the analysis, or made anew.
enum class Corrections : uint8_t { Stored, New };

// `record`: the job's, or the result of its analysis. Steps that fail leave a note; an error is one that ends
// it all, and its caller writes it down.
VideoAnswer<void> run_video_enrichment(const VideoJobContext& job, const AiClient& client,
                                       const stage::JsonValue& record, const VideoReport& report,
                                       Corrections corrections);

}  // namespace app
