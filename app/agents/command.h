// How an agent is started, as a value: pure functions build it, and it is run here.
#pragma once

#include "agents/accounts/accounts.h"
#include "base/process/process.h"

namespace app {

struct AgentFile {
    std::filesystem::path path;
    std::string content;
};

struct AgentCommand {
    stage::ChildCommand child;
    // Made before the start, for this user alone: folders with all above them, then files.
    std::vector<std::filesystem::path> folders = {};
    std::vector<AgentFile> files = {};
    std::filesystem::path answer_file = {};  // where the agent puts its answer, if not on its output
    std::string start_failure = "{}";        // the message around the system's text
};

// The program, told where to find further ones, with the login of that account.
AgentCommand new_agent_command(const std::filesystem::path& program, const CliAccount& account);
void apply_cli_profile_env(AgentCommand& command, const CliAccount& account);

// Where the agent finds what it keeps for that account.
std::filesystem::path account_home(const CliAccount& account);

// The agent leads a process group of its own and dies with this program.
stage::Result<stage::ChildProcess, std::string> start_agent(const AgentCommand& command);
// Once it has ended.
void remove_agent_files(const AgentCommand& command);

// To its end; then its files are gone. Beyond its time limit the agent is killed, which is a failure.
struct AgentRun {
    stage::ChildExit exit;
    std::string output, answer;
};
// `on_line` gets its output, while it runs, in place of `AgentRun`.
using AgentLines = std::function<void(std::string_view line)>;
stage::Result<AgentRun, std::string> run_agent(AgentCommand command, const AgentLines& on_line = {});
// Ends all that `run_agent` runs, for good.
void end_agents();

// A rule that lets Claude read whatever lies in that folder.
std::string claude_read_rule(std::string_view folder);

// "time_process_number", for the names of files that two runs must not share.
std::string unique_stamp();

}  // namespace app
