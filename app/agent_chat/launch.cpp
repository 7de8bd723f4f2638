#include "agent_chat/launch.h"

#include <signal.h>

#include "base/message.h"
#include "base/unicode.h"

namespace app {

using namespace stage;
using namespace std::chrono_literals;

namespace {

// Once the agent has given its result or has ended, what it started may keep the output open: two quiet
// moments then are the end.
void read_answer(AgentStreamState& state, ChildProcess& child, std::string_view provider, const RunKey& run) {
    std::string line;
    for (int quiet = 0; quiet <= 1 && !run.is_stopped();) {
        const auto read = child.read_line(line, 200ms);
        if (!read || *read == ChildLine::End) return;
        if (*read == ChildLine::Read) {
            read_agent_line(state, provider, line);
            quiet = 0;
        } else if (state.finished || child.ended()) {
            ++quiet;
        }
    }
}

void end_group(ChildProcess& child, std::chrono::milliseconds grace) {
    if (child.wait_group(grace)) return;
    child.handle()->signal(SIGTERM);
    if (!child.wait_group(1500ms)) child.kill();
}

// The last four lines that say something.
std::string last_lines(std::string_view text) {
    std::string found;
    for (int left = 4; left > 0 && !text.empty();) {
        const size_t begin = text.rfind('\n') + 1;
        std::string_view line = text.substr(begin);
        text = text.substr(0, begin ? begin - 1 : 0);
        if (is_all_white_space(line)) continue;
        if (line.ends_with('\r')) line.remove_suffix(1);
        found = found.empty() ? std::string(line) : fill("{}\n{}", line, found);
        --left;
    }
    return found;
}

}  // namespace

Result<void, std::string> launch_agent_cli(AgentStreamState& state, const AgentCommand& command,
                                           std::string_view provider, const RunKey& run) {
    ChildProcess child = TRY(start_agent(command));
    // Stopped meanwhile, it is ended at once.
    if (run.runs.set_child(run.id, run.serial, child.handle())) read_answer(state, child, provider, run);
    const bool is_stopped = run.is_stopped();
    end_group(child, is_stopped ? 0ms : 2000ms);
    const auto exit = child.wait();
    run.runs.set_child(run.id, run.serial, nullptr);

    if (state.error) return fail(*state.error);
    if (state.finished || is_stopped) return {};
    const std::string errors = exit ? last_lines(to_utf8(exit->error_text)) : "";
    if (!errors.empty()) return fail(errors);
    return fail(fill("CLI 가 답을 끝내지 못했어요 ({})", exit ? exit_status_text(exit->status) : ""));
}

}  // namespace app
