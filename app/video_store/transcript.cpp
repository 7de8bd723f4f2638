/*
 * Reads transcript entries from JSON and turns them into text or a verdict. Both readers share
 * `read_line`: one collects all entries at once, the other takes them one by one, with the
 * position kept in the caller's span. The remaining functions work on lines that were already
 * read.
 */
#include "video_store/transcript.h"

#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/ascii.h"
#include "base/text/number_text.h"
#include "base/text/unicode.h"

namespace app {

using namespace stage;

namespace {

constexpr double min_filler_seconds = 6;

// These must be in lower case, because `is_filler` lowers the spoken text before it searches for
// them.
constexpr std::string_view fillers[] = {
    "i'll see you next time",   "see you next time", "thank you for watching",
    "thanks for watching",      "subtitles by",      "시청해주셔서 감사합니다",
    "시청해 주셔서 감사합니다", "구독과 좋아요",     "mbc 뉴스",
    "please subscribe"};

// Never fails: a missing or wrong member gives an empty text or 0.
TranscriptLine read_line(const JsonValue& entry) {
    return {std::string(text_at(entry, {"text"})), json_at(entry, {"start"}).number().value_or(0),
            json_at(entry, {"end"}).number().value_or(0)};
}

bool is_punctuation(char c) {
    // Bytes of letters beyond ASCII are negative or above 127, depending on the platform's char.
    // Both are excluded, so trimming can't cut into a Korean letter.
    return c > ' ' && c < 127 && !is_ascii_word(c);
}

bool is_filler(const TranscriptLine& line) {
    if (!(line.end - line.start >= min_filler_seconds)) return false;
    std::string_view said = trim_white_space(line.text);
    while (!said.empty() && is_punctuation(said.front())) said.remove_prefix(1);
    while (!said.empty() && is_punctuation(said.back())) said.remove_suffix(1);
    const std::string lower = lower_case(said);
    return std::ranges::any_of(fillers, [&](std::string_view filler) { return lower.contains(filler); });
}

}  // namespace

std::vector<TranscriptLine> collect_transcript_lines(const JsonValue& job) {
    std::vector<TranscriptLine> lines;
    for (const JsonValue& entry : list_at(job, {"transcript"})) lines.push_back(read_line(entry));
    return lines;
}

std::optional<TranscriptLine> next_spoken_transcript_line(std::span<const JsonValue>& entries) {
    while (!entries.empty()) {
        TranscriptLine line = read_line(entries.front());
        // Moves on before the text is checked, so that blank entries are used up too and the loop
        // ends.
        entries = entries.subspan(1);
        line.text = std::string(trim_white_space(line.text));
        if (!line.text.empty()) return line;
    }
    return std::nullopt;
}

std::string timed_text(std::span<const TranscriptLine> lines) {
    std::string text;
    for (const TranscriptLine& line : lines)
        text += fill("[{}-{}] {}\n", fixed_number(line.start, 1), fixed_number(line.end, 1), line.text);
    return text;
}

std::string words_around(std::span<const TranscriptLine> lines, double start, double end) {
    constexpr double margin = 2;
    std::string words;
    bool is_first = true;
    for (const TranscriptLine& line : lines) {
        // Touching the margin is enough: for a part from 10 to 12, a line that ends at 8 or starts
        // at 14 still counts.
        if (!(line.end >= start - margin && line.start <= end + margin)) continue;
        if (!std::exchange(is_first, false)) words += ' ';
        words += line.text;
    }
    return words;
}

bool is_hallucinated_transcript(std::span<const TranscriptLine> lines) {
    // The size is checked because all_of is true for an empty list, and a transcript without lines
    // isn't invented.
    return (lines.size() == 1 || lines.size() == 2) && std::ranges::all_of(lines, is_filler);
}

}  // namespace app
