// Turns speech into words with their times, using a separate recogniser. Errors are texts for users.
#pragma once

#include <mutex>

#include "editor_speech/words.h"

namespace app {

struct SpeechTranscript {
    std::vector<Pause> pauses;
    double seconds = 0;
    std::vector<SpeechWord> words;
};

// Only one recogniser runs at a time, since it uses all processors.
inline std::mutex speech_recognition_lock;

// Times are counted from the start of the range.
stage::Result<SpeechTranscript, std::string> transcribe_media(const std::filesystem::path& file,
                                                              std::optional<SoundRange> range = {});
// Finds only the pauses, which needs no recogniser.
stage::Result<SpeechTranscript, std::string> measure_pauses(const std::filesystem::path& file);

}  // namespace app
