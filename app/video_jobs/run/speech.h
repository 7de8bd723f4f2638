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

// For a film with sound in which nobody speaks.
inline constexpr std::string_view no_voice_over_notice =
    "성우 음성이 없는(BGM 중심) 영상이라 화면 속 온스크린 자막과 스크린샷 중심으로 추출했어요";

// As results hold them.
stage::JsonValue::Array transcript_json(const std::vector<TranscriptLine>& lines);

}  // namespace app
