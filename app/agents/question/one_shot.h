// Asks an agent a question and returns JSON that follows a schema. The agent may look at the pictures, and
// use the web if the job allows it. Everything else is forbidden, because questions contain texts from
// strangers.
#pragma once

#include "agents/command.h"

namespace app {

struct ReferenceImage {
    std::string label, path;
};

// How much one answer used.
struct AiUsage {
    std::string model = {};                                          // the model that answered
    int64_t input = 0, output = 0, cache_read = 0, cache_write = 0;  // tokens
    int64_t web_search = 0, web_fetch = 0;                           // number of requests
    double cost = 0;                                                 // US dollars
    int64_t turns = 0;

    bool operator==(const AiUsage&) const = default;
};

struct OneShotJob {
    std::filesystem::path folder = {};  // where the agent runs and may read
    std::string model = {};
    std::string prompt = {};
    std::vector<ReferenceImage> images = {};
    stage::JsonValue schema = {};
    bool web = false;
    std::string effort = "high";  // empty: the agent's default
};

using AgentAnswer = stage::Result<stage::JsonValue, std::string>;

AgentCommand claude_command(const CliAccount& account, const std::filesystem::path& program,
                            const OneShotJob& job);
AgentCommand agy_command(const CliAccount& account, const std::filesystem::path& program,
                         const OneShotJob& job, std::string_view model);
AgentCommand gemini_command(const CliAccount& account, const std::filesystem::path& program,
                            const OneShotJob& job);
AgentCommand codex_command(const CliAccount& account, const std::filesystem::path& program,
                           const OneShotJob& job, std::string_view stamp);

// Runs the account's agent with its program.
AgentAnswer run_cli_json(const CliAccount& account, const std::filesystem::path& program,
                         const OneShotJob& job, AiUsage& usage);

}  // namespace app
