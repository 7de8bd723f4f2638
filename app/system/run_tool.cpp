/*
 * Turns the end of a child process into either its output or a Korean text for people. `run_tool`
 * tells three failures apart: the child couldn't be run, a launcher such as `env` reported that it
 * couldn't start the program, or the program itself failed. Only the last one quotes what was
 * printed, cut down by `last_lines`. `run_tool_capture` builds on it and keeps just the standard
 * output, as UTF-8.
 */
#include "system/run_tool.h"

#include <sys/wait.h>

#include "base/message.h"
#include "base/text/unicode.h"

namespace app {

using namespace stage;

// Walks backwards and puts each line found in front of the others. With a count of 2, "a\n\nb\r\n"
// gives "a\nb". A count of 0 or less gives an empty text.
std::string last_lines(std::string_view text, int count) {
    std::string found;
    while (count > 0 && !text.empty()) {
        // Without a line break `rfind` returns npos, and adding 1 wraps it to 0, the start of the
        // text.
        const size_t begin = text.rfind('\n') + 1;
        std::string_view line = text.substr(begin);
        text = text.substr(0, begin ? begin - 1 : 0);
        // The \r of a Windows line end has to go first, or the next step would take it for an
        // overwritten line and drop everything before it.
        if (line.ends_with('\r')) line.remove_suffix(1);
        // "10%\r50%\r100%" becomes "100%".
        line.remove_prefix(line.rfind('\r') + 1);  // progress lines overwrite each other
        if (is_all_white_space(line)) continue;
        found = found.empty() ? std::string(line) : fill("{}\n{}", line, found);
        --count;
    }
    return found;
}

Result<std::string, std::string> run_tool_capture(ChildCommand command, std::string_view label) {
    return to_utf8(TRY(run_tool(std::move(command), label)).output);
}

std::optional<std::string> start_failure(const ChildExit& exit) {
    // A child ended by a signal has no exit code. It counts as 0 here and so isn't reported as a
    // failure to start.
    const int code = WIFEXITED(exit.status) ? WEXITSTATUS(exit.status) : 0;
    // By convention 126 means that the program was found but couldn't be executed, and 127 that it
    // wasn't found. A program that itself exits with one of these is reported the same way.
    if (code != 126 && code != 127) return std::nullopt;
    return std::make_error_code(code == 126 ? std::errc::permission_denied
                                            : std::errc::no_such_file_or_directory)
        .message();
}

Result<ChildRun, std::string> run_tool(ChildCommand command, std::string_view label) {
    // Set whatever the caller chose, since the output is the result and also the fallback for the
    // error text.
    command.output = true;
    auto run = run_child(std::move(command));
    if (!run) return fail(fill("{}을(를) 실행하지 못했어요: {}", label, run.error().message()));
    if (run->exit.succeeded()) return *std::move(run);
    if (const auto error = start_failure(run->exit))
        return fail(fill("{}을(를) 실행하지 못했어요: {}", label, *error));
    // Some programs print the reason to their standard output.
    const bool is_silent = is_all_white_space(run->exit.error_text);
    const std::string& said = is_silent ? run->output : run->exit.error_text;
    return fail(fill("{} 실패\n{}", label, last_lines(to_utf8(said), 8)));
}

}  // namespace app
