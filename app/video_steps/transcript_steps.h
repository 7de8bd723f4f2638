// Corrects mistakes of speech recognition, and finds out what a video is about.
#pragma once

#include <span>

#include "video_steps/step.h"
#include "video_store/transcript.h"

namespace app {

struct AboutVideo {
    std::string title, description;
    std::span<const TranscriptLine> lines;
};

// Returns a list of {idx, original, fixed, reason, sure}. `idx` is the number of an existing line, and
// `fixed` differs from its text.
VideoAnswer<stage::JsonValue::Array> correct_transcript_with_ai(const AiClient& client,
                                                                std::string_view domain,
                                                                const AboutVideo& video);
// Ignores entries for lines that don't exist.
std::vector<TranscriptLine> apply_transcript_corrections(std::vector<TranscriptLine> lines,
                                                         const stage::JsonValue::Array& corrections);

// Returns the job's kind. If that is "auto", a model chooses one, which is then stored.
VideoAnswer<std::string> classify_video_content(const AiClient& client, const std::string& job,
                                                const AboutVideo& video);
// Call it when more is known about the video, so that the model chooses again. The user's choice is kept.
VideoAnswer<void> forget_guessed_domain(const std::string& job);

}  // namespace app
