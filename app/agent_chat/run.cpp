/*
 * Carries one turn from its request to its final event. run_agent_chat builds a Turn, answer_turn
 * fills in the tool address and the workspace, ask_accounts goes through the accounts, and
 * try_once runs the agent for one of them. What the agent says goes through Turn::pass_on, which
 * charges it to the run's budget, while the turn's own events go straight to Turn::emit. An
 * Outcome decides whether the next account may try.
 */
#include "agent_chat/run.h"

#include "agent_chat/command_line.h"
#include "agent_chat/launch.h"
#include "agents/providers.h"
#include "agents/question/pool.h"
#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "editor_mcp/state.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;
using Object = JsonValue::Object;

namespace {

using Done = Result<void, std::string>;

// Shared by all attempts of a turn, so the spent budget and has_left_out carry over from one
// account to the next.
struct Turn {
    AgentChatRun& run;
    RunKey key;
    std::string mcp_url = {};  // empty: no tools
    fs::path workspace = {};
    bool has_left_out = false;  // pictures were left out

    void emit(std::string_view kind, Object payload) const {
        // Set after the payload was filled, so that nothing in it can replace these two members.
        payload["run_id"] = run.request.run_id;
        payload["kind"] = kind;
        record_chat_event(run.app, run.store ? &*run.store : nullptr, std::move(payload));
    }

