// Turns the speech in a job's "audio.wav" into text with an outside recogniser. Errors are texts for users.
#pragma once

#include <filesystem>

#include "video_store/query.h"
#include "video_store/transcript.h"

namespace app {

// Takes minutes and uses all processors, so hold `speech_recognition_lock`.
VideoAnswer<std::vector<TranscriptLine>> transcribe_audio(const std::filesystem::path& recogniser,
                                                          const std::filesystem::path& model,
                                                          const std::filesystem::path& folder);

}  // namespace app
