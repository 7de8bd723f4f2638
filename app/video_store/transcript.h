// The words that are spoken in a video, line by line.
#pragma once

#include <span>

#include "base/json/value.h"

namespace app {

struct TranscriptLine {
    std::string text;
    double start = 0, end = 0;  // seconds
    bool operator==(const TranscriptLine&) const = default;
};

// Reads the lines of a job or its result. Invalid entries become lines too, since corrections refer to lines
// by number.
std::vector<TranscriptLine> collect_transcript_lines(const stage::JsonValue& job);
// Returns the next entry that has words, trimmed, and moves `entries` past it.
std::optional<TranscriptLine> next_spoken_transcript_line(std::span<const stage::JsonValue>& entries);

// Returns one line of text for each, with times to a tenth of a second.
std::string timed_text(std::span<const TranscriptLine> lines);
// Returns everything that is said during a part of the video and two seconds around it.
std::string words_around(std::span<const TranscriptLine> lines, double start, double end);

// Recognisers invent one or two long lines when nobody speaks.
bool is_hallucinated_transcript(std::span<const TranscriptLine> lines);

}  // namespace app
