// What is said in a video, line by line.
#pragma once

#include <span>

#include "base/json/value.h"

namespace app {

struct TranscriptLine {
    std::string text;
    double start = 0, end = 0;  // seconds
    bool operator==(const TranscriptLine&) const = default;
};

// Of a job or its result: a line for each entry, however it looks, since corrections name lines by number.
std::vector<TranscriptLine> collect_transcript_lines(const stage::JsonValue& job);
// The next entry that says something, trimmed; `entries` moves behind it.
std::optional<TranscriptLine> next_spoken_transcript_line(std::span<const stage::JsonValue>& entries);

// A line of text for each, with its times to a tenth of a second.
std::string timed_text(std::span<const TranscriptLine> lines);
// What is said in a stretch of the video and two seconds around it, as one text.
std::string words_around(std::span<const TranscriptLine> lines, double start, double end);

// One or two long lines with what a recogniser makes up where nobody speaks.
bool is_hallucinated_transcript(std::span<const TranscriptLine> lines);

}  // namespace app
