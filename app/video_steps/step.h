// What the video library asks a model: each step is a prompt and a schema in `data/`, a row in steps.cpp, and
// a reader of its answer.
//
//     const JsonValue recipe = TRY(ask_step(client, recipe_step, {fill(recipe_step.text(), title, lines)}));
//
// Questions hold texts of strangers, and whoever asks waits for minutes: without a lock or a connection.
#pragma once

#include <optional>

#include "agents/question/ai_client.h"
#include "video_store/query.h"

namespace app {

// For questions about one video: the agent runs in its folder.
VideoAnswer<AiClient> new_video_client(App& app, const std::string& job);
// For work on the whole library. Each question gets an empty folder: the agent reads strangers' texts, and
// mustn't read the library's data beside them.
VideoAnswer<AiClient> new_library_client(App& app);

struct AiStep {
    std::string_view key, label;  // of its rows in the list of calls
    std::string_view (*prompt)(), (*schema)();
    uint8_t at_once = 1;  // requests
    bool web = false;     // it may search there
    PoolWording wording = {};

    std::string_view text() const;  // the prompt, with "{}" for each value
};
extern const AiStep correct_step, classify_step, moments_step, frames_step, cine_step, motion_step,
    skill_step, recipe_step, tech_step, dataset_step, comments_step, ad_step, moment_products_step,
    boxes_step, verify_step, terms_step, related_terms_step, dict_terms_step, look_step, final_step,
    marks_step, question_step, chunk_answer_step, topics_step, note_step, perspective_step,
    expert_answer_step, clean_answer_step;

struct StepInput {
    std::string prompt;
    std::vector<ReferenceImage> pictures = {};
    std::string label = {};                              // in place of the step's
    std::optional<stage::JsonValue> schema = {};         // likewise
    std::function<void(std::string_view)> on_text = {};  // see AiRequest
};
// The answer has all members that must be there, and none of another kind than the schema says; further ones
// may be missing.
AgentAnswer ask_step(const AiClient& client, const AiStep& step, StepInput input);

// None when a required member is missing: then the answer was cut off. Members and entries of a wrong kind
// are left out.
std::optional<stage::JsonValue> fit_answer(stage::JsonValue answer, const stage::JsonValue& schema);

}  // namespace app
