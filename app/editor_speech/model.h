// Speech recognition needs a recogniser, either the user's own or the one in the package, and a model that is
// downloaded once. Errors are texts for users.
#pragma once

#include <filesystem>

#include "base/process/process.h"
#include "command/command.h"

namespace app {

std::optional<std::filesystem::path> find_speech_recogniser();
// Waits until the recogniser ends. Deletes a model that it can't read, so that pages offer to download it
// again.
stage::Result<stage::ChildRun, std::string> run_speech_recogniser(stage::ChildCommand command,
                                                                  const std::filesystem::path& model);
// Returns where the model is or will be stored.
stage::Result<std::filesystem::path, std::string> whisper_model_path();

// Sends "video-model-progress" events. Further calls wait for the download that is running.
stage::Result<void, std::string> download_speech_model(App& app);

}  // namespace app
