#include "agents/accounts/login.h"

#include "agents/command.h"
#include "agents/providers.h"
#include "base/message.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

std::string replaced(std::string_view text, char what, std::string_view with) {
    std::string out;
    for (char c : text) c == what ? out += with : out += c;
    return out;
}

// Quotes a word for the shell.
std::string shell_word(std::string_view text) {
    return "'" + replaced(text, '\'', "'\\''") + "'";
}

// Puts the account's variables in front of the program, so that only that gets them.
std::string shell_environment(const ChildCommand& command) {
    std::string words;
    for (const ChildVariable& variable : command.environment) {
        if (variable.value) words += fill("{}={} ", variable.name, shell_word(*variable.value));
    }
    std::string removed;
    for (const ChildVariable& variable : command.environment) {
        if (!variable.value) removed += fill("-u {} ", variable.name);
    }
    return removed.empty() ? words : "env " + removed + words;
}

struct Terminal {
    std::string_view program, before;  // the option that precedes the command
};
// First the terminal that the person chose, then those of common desktops.
constexpr Terminal terminals[] = {{"xdg-terminal-exec", ""},
                                  {"x-terminal-emulator", "-e"},
                                  {"gnome-terminal", "--"},
                                  {"konsole", "-e"},
                                  {"xterm", "-e"}};

// The terminal gets its own session, so that it isn't ended together with our other programs. It closes our
// pipes once that is done, which this waits for.
Result<void, std::string> open_terminal(const std::string& line) {
    for (const Terminal& terminal : terminals) {
        const auto program = find_tool_in_search_path({terminal.program});
        if (!program) continue;
        ChildCommand command{"setsid"};
        command.add(
            {"--fork", "sh", "-c", "exec \"$@\" < /dev/null > /dev/null 2>&1", "sh", program->native()});
        if (!terminal.before.empty()) command.add({terminal.before});
        command.add({"bash", "-c", line});
        const auto run = run_child(std::move(command));
        if (!run) return fail(run.error().message());
        return {};
    }
    return fail(std::make_error_code(std::errc::no_such_file_or_directory).message());
}

constexpr std::string_view login_done =
    "로그인이 완료되었습니다! Mivex 앱의 Accounts 화면에서 [새로고침]을 눌러 주세요.";

}  // namespace

std::string cli_login_line(const CliAccount& account, const fs::path& program) {
    AgentCommand profile;
    apply_cli_profile_env(profile, account);
    const AgentProvider& provider = *find_agent_provider(account.provider);
    const bool logs_in = account.provider != "gemini" || is_agy(program);
    std::string path;
    for (const ChildVariable& variable : new_tool_command("").environment) {
        path = fill("export {}={}; ", variable.name, shell_word(*variable.value));
    }
    // Terminals don't pass on this program's environment, and their window closes as soon as the last command
    // has ended.
    return path +
           fill("clear; echo '=== Mivex CLI 계정 로그인: {} ==='; {}{} {}; echo ''; echo '{}'; read -r",
                replaced(account.label, '\'', ""), shell_environment(profile.child),
                shell_word(program.native()), logs_in ? provider.login : "", login_done);
}

Result<void, std::string> open_cli_login_terminal(const CliAccount& account) {
    const auto program = find_agent_cli(account.provider);
    if (!program) return fail(fill("{} 실행 파일을 찾을 수 없어요", provider_name(account.provider)));
    AgentCommand profile;
    apply_cli_profile_env(profile, account);
    for (const fs::path& folder : profile.folders) (void)make_private_folder(folder);
    const auto done = open_terminal(cli_login_line(account, *program));
    if (!done) return fail(fill("터미널을 열지 못했어요: {}", done.error()));
    return {};
}

}  // namespace app
