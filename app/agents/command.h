// A command that starts an agent, as a plain value. Pure functions build it, and it is run here.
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
    // Created before the start, readable only by this user: folders including those above them, then files.
    std::vector<std::filesystem::path> folders = {};
    std::vector<AgentFile> files = {};
    std::filesystem::path answer_file = {};  // where the agent writes its answer, if not to its output
    std::string start_failure = "{}";        // the message that contains the system's text
};

// Starts with the program, its search path and the account's login.
AgentCommand new_agent_command(const std::filesystem::path& program, const CliAccount& account);
void apply_cli_profile_env(AgentCommand& command, const CliAccount& account);

// The folder where the agent keeps its files for that account.
std::filesystem::path account_home(const CliAccount& account);

// The agent leads its own process group and ends together with this program.
stage::Result<stage::ChildProcess, std::string> start_agent(const AgentCommand& command);
// Call it after the agent has ended.
void remove_agent_files(const AgentCommand& command);

// Waits for the agent to end, then removes its files. If it exceeds its time limit, it is killed and the run
// fails.
struct AgentRun {
    stage::ChildExit exit;
    std::string output, answer;
};
// `on_line` gets the output while the agent runs; `AgentRun` then doesn't contain it.
using AgentLines = std::function<void(std::string_view line)>;
stage::Result<AgentRun, std::string> run_agent(AgentCommand command, const AgentLines& on_line = {});
// Ends everything that `run_agent` runs. No more agents can be started afterwards.
void end_agents();

// Returns a rule that lets Claude read everything in that folder.
std::string claude_read_rule(std::string_view folder);

// Returns "time_process_number", for the names of files that two runs must not share.
std::string unique_stamp();

}  // namespace app
