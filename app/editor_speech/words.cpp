/*
 * Turns a recogniser's JSON into tokens, and tokens into words with a start and an end. Tokens are
 * first grouped by how the text is written, and groups without a letter or digit join the word
 * before. Each word's start is then estimated from the token times, or moved to the end of a pause
 * where one fits, which also ends the word before it. Only when all words are known are their ends
 * cut at pauses, and words that lie within a pause removed.
 */
#include "editor_speech/words.h"

#include <algorithm>

#include "base/json/member.h"
#include "base/text/unicode.h"
#include "files/letters.h"

namespace app {

using namespace stage;

namespace {

double time_of(const JsonValue& token) {
    // Without an aligned time, or with a negative one, the end offset is used, which is in
    // milliseconds, or else 0.
    const auto aligned = json_at(token, {"t_dtw"}).number();  // hundredths of a second
    return aligned && *aligned >= 0 ? *aligned / 100
                                    : json_at(token, {"offsets", "to"}).number().value_or(0) / 1000;
}

std::vector<char32_t> letters_of(std::string_view bytes) {
    std::vector<char32_t> letters;
    const std::string text = to_utf8(bytes);
    for (size_t at = 0; at < text.size();) letters.push_back(next_char(text, at));
    return letters;
}

// Kana and ideographs are written without spaces, so each token is a word.
bool is_written_closely(char32_t c) {
    return (c >= 0x3040 && c <= 0x30ff) || (c >= 0x3400 && c <= 0x9fff);
}

bool has_letter_or_digit(std::string_view text) {
    return std::ranges::any_of(letters_of(text), [](char32_t c) { return is_letter(c) || is_number(c); });
}

struct Group {
    std::string bytes;
    double first = 0, last = 0;  // times of its tokens
};

std::vector<Group> group_tokens(const std::vector<SpeechToken>& tokens) {
    std::vector<Group> groups;
    char32_t before = 0;
    for (const SpeechToken& token : tokens) {
        const auto letters = letters_of(token.bytes);
        const char32_t first = letters.empty() ? 0 : letters.front();
        // `before` is 0 after an empty token, so the next one joins the group unless it starts
        // with a space.
        if (groups.empty() || first == ' ' || (is_written_closely(first) && is_written_closely(before))) {
            groups.push_back({"", token.time, token.time});
        }
        groups.back().bytes += token.bytes;
        groups.back().last = token.time;
        before = letters.empty() ? 0 : letters.back();
    }
    return groups;
}

// Returns where a word begins: at the end of the last pause between `prior` and its first token, or halfway
// if there is none.
double find_start(const Group& group, double prior, const SpeechWord* before,
                  const std::vector<Pause>& pauses) {
    for (size_t i = pauses.size(); i-- > 0;) {
        const double end = pauses[i][1];
        // With `prior` 2.0, a first token at 2.42 and a pause ending at 2.4, the word begins at
        // 2.4. The last condition leaves the word before it more than 0.05 s.
        if (end > prior - 0.3 && end <= group.first + 0.05 && (!before || end > before->start + 0.05))
            return end;
    }
    return (prior + group.first) / 2;
}

void cut_at_pauses(SpeechWord& word, const std::vector<Pause>& pauses) {
    // A pause that begins within the word's first 0.06 s doesn't count, as cutting there would
    // leave almost nothing of it.
    const auto pause = std::ranges::find_if(
        pauses, [&](const Pause& pause) { return pause[0] > word.start + 0.06 && pause[0] < word.end; });
    word.end = std::max(pause == pauses.end() ? word.end : (*pause)[0], word.start + 0.05);
}

}  // namespace

std::optional<std::vector<SpeechToken>> read_speech_tokens(std::string_view file) {
    // Tokens may split letters, so the file isn't valid UTF-8: each byte is read as the character with that
    // number. Tabs and line feeds in the text aren't escaped.
    std::string text;
    text.reserve(file.size() + file.size() / 4);
    // Byte 0xEC becomes U+00EC, which takes two bytes here; next_char below turns it back into the
    // one byte.
    for (char c : file) append_char(text, uint8_t(c) < 0x20 ? ' ' : uint8_t(c));
    const auto heard = parse_json(text);
    if (!heard) return std::nullopt;
    std::vector<SpeechToken> tokens;
    for (const JsonValue& segment : list_at(*heard, {"transcription"})) {
        for (const JsonValue& token : list_at(segment, {"tokens"})) {
            const auto* letters = json_at<std::string>(token, {"text"});
            // Skips the recogniser's own marks.
            if (!letters || letters->starts_with("[_") || letters->starts_with("<|")) continue;
            SpeechToken& added = tokens.emplace_back("", time_of(token));
            for (size_t at = 0; at < letters->size();) added.bytes += char(next_char(*letters, at));
        }
    }
    return tokens;
}

std::vector<SpeechWord> build_words(const std::vector<SpeechToken>& tokens, const std::vector<Pause>& pauses,
                                    double seconds) {
    std::vector<SpeechWord> words;
    double last = 0;
    for (const Group& group : group_tokens(tokens)) {
        // Taken before the check for letters, so punctuation also moves the time on which the next
        // start depends.
        const double prior = std::exchange(last, group.last);
        const std::string all = to_utf8(group.bytes);
        const std::string text(trim_white_space(all));
        if (!has_letter_or_digit(text)) {
            if (!words.empty()) words.back().text += text;
            continue;
        }
        SpeechWord* before = words.empty() ? nullptr : &words.back();
        double start = find_start(group, prior, before, pauses);
        // Keeps starts in order, at least 0.04 s apart, unless the end of the sound is reached.
        start = before ? std::min(std::max(start, before->start + 0.04), seconds)
                       : std::clamp(start, 0.0, seconds);
        if (before) before->end = start;
        // The word lasts until the end of the sound unless another follows and sets its end.
        // `before` points into this vector, so it may be invalid afterwards.
        words.push_back({seconds, start, text});
    }
    for (SpeechWord& word : words) cut_at_pauses(word, pauses);
    std::erase_if(words, [&](const SpeechWord& word) {
        return std::ranges::any_of(
            pauses, [&](const Pause& pause) { return pause[0] <= word.start && word.end <= pause[1]; });
    });
    return words;
}

}  // namespace app
