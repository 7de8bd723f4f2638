// What hearing speech needs beside the program itself: a recogniser, the user's own or the one that comes
// along, and its model, which is downloaded once. Errors are texts for users.
#pragma once

#include <filesystem>

#include "base/process/process.h"
#include "command/command.h"

namespace app {

std::optional<std::filesystem::path> find_speech_recogniser();
// To its end. A model that it can't read goes, so that pages offer to download it again.
stage::Result<stage::ChildRun, std::string> run_speech_recogniser(stage::ChildCommand command,
                                                                  const std::filesystem::path& model);
// Where the model lies, or will.
stage::Result<std::filesystem::path, std::string> whisper_model_path();

// Sends "video-model-progress" while it goes on. Whoever asks meanwhile waits for the same one.
stage::Result<void, std::string> download_speech_model(App& app);

}  // namespace app
