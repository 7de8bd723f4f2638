// Questions of the video library to models. Each step has a prompt and a schema in `data/`, a row in
// steps.cpp, and a function that reads its answer.
//
//     const JsonValue answer = TRY(ask_step(client, ad_step, {fill(ad_step.text(), title, lines)}));
//
// Questions contain texts by strangers. An answer takes minutes, so don't hold a lock or a database
// connection meanwhile.
#pragma once

#include <optional>

#include "agents/question/ai_client.h"
#include "video_store/query.h"

namespace app {

// For questions about a single video. The agent runs in its folder.
VideoAnswer<AiClient> new_video_client(App& app, const std::string& job);
// For work on the whole library. The agent gets an empty folder for each question, because it reads texts by
// strangers and must not have access to the library's data.
VideoAnswer<AiClient> new_library_client(App& app);

struct AiStep {
    std::string_view key, label;  // for the list of calls
    std::string_view (*prompt)(), (*schema)();
    uint8_t at_once = 1;  // number of requests
    bool web = false;     // the agent may search the web
    PoolWording wording = {};

    std::string_view text() const;  // the prompt, with "{}" for each value
};
extern const AiStep correct_step, classify_step, moments_step, frames_step, dataset_step, comments_step,
    ad_step, moment_products_step, boxes_step, verify_step, terms_step, related_terms_step, dict_terms_step,
    look_step, final_step, marks_step, question_step, chunk_answer_step, topics_step, note_step,
    perspective_step, expert_answer_step, clean_answer_step;

struct StepInput {
    std::string prompt;
    std::vector<ReferenceImage> pictures = {};
    std::string label = {};                              // replaces the step's label
    std::optional<stage::JsonValue> schema = {};         // replaces the step's schema
    std::function<void(std::string_view)> on_text = {};  // see AiRequest
};
// The answer has all required members, and all members have the type in the schema. Others may be missing.
AgentAnswer ask_step(const AiClient& client, const AiStep& step, StepInput input);

// Returns nothing if a required member is missing, which means that the answer was cut off. Removes members
// and entries with the wrong type.
std::optional<stage::JsonValue> fit_answer(stage::JsonValue answer, const stage::JsonValue& schema);

}  // namespace app
