// Recognises the speech in a job's video. Only one program does this at a time.
#pragma once

#include "video_jobs/context.h"
#include "video_store/transcript.h"

namespace app {

// The speech recogniser on this computer. The error is a notice for people.
struct SpeechRecogniser {
    std::filesystem::path program, model;
};
VideoAnswer<SpeechRecogniser> find_recogniser_with_model();

VideoAnswer<std::vector<TranscriptLine>> transcribe_in_turn(const VideoJobContext& job,
                                                            const SpeechRecogniser& recogniser);

// Checks a job that has hardly any transcript. Real speech is kept, but text that a recogniser invented is
// replaced by recognising it again, which also corrects the job's record and result. Returns true if the
// lines are new.
bool repair_transcript(const VideoJobContext& job, const VideoReport& report, stage::JsonValue& record,
                       std::vector<TranscriptLine>& lines);

// Stores it in the folder and in the database.
void store_record(const VideoJobContext& job, const stage::JsonValue& record);
// Removes notices from the job's record and result after a step was repeated successfully.
void forget_notices(const VideoJobContext& job, stage::JsonValue& record,
                    std::span<const std::string_view> beginnings);

// For a film with sound but without speech.
inline constexpr std::string_view no_voice_over_notice =
    "성우 음성이 없는(BGM 중심) 영상이라 화면 속 온스크린 자막과 스크린샷 중심으로 추출했어요";

// The start of the notice for a transcript that couldn't be corrected.
inline constexpr std::string_view no_corrections_notice = "자막 교정을 하지 못했어요";

// Returns the form that is used in results.
stage::JsonValue::Array transcript_json(const std::vector<TranscriptLine>& lines);

}  // namespace app
