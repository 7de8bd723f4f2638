// Hearing what a job's video says, in turn with all others who do.
#pragma once

#include "video_jobs/context.h"
#include "video_store/transcript.h"

namespace app {

// What hears speech on this computer. The error is a notice for people.
struct SpeechRecogniser {
    std::filesystem::path program, model;
};
VideoAnswer<SpeechRecogniser> find_recogniser_with_model();

VideoAnswer<std::vector<TranscriptLine>> transcribe_in_turn(const VideoJobContext& job,
                                                            const SpeechRecogniser& recogniser);

// Of a job with next to no transcript: real speech stays, and what a recogniser makes up is heard again, with
// which the job's record and result are put right. True when the lines are new.
bool check_transcript(const VideoJobContext& job, const VideoReport& report, stage::JsonValue& record,
                      std::vector<TranscriptLine>& lines);

// In the folder and in the database.
void store_record(const VideoJobContext& job, const stage::JsonValue& record);
// In the job's record and result, for a step that was done again: what it had noted before no longer holds.
void forget_notices(const VideoJobContext& job, stage::JsonValue& record,
                    std::span<const std::string_view> beginnings);

// For a film with sound in which nobody speaks.
inline constexpr std::string_view no_voice_over_notice =
    "성우 음성이 없는(BGM 중심) 영상이라 화면 속 온스크린 자막과 스크린샷 중심으로 추출했어요";

// The beginning of what is noted when nobody could put right what was misheard.
inline constexpr std::string_view no_corrections_notice = "자막 교정을 하지 못했어요";

// As results hold them.
stage::JsonValue::Array transcript_json(const std::vector<TranscriptLine>& lines);

}  // namespace app
