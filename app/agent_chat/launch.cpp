#include "agent_chat/launch.h"

#include <signal.h>

#include "base/message.h"
#include "base/text/unicode.h"
#include "system/run_tool.h"

namespace app {

using namespace stage;
using namespace std::chrono_literals;

namespace {

// After the agent has finished or ended, programs that it started may keep the output open. Two quiet moments
// are then taken as the end.
void read_answer(AgentStreamState& state, ChildProcess& child, std::string_view provider, const RunKey& run) {
    std::string line;
    for (int quiet = 0; quiet <= 1 && !run.is_stopped() && !state.is_too_much;) {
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

}  // namespace

Result<void, std::string> launch_agent_cli(AgentStreamState& state, const AgentCommand& command,
                                           std::string_view provider, const RunKey& run) {
    ChildProcess child = TRY(start_agent(command));
    // If the run was stopped meanwhile, the agent is ended at once.
    if (run.runs.set_child(run.id, run.serial, child.handle())) read_answer(state, child, provider, run);
    const bool is_stopped = run.is_stopped();
    end_group(child, is_stopped || state.is_too_much ? 0ms : 2000ms);
    const auto exit = child.wait();
    run.runs.set_child(run.id, run.serial, nullptr);

    if (state.is_too_much)
        return fail(std::string("에이전트가 끝없이 출력해서 멈췄어요. 여기까지의 내용은 남아 있어요"));
    if (state.error) return fail(*state.error);
    if (state.finished || is_stopped) return {};
    const std::string errors = exit ? last_lines(to_utf8(exit->error_text), 4) : "";
    if (!errors.empty()) return fail(errors);
    return fail(fill("CLI 가 답을 끝내지 못했어요 ({})", exit ? exit_status_text(exit->status) : ""));
}

}  // namespace app
