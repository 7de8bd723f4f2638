// Asks a language model a question and returns its answer as JSON. This can take minutes, so call it on a
// thread of its own, and don't hold a lock, a database connection or one of ffmpeg's slots meanwhile.
//
//     AiClient client = TRY(new_ai_client(TRY(load_anthropic_api_key(app)), folder, job));
//     JsonValue answer = TRY(ai_ask_json(ai_client_for_step(client, "scene", "장면 만들기"), {prompt, images,
//     schema}));
//
// Not every agent follows the schema, so check the answer.
#pragma once

#include <variant>

#include "agents/question/messages_api.h"
#include "agents/question/pool.h"
#include "command/command.h"

namespace app {

// Uses list prices. Returns 0 for unknown models.
double ai_cost(const AiUsage& usage, std::string_view requested_model);
// Returns the model that was chosen for work on videos.
std::string video_model_setting();

struct CliAccountPool {};  // any account that is able to answer
struct ClaudeCodeCli {
    std::string program;
};
struct AiCallContext {
    std::filesystem::path database;
    std::string job, step, label;  // the step is for the program, the label for people
};
struct AiClient {
    std::variant<CliAccountPool, MessagesApi, ClaudeCodeCli> kind;
    std::filesystem::path folder;  // where the agent runs and may read; empty: a new one for each question
    std::string model;
    std::optional<AiCallContext> log = {};  // each call is recorded there
};

struct AiRequest {
    std::string prompt;
    std::vector<ReferenceImage> images = {};
    stage::JsonValue schema = {};
    bool web = false;  // the agent may search the web and read there
    PoolWording wording = {};
    // For questions with a single text "answer": called as the text grows, if the agent supports that.
    std::function<void(std::string_view)> on_text = {};
};

// Returns nothing if the user has stored none. The keyring is only opened if there is a key.
stage::Result<std::optional<std::string>, std::string> load_anthropic_api_key(App& app);
// `job` is the video for which the work is done, if any. The key is there for future kinds of clients.
stage::Result<AiClient, std::string> new_ai_client(const std::optional<std::string>& key,
                                                   std::filesystem::path job_folder, std::string job);
AiClient ai_client_for_step(AiClient client, std::string step, std::string label);
// For records of who answered.
std::string_view ai_client_name(const AiClient& client);
AgentAnswer ai_ask_json(const AiClient& client, const AiRequest& request);

}  // namespace app
