// One question to a language model, answered as JSON. Whoever asks waits, perhaps for minutes: on a thread of
// its own, without a lock, a database or a place among ffmpeg's runs.
//
//     AiClient client = TRY(new_ai_client(TRY(load_anthropic_api_key(app)), folder, job));
//     JsonValue answer = TRY(ai_ask_json(ai_client_for_step(client, "scene", "장면 만들기"), {prompt, images,
//     schema}));
//
// Not every agent keeps to the schema: check the answer.
#pragma once

#include <variant>

#include "agents/question/messages_api.h"
#include "agents/question/pool.h"
#include "command/command.h"

namespace app {

struct AiModelInfo {
    std::string_view id, name, note;
    double input, output, cache_read, cache_write;  // US dollars for a million tokens
};
// The first one is used where nothing was chosen.
inline constexpr AiModelInfo ai_models[] = {
    {"claude-opus-5-5", "Claude Opus 5.5", "기본 · 정확도와 비용의 균형", 4, 20, 0.2, 5},
    {"claude-sonnet-5-5", "Claude Sonnet 5.5", "Opus의 절반 가격", 2, 10, 0.1, 2.5},
    {"claude-haiku-5-5", "Claude Haiku 5.5", "가장 싸고 빠름 · 정확도는 낮음", 0.1, 0.5, 0.01, 0.125},
    {"claude-fable-5-2", "Claude Fable 5.2", "가장 정확 · 가장 비쌈", 8, 40, 0.2, 10},
};
// At list prices; 0 for a model that isn't listed.
double ai_cost(const AiUsage& usage, std::string_view requested_model);
// The model chosen for work on videos.
std::string video_model_setting();

struct CliAccountPool {};  // whichever account can
struct ClaudeCodeCli {
    std::string program;
};
struct AiCallContext {
    std::filesystem::path database;
    std::string job, step, label;  // step for the program, label for people
};
struct AiClient {
    std::variant<CliAccountPool, MessagesApi, ClaudeCodeCli> kind;
    std::filesystem::path folder;  // where the agent runs, and may read; empty: a new one for each question
    std::string model;
    std::optional<AiCallContext> log = {};  // where each call is noted
};

struct AiRequest {
    std::string prompt;
    std::vector<ReferenceImage> images = {};
    stage::JsonValue schema = {};
    bool web = false;  // it may search and read there
    PoolWording wording = {};
    // For a question whose answer is one text "answer": sees it grow, where an agent shows that.
    std::function<void(std::string_view)> on_text = {};
};

// None when the user stored none. Asks the desktop only when there is one.
stage::Result<std::optional<std::string>, std::string> load_anthropic_api_key(App& app);
// `job` is the video that the work is for, if any. The key stands for later kinds of clients.
stage::Result<AiClient, std::string> new_ai_client(const std::optional<std::string>& key,
                                                   std::filesystem::path job_folder, std::string job);
AiClient ai_client_for_step(AiClient client, std::string step, std::string label);
// For records of what answered.
std::string_view ai_client_name(const AiClient& client);
AgentAnswer ai_ask_json(const AiClient& client, const AiRequest& request);

}  // namespace app
