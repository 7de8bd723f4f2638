// What hearing speech needs beside the program itself: a recogniser that the user installs, and its model,
// which is downloaded once. Errors are texts for users.
#pragma once

#include <filesystem>

#include "command/command.h"

namespace app {

std::optional<std::filesystem::path> find_speech_recogniser();
// Where the model lies, or will.
stage::Result<std::filesystem::path, std::string> whisper_model_path();

// Sends "video-model-progress" while it goes on. Whoever asks meanwhile waits for the same one.
stage::Result<void, std::string> download_speech_model(App& app);

}  // namespace app
