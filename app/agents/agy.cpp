#include "agents/agy.h"

#include "agents/providers.h"
#include "base/json/file.h"
#include "base/json/member.h"
#include "base/message.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr size_t max_argument = 131071;  // Linux's limit in bytes, without the terminating zero

// Other tool servers that the person has given to the agent.
std::vector<std::string> other_servers(const CliAccount& account) {
    const fs::path home = account_home(account);
    if (home.empty()) return {};
    const JsonValue settings =
        read_json_file_value(home / ".gemini/config/mcp_config.json").value_or(JsonValue());
    const auto* servers = json_at<JsonValue::Object>(settings, {"mcpServers"});
    std::vector<std::string> names;
    for (const auto& [name, server] : servers ? *servers : JsonValue::Object()) {
        if (name != editor_server) names.push_back(name);
    }
    return names;
}

}  // namespace

std::string agy_settings(const CliAccount& account, std::span<const std::string_view> denied_tools) {
    JsonValue::Array deny{"command(*)", "write_file(*)", "execute_url(*)", "read_url(*)"};
    for (const std::string& server : other_servers(account)) deny.push_back(fill("mcp({}/*)", server));
    for (std::string_view tool : denied_tools) deny.push_back(fill("mcp({}/{})", editor_server, tool));
    const JsonValue::Object permissions{{"allow", JsonValue::Array{fill("mcp({}/*)", editor_server)}},
                                        {"deny", std::move(deny)}};
    return json_text(JsonValue::Object{{"permissions", permissions}});
}

void add_agy_model(AgentCommand& command, std::string_view model, std::string_view effort) {
    if (!model.empty()) command.child.add({"--model", model});
    if (model.empty() || is_agy_orchestrator(model)) command.child.add({"--effort", effort});
}

void add_agy_prompt(AgentCommand& command, std::string prompt) {
    if (prompt.starts_with('-')) prompt.insert(0, "\n");  // otherwise it would be taken for an option
    if (prompt.size() > max_argument) {
        const fs::path file = command.child.folder / fill(".agy_prompt_{}.md", unique_stamp());
        command.files.push_back({file, std::move(prompt)});
        prompt = fill("먼저 파일 읽기 도구로 {} 파일을 끝까지 읽고, 그 안에 적힌 요청에 그대로 답해라.",
                      file.native());
    }
    command.child.add({"-p", prompt});
}

}  // namespace app
