// Puts the questions of this folder to a model.
#pragma once

#include "agents/question/ai_client.h"
#include "composition/composition.h"

namespace app {

// The analysed video or the project for which the work is done.
using FoundryJob = std::optional<std::string>;

struct AskedStep {
    std::string step, label;  // the step is for the program, the label for people
};
SceneAnswer<stage::JsonValue> ask_foundry_model(App& app, const FoundryJob& job, const AskedStep& step,
                                                const AiRequest& request);

// Returns pictures of an analysed video for models to look at. `frames` is the number of single frames.
std::vector<ReferenceImage> foundry_reference_images(const std::filesystem::path& job_folder,
                                                     uint32_t frames);
SceneAnswer<std::vector<ReferenceImage>> foundry_job_images(const FoundryJob& job);

}  // namespace app
