// Speech as words with their times, by an outside recogniser. Errors are texts for users.
#pragma once

#include <mutex>

#include "editor_speech/words.h"

namespace app {

struct SpeechTranscript {
    std::vector<Pause> pauses;
    double seconds = 0;
    std::vector<SpeechWord> words;
};

// One recogniser at a time: it takes all processors.
inline std::mutex speech_recognition_lock;

// Times count from the beginning of the range.
stage::Result<SpeechTranscript, std::string> transcribe_media(const std::filesystem::path& file,
                                                              std::optional<SoundRange> range = {});
// Without words, which needs no recogniser.
stage::Result<SpeechTranscript, std::string> measure_pauses(const std::filesystem::path& file);

}  // namespace app
