// Hearing what a job's video says, in turn with all others who do.
#pragma once

#include "video_jobs/context.h"
#include "video_store/transcript.h"

namespace app {

VideoAnswer<std::vector<TranscriptLine>> transcribe_in_turn(const VideoJobContext& job,
                                                            const std::filesystem::path& recogniser,
                                                            const std::filesystem::path& model);

// Of a job with next to no transcript: real speech stays, and what a recogniser makes up is heard again, with
// which the job's record and result are put right. True when the lines are new.
bool check_transcript(const VideoJobContext& job, const VideoReport& report, stage::JsonValue& record,
                      std::vector<TranscriptLine>& lines);

// As results hold them.
stage::JsonValue::Array transcript_json(const std::vector<TranscriptLine>& lines);

}  // namespace app
