// What was misheard in a video's speech, and what the video is about.
#pragma once

#include <span>

#include "video_steps/step.h"
#include "video_store/transcript.h"

namespace app {

struct AboutVideo {
    std::string title, description;
    std::span<const TranscriptLine> lines;
};

// A list of {idx, original, fixed, reason, sure}: lines by number, each of them with another text.
VideoAnswer<stage::JsonValue::Array> correct_transcript_with_ai(const AiClient& client,
                                                                std::string_view domain,
                                                                const AboutVideo& video);
// Entries for lines that don't exist are passed over.
std::vector<TranscriptLine> apply_transcript_corrections(std::vector<TranscriptLine> lines,
                                                         const stage::JsonValue::Array& corrections);

// The domain of a job: the stored one, or, where that is "auto", one that the model chooses and that is
// stored.
VideoAnswer<std::string> classify_video_content(const AiClient& client, const std::string& job,
                                                const AboutVideo& video);
// More is known now than when a model chose: it chooses again. What a user has chosen stays.
VideoAnswer<void> forget_guessed_domain(const std::string& job);

}  // namespace app
