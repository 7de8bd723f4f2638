/*
 * Turns an account into a command with its own login, runs it as a child process and cleans up its
 * files afterwards. `run_agent` starts a finished AgentCommand, reads until the output ends, waits
 * for the exit and then picks up the answer file. Its runs share one cancel token, which
 * `end_agents` cancels. A caller of `start_agent` gets the bare process and has to call
 * `remove_agent_files` itself.
 */
#include "agents/command.h"

#include <unistd.h>

#include <atomic>

#include "agents/providers.h"
#include "base/files.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

// ---- Separate logins

AgentCommand new_agent_command(const fs::path& program, const CliAccount& account) {
    AgentCommand command{new_tool_command(program)};
    apply_cli_profile_env(command, account);
    return command;
}

void apply_cli_profile_env(AgentCommand& command, const CliAccount& account) {
    const AgentProvider* provider = find_agent_provider(account.provider);
    // The environment stays untouched here, so the agent finds the login that the person uses in a
    // terminal.
    if (account.is_system || is_all_white_space(account.profile_dir) || !provider) return;
    fs::path folder = account.profile_dir;
    // For claude, "/p" becomes "/p/.claude". Gemini has no subfolder, so "/p" itself becomes its
    // HOME.
    if (!provider->profile_folder.empty()) folder /= provider->profile_folder;
    command.folders.push_back(folder);
    command.child.environment.push_back({std::string(provider->profile_variable), folder.native()});
    if (provider->profile_variable != "HOME") return;
    // These variables would lead the agent past its new home folder.
    for (std::string_view name : home_overrides) command.child.environment.push_back({std::string(name), {}});
}

// Unlike the folder in the environment, this one is without `profile_folder`. It is empty if HOME
// isn't set.
fs::path account_home(const CliAccount& account) {
    if (!account.is_system && !account.profile_dir.empty()) return account.profile_dir;
    const char* home = std::getenv("HOME");
    return home ? home : "";
}

// ---- Runs

namespace {

const std::shared_ptr<CancelToken>& running_agents() {
    // Never freed, so the token stays valid while other static objects are destroyed at exit.
    static const auto& token = *new auto(std::make_shared<CancelToken>());
    return token;
}

Result<std::string, std::string> read_output(ChildProcess& process) {
    std::string output;
    uint8_t bytes[65536];
    for (;;) {
        const auto got = process.read(bytes);
        if (!got) return fail(got.error().message());
        // The size is checked before appending, so the result can pass the limit by up to one read
        // of 65536 bytes. Reaching it isn't an error.
        if (*got == 0 || output.size() > max_child_output) return output;
        output.append(reinterpret_cast<char*>(bytes), *got);
    }
}

// An output that can't be read is treated as ended.
void read_lines(ChildProcess& process, const AgentLines& on_line) {
    std::string line;
    while (process.read_line(line).value_or(ChildLine::End) != ChildLine::End) on_line(line);
}

struct RunFiles {
    const AgentCommand& command;
    ~RunFiles() { remove_agent_files(command); }
};

}  // namespace

void remove_agent_files(const AgentCommand& command) {
    // A file that the agent never created or already removed is no failure. Folders stay, since
    // they hold the login.
    std::error_code ignored;
    for (const AgentFile& file : command.files) fs::remove(file.path, ignored);
    if (!command.answer_file.empty()) fs::remove(command.answer_file, ignored);
}

Result<ChildProcess, std::string> start_agent(const AgentCommand& command) {
    for (const fs::path& folder : command.folders)
        (void)make_private_folder(folder);  // if this fails, the agent will report it
    // Files come after the folders because they may lie in them. If one can't be written, the
    // agent isn't started.
    for (const AgentFile& file : command.files) TRY(write_file(file.path, file.content));
    auto process = start_child(command.child);
    if (!process) return fail(fill(command.start_failure, process.error().message()));
    return *std::move(process);
}

Result<AgentRun, std::string> run_agent(AgentCommand command, const AgentLines& on_line) {
    command.child.output = true;
    command.child.cancel = running_agents();
    // Declared before the process, so it is destroyed after it, on failed returns too.
    const RunFiles files{command};
    ChildProcess process = TRY(start_agent(command));
    AgentRun run;
    if (on_line) {
        read_lines(process, on_line);
    } else {
        run.output = TRY(read_output(process));
    }
    auto exit = process.wait();
    if (!exit) return fail(exit.error().message());
    if (exit->timed_out) return fail(std::string("응답을 기다리는 시간이 초과됐습니다."));
    run.exit = *std::move(exit);
    // Must be read before `files` goes out of scope. An unreadable answer gives an empty text, not
    // a failed run.
    if (!command.answer_file.empty()) run.answer = read_file(command.answer_file).value_or("");
    return run;
}

void end_agents() {
    running_agents()->cancel();
}

std::string claude_read_rule(std::string_view folder) {
    return fill("Read(/{}/**)", folder);  // the second "/" marks an absolute path
}

std::string unique_stamp() {
    static std::atomic<uint64_t> count = 0;
    // The counter separates calls within one millisecond, the process number separates two running
    // programs.
    return fill("{}_{}_{}", unix_time_ms(), ::getpid(), ++count);
}

}  // namespace app
