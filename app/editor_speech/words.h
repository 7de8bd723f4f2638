// Words with their times, from what a recogniser heard piece by piece.
#pragma once

#include <string>
#include <vector>

#include "editor_speech/sound.h"

namespace app {

// A token may hold only a part of a letter, so its text is bytes.
struct SpeechToken {
    std::string bytes;
    double time = 0;  // seconds
    bool operator==(const SpeechToken&) const = default;
};
struct SpeechWord {
    double end = 0, start = 0;
    std::string text;
    bool operator==(const SpeechWord&) const = default;
};

// From the JSON file that the recogniser writes; none when it isn't one.
std::optional<std::vector<SpeechToken>> read_speech_tokens(std::string_view file);
// A word begins where the pause before it ends. `seconds` is the length of the sound.
std::vector<SpeechWord> build_words(const std::vector<SpeechToken>& tokens, const std::vector<Pause>& pauses,
                                    double seconds);

}  // namespace app