    // Passes on what the agent said. Returns false if it was too much.
    bool pass_on(std::string_view kind, Object payload) {
        JsonValue* images = payload.get("images");
        // Pictures are taken out before the event is measured, because they have a budget of their
        // own. They go back in below if they fit.
        JsonValue pictures = images ? std::exchange(*images, JsonValue::Array()) : JsonValue();
        size_t shown = 0;
        for (const JsonValue& picture : list_at(pictures, {})) shown += text_at(picture, {}).size();

        constexpr size_t around = 100;  // bytes that each event needs in addition
        // A delta counts twice: here as part of the JSON, and below as text. For {"delta":"a"}
        // this gives 13 + 100 = 113 bytes of words and 1 byte of text.
        const size_t said = json_text(payload).size() + around;
        const JsonValue* delta = payload.get("delta");
        const size_t text = delta ? text_at(*delta, {}).size() : 0;
        // Both limits are checked before either is charged. The numbers are unsigned, so
        // subtracting too much would wrap round to a huge budget.
        if (said > run.budget.words || text > run.budget.text) return false;
        run.budget.words -= said;
        run.budget.text -= text;
        // Too many pictures don't stop the agent. The event still goes out, but with an empty
        // list.
        if (shown <= run.budget.pictures) {
            run.budget.pictures -= shown;
            if (images) *images = std::move(pictures);
        } else if (!std::exchange(has_left_out, true)) {
            // Goes straight to emit, so the notice costs no budget. It comes before the first
            // event that lost its pictures.
            emit("text", {{"delta", "\n\n(그림이 너무 많아서 이 뒤의 그림은 대화에 남기지 않아요)\n\n"}});
        }
        return emit(kind, std::move(payload)), true;
    }
};

Result<std::string, std::string> mcp_url(App& app, ChatSurface surface) {
    // An empty address means no tools, so an Html turn works even if the editor's server isn't
    // running.
    if (surface == ChatSurface::Html) return std::string();
    const auto state = editor_mcp_state(app);
    std::lock_guard guard(state->lock);
    if (!state->port) return fail(std::string("에디터 MCP 서버가 아직 켜지지 않았어요. 앱을 다시 켜 주세요"));
    const std::string of_surface = surface == ChatSurface::App ? "" : fill("/{}", surface_name(surface));
    return fill("http://127.0.0.1:{}/mcp{}", state->port, of_surface);
}

// One account and the question for it.
struct Attempt {
    const CliAccount& account;
    fs::path program;
    std::string model, effort;
    std::optional<std::string> resume = {};
};

// An agent can only continue a conversation with exactly the settings with which it began.
std::optional<std::string> resume_id(const SendRequest& request, const Attempt& attempt) {
    if (!request.session || !is_session_id(request.session->id)) return {};
    // The ID is copied from the request, so it always matches; the comparison decides on the other
    // six members.
    const AgentSession same = {.id = request.session->id,
                               .provider = attempt.account.provider,
                               .account_id = attempt.account.id,
                               .surface = request.surface,
                               .model = attempt.model,
                               .read_only = request.read_only,
                               .effort = attempt.effort};
    return *request.session == same ? std::optional(same.id) : std::nullopt;
}

// On these surfaces tools belong to the run, and their address, which this returns, names it.
Result<std::string, std::string> open_tools(const Turn& turn, const Attempt& attempt) {
    const SendRequest& request = turn.run.request;
    if (request.surface != ChatSurface::Stage && request.surface != ChatSurface::Design) return turn.mcp_url;
    // The ID becomes part of an address below, so its form is checked before it is used.
    if (!is_plain_id(request.run_id)) return fail(std::string("잘못된 대화 실행 ID입니다."));
    turn.key.runs.set_info(request.run_id, turn.run.serial,
                           Object{{"run", request.run_id},
                                  {"provider", attempt.account.provider},
                                  {"model", attempt.model},
                                  {"read_only", request.read_only},
                                  {"live_cursor", request.live_cursor && !request.read_only}});
    // For a Design turn with the run ID r7, the path becomes /mcp/design/r7.
    return fill("{}/{}", turn.mcp_url, request.run_id);
}

// Tells the page which settings the next question needs so that the agent can continue: see resume_id.
void tell_session(Turn& turn, const Attempt& attempt, const std::string& id) {
    const SendRequest& request = turn.run.request;
    turn.emit("session", {{"session", Object{{"provider", attempt.account.provider},
                                             {"surface", surface_name(request.surface)},
                                             {"account_id", attempt.account.id},
                                             {"id", id},
                                             {"model", attempt.model},
                                             {"effort", attempt.effort},
                                             {"read_only", request.read_only}}}});
}

// If is_final is false, answer must hold an error, because ask_accounts then notes its text. A
// stopped run is final with an empty answer, which isn't an error.
struct Outcome {
    Done answer;
    bool is_final = false;  // no other account is tried
};

Outcome try_once(Turn& turn, const Attempt& attempt) {
    const SendRequest& request = turn.run.request;
    const CliAccount& account = attempt.account;
    AgentStreamState state = {.emit = {}, .home = account_home(account)};
    state.emit = [&](std::string_view kind, Object payload) {
        // The flag stays set after the first refusal, and then pass_on isn't called any more.
        // Otherwise a smaller event could still get through after a larger one was refused.
        state.is_too_much = state.is_too_much || !turn.pass_on(kind, std::move(payload));
    };
    turn.emit("start", {{"provider", account.provider},
                        {"account", account.email.empty() ? account.label : account.email},
                        {"model", attempt.model},
                        {"effort", attempt.effort}});
    const auto url = open_tools(turn, attempt);
    // Final, because this depends only on the request and would fail in the same way for each
    // account.
    if (!url) return {fail(url.error()), true};
    const auto command = chat_command({.request = request,
                                       .account = account,
                                       .program = attempt.program,
                                       .model = attempt.model,
                                       .effort = attempt.effort,
                                       .workspace = turn.workspace,
                                       .mcp_url = *url,
                                       .resume = attempt.resume});
    if (!command) return {fail(command.error())};
    Done answer = launch_agent_cli(state, *command, account.provider, turn.key);
    // Done before the result is looked at, so that no return below can skip it. A second try
    // builds its own command.
    remove_agent_files(*command);

    // An agent can report an ID and then fail before it says anything. The page isn't told of such
    // a session.
    if (!state.session_id.empty() && (state.got_output || answer))
        tell_session(turn, attempt, state.session_id);
    if (answer) {
        // A run that was stopped says nothing about the account.
        if (state.finished) mark_cli_account_working(account.id);
        turn.emit("usage", {{"usage", state.usage}});
        return {{}, true};
    }
    // Comes before the error is read, so that the last words of a stopped agent aren't taken for a
    // limit of its account.
    if (turn.key.is_stopped()) return {{}, true};
    if (state.is_too_much) return {std::move(answer), true};
    // Looked for before the second try, because a new conversation would meet the same limit on
    // this account.
    if (const auto limit = detect_cli_limit_message(answer.error())) {
        mark_cli_account_limited(account.id, *limit);
    } else if (attempt.resume && !state.got_output) {
        // The agent may have forgotten the conversation, so it gets everything again.
        Attempt anew = attempt;
        // With resume empty, the condition above can't hold again, so this calls itself only once.
        anew.resume.reset();
        return try_once(turn, anew);
    }
    // Once the page has shown some output, another agent would begin a second answer below the
    // first, so the error ends the turn.
    return {std::move(answer), state.got_output};
}

Done ask_accounts(Turn& turn) {
    const SendRequest& request = turn.run.request;
    const ChosenAccounts chosen = TRY(choose_cli_accounts(request.selection, true));
    std::string failures;
    const auto note = [&](const CliAccount& account, std::string_view why) {
        failures += fill("{}[{}] {}", failures.empty() ? "" : "\n", account.label, truncate_chars(why, 300));
    };
    for (const CliAccount& account : chosen.accounts) {
        // A stop can also come between two attempts. The empty result is no error, and
        // run_agent_chat reports the stop.
        if (turn.key.is_stopped()) return {};
        const auto program = find_agent_cli(account.provider);
        if (!program) continue;
        if (account.provider == "gemini" && !is_agy(*program)) {
            note(account, "에이전트 채팅에는 Antigravity CLI(agy)가 필요해요");
            continue;
        }
        std::span<const std::string_view> efforts = common_efforts;
        if (account.provider == "codex") efforts = all_efforts;
        Attempt attempt = {.account = account,
                           .program = *program,
                           .model = resolve_account_model(account, chosen.selection, default_claude_model),
                           .effort = std::string(effort_or_high(chosen.selection.effort, efforts))};
        // Set last, because resume_id compares the model and effort that were resolved for this
        // account.
        attempt.resume = resume_id(request, attempt);
        Outcome outcome = try_once(turn, attempt);
        if (outcome.is_final) return std::move(outcome.answer);
        note(account, outcome.answer.error());
    }
    return fail(fill("쓸 수 있는 AI 계정이 없거나 실행에 실패했어요.\n{}", failures));
}

// The handler covers the whole body. An exception becomes an ordinary error, so run_agent_chat
// still sends "done" and removes the run.
Done answer_turn(Turn& turn) try {
    turn.mcp_url = TRY(mcp_url(turn.run.app, turn.run.request.surface));
    turn.workspace = TRY(agent_workspace_dir());
    return ask_accounts(turn);
} catch (const std::exception& error) {
    return fail(std::string(error.what()));
}

}  // namespace

void run_agent_chat(AgentChatRun run) {
    const auto runs = run.app.state.find<AgentRunRegistry>();
    // Turn refers to the parameter run, which this function owns, so the request and budget live
    // until the last event is out.
    Turn turn = {run, {*runs, run.request.run_id, run.serial}};
    const Done answer = answer_turn(turn);
    // Read once, so that "stopped" and "error" agree even if somebody stops the run in between. An
    // error of a stopped run isn't shown.
    const bool is_stopped = turn.key.is_stopped();
    turn.emit("done", {{"stopped", is_stopped},
                       {"error", answer || is_stopped ? JsonValue() : JsonValue(answer.error())}});
    runs->remove(run.request.run_id, run.serial);
}

}  // namespace app
