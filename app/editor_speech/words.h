// Builds words with their times from a recogniser's tokens.
#pragma once

#include <string>
#include <vector>

#include "editor_speech/sound.h"

namespace app {

// A token may contain only part of a letter, so its text is stored as bytes.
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

// Reads the JSON file that the recogniser writes. Returns nothing if it is something else.
std::optional<std::vector<SpeechToken>> read_speech_tokens(std::string_view file);
// Words begin where the pause before them ends. `seconds` is the length of the sound.
std::vector<SpeechWord> build_words(const std::vector<SpeechToken>& tokens, const std::vector<Pause>& pauses,
                                    double seconds);

}  // namespace app
