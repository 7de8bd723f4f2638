#include "agent_chat/command_line.h"

#include <algorithm>

#include "agent_chat/prompt.h"
#include "agent_chat/store.h"
#include "agent_chat/tool_lists.h"
#include "agents/agy.h"
#include "agents/providers.h"
#include "base/message.h"
#include "base/text/ascii.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;
using Object = JsonValue::Object;
using Array = JsonValue::Array;

namespace {

bool has_tools(const AgentLaunch& launch) {
    return launch.request.surface != ChatSurface::Html;
}

void add_codex(AgentCommand& command, const AgentLaunch& launch) {
    ChildCommand& child = command.child;
    const auto set = [&](std::string_view name, const std::string& value) {
        child.add({"-c", fill("{}={}", name, value)});
    };
    const std::string server = fill("mcp_servers.{}", editor_server);

    child.add({"exec", "-s", "read-only", "-C", launch.workspace.native()});
    if (launch.resume) child.add({"resume", *launch.resume});
    child.add({"--json", "--skip-git-repo-check"});
    set("model_reasoning_effort", json_text(launch.effort));
    set("model_reasoning_summary", json_text("auto"));
    child.add({"--disable", "shell_tool"});
    if (has_tools(launch)) {
        set(server + ".url", json_text(launch.mcp_url));
        set(server + ".default_tools_approval_mode", json_text("approve"));
        const auto tools = reading_tools(launch.request.surface);
        if (launch.request.read_only) {
            set(server + ".enabled_tools", json_text(Array(tools.begin(), tools.end())));
        }
    } else {
        set(server + ".enabled", "false");
    }
    if (!launch.model.empty() && launch.model != "default") child.add({"-m", launch.model});
    for (const std::string& image : launch.request.images) child.add({"-i", image});
    child.add({"-"});
    child.input_text = agent_prompt_with_guidelines(launch.request, launch.resume.has_value());
}

void add_claude(AgentCommand& command, const AgentLaunch& launch) {
    const SendRequest& request = launch.request;
    Object servers;
    if (has_tools(launch)) {
        servers[std::string(editor_server)] = Object{{"type", "http"}, {"url", launch.mcp_url}};
    }
    ChildCommand& child = command.child;
    child.add({"-p", "--output-format", "stream-json", "--include-partial-messages", "--verbose"});
    child.add(
        {"--model", launch.model.empty() ? default_claude_model : launch.model, "--effort", launch.effort});
    child.add({"--permission-mode", "dontAsk", "--strict-mcp-config", "--setting-sources", ""});
    child.add({"--mcp-config", json_text(Object{{"mcpServers", std::move(servers)}})});
    child.add({"--settings", json_text(Object{{"showThinkingSummaries", true}})});
    child.add({"--system-prompt", request.system, "--tools", request.images.empty() ? "" : "Read"});

    const auto allow = [&](const std::string& tool) { child.add({"--allowedTools", tool}); };
    if (request.read_only) {
        for (std::string_view tool : reading_tools(request.surface))
            allow(fill("mcp__{}__{}", editor_server, tool));
    } else {
        allow(fill("mcp__{}", editor_server));
    }
    if (!request.images.empty()) allow(claude_read_rule((launch.workspace / "attachments").native()));
    if (launch.resume) child.add({"--resume", *launch.resume});
    child.input_text =
        agent_image_instruction(request) + agent_prompt_body(request, launch.resume.has_value());
}

std::span<const std::string_view> denied_tools(const AgentLaunch& launch) {
    static constexpr std::string_view all[] = {"*"};
    if (!has_tools(launch)) return all;
    return launch.request.read_only ? changing_tools(launch.request.surface)
                                    : std::span<const std::string_view>();
}

void add_agy(AgentCommand& command, const AgentLaunch& launch) {
    const SendRequest& request = launch.request;
    ChildCommand& child = command.child;
    child.folder = agent_chat_folder(launch.workspace, request.surface, request.chat_id);
    Object servers;
    if (has_tools(launch)) servers[std::string(editor_server)] = Object{{"serverUrl", launch.mcp_url}};
    const fs::path settings = child.folder / ".agents";
    command.folders.push_back(settings);
    command.files.push_back(
        {settings / "mcp_config.json", json_text(Object{{"mcpServers", std::move(servers)}})});

    child.add({"--output-format", "stream-json", "--disable-slash-commands"});
    child.add({"--settings", agy_settings(launch.account, denied_tools(launch))});
    add_agy_model(command, agy_model_for_effort(launch.model, launch.effort), launch.effort);
    if (launch.resume) child.add({"--conversation", *launch.resume});
    add_agy_prompt(command, agent_image_instruction(request) +
                                agent_prompt_with_guidelines(request, launch.resume.has_value()));
}

struct Kind {
    std::string_view provider;
    void (*add)(AgentCommand& command, const AgentLaunch& launch);
};
constexpr Kind kinds[] = {{"codex", add_codex}, {"claude", add_claude}, {"gemini", add_agy}};

}  // namespace

bool is_plain_id(std::string_view id) {
    const auto is_plain = [](char c) { return is_ascii_word(c) || c == '_' || c == '-'; };
    return !id.empty() && std::ranges::all_of(id, is_plain);
}

bool is_session_id(std::string_view id) {
    return is_plain_id(id) && !id.starts_with('-');
}

Result<AgentCommand, std::string> chat_command(const AgentLaunch& launch) {
    const auto* kind = std::ranges::find(kinds, launch.account.provider, &Kind::provider);
    if (kind == std::end(kinds)) return fail(fill("지원하지 않는 CLI 예요: {}", launch.account.provider));

    AgentCommand command = new_agent_command(launch.program, launch.account);
    command.start_failure =
        fill("{} 을(를) 실행하지 못했어요: ", provider_name(launch.account.provider)) + "{}";
    // An agent behaves differently if it runs inside another one.
    for (const char* name : {"CLAUDECODE", "CLAUDE_CODE_ENTRYPOINT"})
        command.child.environment.push_back({name, {}});
    command.child.folder = launch.workspace;
    command.child.output = true;
    kind->add(command, launch);
    return command;
}

}  // namespace app
