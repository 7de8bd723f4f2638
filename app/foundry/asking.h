// How the tasks of this folder put a question to a model.
#pragma once

#include "agents/question/ai_client.h"
#include "composition/composition.h"

namespace app {

// The analysed video or project that the work is for.
using FoundryJob = std::optional<std::string>;

struct AskedStep {
    std::string step, label;  // step for the program, label for people
};
SceneAnswer<stage::JsonValue> ask_foundry_model(App& app, const FoundryJob& job, const AskedStep& step,
                                                const AiRequest& request);

// Pictures of an analysed video, for models to look at. `frames` says how many single ones it has.
std::vector<ReferenceImage> foundry_reference_images(const std::filesystem::path& job_folder,
                                                     uint32_t frames);
SceneAnswer<std::vector<ReferenceImage>> foundry_job_images(const FoundryJob& job);

}  // namespace app
