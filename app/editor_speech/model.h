// What hearing speech needs beside the program itself: a recogniser, the user's own or the one that comes
// along, and its model, which is downloaded once. Errors are texts for users.
#pragma once

#include <filesystem>

#include "base/process/process.h"
#include "command/command.h"

namespace app {

std::optional<std::filesystem::path> find_speech_recogniser();
// Its threads sleep while they wait for one another: else it takes ten times as long beside an export.
stage::ChildCommand speech_command(stage::ChildCommand command);
// Where the model lies, or will.
stage::Result<std::filesystem::path, std::string> whisper_model_path();

// Sends "video-model-progress" while it goes on. Whoever asks meanwhile waits for the same one.
stage::Result<void, std::string> download_speech_model(App& app);

}  // namespace app
