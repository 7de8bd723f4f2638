// Tests whole turns, with stand-ins for the user's agents.
#include "agent_chat/run.h"

#include <condition_variable>
#include <fstream>
#include <thread>

#include "agents/test_agents.h"
#include "base/message.h"

namespace app {
namespace {

using namespace stage;
using namespace std::chrono_literals;
using testing::HasSubstr;
using testing::Not;
namespace fs = std::filesystem;

// Runs turns on a thread of their own against scripted programs and collects their events. ask
// puts those into one string, so that a test can compare a whole turn at once. Members are
// destroyed from last to first, so turn must stay the last one: it joins its thread while the app,
// the lock and the events that the thread uses still exist.
class Turns : public testing::Test {
  protected:
    Turns() : home("[]"), runs(std::make_shared<AgentRunRegistry>()) {
        app.state.manage(runs);
        app.events.listen("agent-chat://event", [this](const std::string& event) {
            std::lock_guard guard(lock);
            events.push_back(*parse_json(event));
            heard.notify_all();
        });
        // All accounts have been checked already, so that this doesn't happen first.
        AccountsStore store;
        for (const char* provider : {"claude", "codex"}) {
            store.accounts.push_back({.id = provider,
                                      .provider = provider,
                                      .label = provider,
                                      .is_system = true,
                                      .profile_dir = {},
                                      .model = {},
                                      .logged_in = true,
                                      .email = {},
                                      .plan = {},
                                      .status_note = {},
                                      .updated_at = 1});
        }
        // Saved before any turn, because ask_accounts chooses from this file. Claude is asked
        // first as long as it has no limit.
        EXPECT_TRUE(save_accounts_file(home.folder / "data/cli_accounts.json", store));
    }

    // Returns the kinds of all events, with their most important values.
    std::string ask(SendRequest request = {}) {
        start(std::move(request));
        return wait_for("done");
    }
    void start(SendRequest request) {
        request.run_id = "run";
        request.prompt = "ask";
        // Html needs no tools, so no editor server has to run for these tests.
        request.surface = ChatSurface::Html;
        request.selection = {"auto", "default", "high"};
        // No lock is needed, because each test waits for "done", the last event of a turn, before
        // it starts another.
        events.clear();
        const uint64_t serial = runs->insert("run", request.surface);
        // The new thread starts before the assignment joins the old one, which may still be
        // removing its run. Both runs are called "run", and each passes its own serial to the
        // registry.
        turn = std::jthread(run_agent_chat, AgentChatRun{app, std::move(request), {}, serial, budget});
    }
    std::string wait_for(std::string_view kind) {
        std::unique_lock guard(lock);
        const auto is_there = [&] {
            // Only the latest event counts. Waiting for "text" therefore works only if the agent
            // then pauses, while "done" stays the latest.
            return !events.empty() && *events.back().find("kind") == JsonValue(kind);
        };
        EXPECT_TRUE(heard.wait_for(guard, 60s, is_there));
        std::string text;
        for (const JsonValue& event : events) {
            text += *event.find("kind")->get<std::string>();
            for (const char* member : {"provider", "delta", "error", "stopped"}) {
                const JsonValue* value = event.find(member);
                // Null members are left out, so a turn without an error ends with "done false",
                // where false is the value of "stopped".
                if (value && *value != JsonValue()) text += " " + json_text(*value);
            }
            text += "; ";
        }
        return text;
    }
    // Whether any of this test's agents are still running.
    bool are_programs_left() const {
        // Entries that aren't processes have no cmdline to read and give an empty string. The
        // scripted programs are recognized by this test's folder in their command line.
        for (const fs::directory_entry& process : fs::directory_iterator("/proc")) {
            std::ifstream file(process.path() / "cmdline");
            const std::string words{std::istreambuf_iterator(file), {}};
            if (words.contains(home.folder.native())) return true;
        }
        return false;
    }

    AgentHome home;
    // Copied into the run by start, so a test has to change it before it asks.
    ChatBudget budget;
    App app;
    std::shared_ptr<AgentRunRegistry> runs;
    std::mutex lock;
    std::condition_variable heard;
    std::vector<JsonValue> events;
    std::jthread turn;
};

constexpr std::string_view codex_answers =
    R"({"program":"codex","steps":[{"print":{"type":"thread.started","thread_id":"th"}},)"
    R"({"print":{"type":"item.completed","item":{"type":"agent_message","text":"hi"}}},{"print":{"type":"turn.completed"}}]})";

TEST_F(Turns, TheNextAccountAnswersUntilSomethingWasShown) {
    home.play(fill(
        R"([{"program":"claude","steps":[{"errors":"Usage limit reached, resets at 5pm"}],"status":1},{}])",
        codex_answers));
    // The failure of claude isn't shown, because the failures are only reported if no account
    // answers.
    EXPECT_EQ(ask(), R"(start "claude"; start "codex"; text "hi\n\n"; session; usage; done false; )");
    EXPECT_TRUE(load_cli_accounts()->find("claude")->limit_reached);

    // The limit that was just stored puts codex first now. Its "hi" makes the failure final, so
    // claude isn't started although it could answer.
    home.play(fill(
        R"([{"program":"codex","steps":[{"print":{"type":"item.completed","item":{"type":"agent_message","text":"hi"}}},{"errors":"1\n2\n\n3\n4\n5\n"}],"status":1},{"program":"claude"}])"));
    // Of the five lines with text, the error keeps the last four, and the empty line is dropped.
    EXPECT_EQ(ask(), R"(start "codex"; text "hi\n\n"; done "2\n3\n4\n5" false; )");
    home.play(
        R"([{"program":"codex","status":3},{"program":"claude","steps":[{"errors":"no"}],"status":1}])");
    // Codex printed no error, so its exit status is reported, while claude is quoted. The line
    // breaks between them are escaped, because ask prints the values as JSON.
    EXPECT_THAT(
        ask(),
        HasSubstr("실행에 실패했어요.\\n[codex] CLI 가 답을 끝내지 못했어요 (exit status: 3)\\n[claude] no"));
}

TEST_F(Turns, AConversationThatTheAgentHasForgottenIsToldAgain) {
    home.play(
        R"([{"program":"claude","arguments":["--resume","s1"],"steps":[{"errors":"No conversation found"}],"status":1},
        {"program":"claude","steps":[{"print":{"type":"result","subtype":"success"}}]}])");
    // Has to equal what the attempt resolves for claude, with the default model and the effort
    // from start. Otherwise resume_id would refuse it, and only one "start" would come.
    SendRequest request = {.session = AgentSession{.id = "s1",
                                                   .provider = "claude",
                                                   .account_id = "claude",
                                                   .surface = ChatSurface::Html,
                                                   .model = "claude-opus-5-5",
                                                   .effort = "high"},
                           .history = "before"};
    // Both starts belong to one account: try_once calls itself without the session.
    EXPECT_EQ(ask(request), R"(start "claude"; start "claude"; usage; done false; )");
    const auto programs = home.runs();
    ASSERT_EQ(programs.size(), 2);
    // While the agent is expected to remember, the earlier turns aren't sent. Only the second try
    // gets them.
    EXPECT_THAT(*programs[0].find("input")->get<std::string>(), Not(HasSubstr("before")));
    EXPECT_THAT(*programs[1].find("input")->get<std::string>(),
                HasSubstr("<지난_대화>\nbefore\n</지난_대화>"));

    // One different setting is enough for resume_id to give up the session.
    request.session->model = "another";
    ask(request);
    EXPECT_THAT(json_text(home.runs().at(0)), Not(HasSubstr("--resume")));
}

TEST_F(Turns, NothingIsLeftOfAnAgentThatDoesNotListen) {
    home.play(
        R"([{"program":"claude","deaf":true,"steps":[{"print":{"type":"stream_event","event":{"type":"content_block_delta","delta":{"type":"text_delta","text":"a"}}}},{"pause":60000}]}])");
    start({});
    wait_for("text");
    runs->stop("run");
    // A stopped agent ends without an error, so "usage" still comes, and "done" has true for
    // "stopped".
    EXPECT_EQ(wait_for("done"), R"(start "claude"; text "a"; usage; done true; )");
    // The program has to be gone by the time that "done" arrives, not some time later.
    EXPECT_FALSE(are_programs_left());

    start({});
    wait_for("text");
    const auto begin = std::chrono::steady_clock::now();
    runs->stop_agent_runs();
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 30s);  // long before it would end by itself
    wait_for("done");
    EXPECT_FALSE(are_programs_left());
}

TEST_F(Turns, ALineMayHoldAPicture) {
    // 5 MiB, which the agent prints within a single line. This is well below the default budget
    // for pictures.
    const std::string picture(5 << 20, 'A');
    home.play(fill(
        R"([{"program":"claude","steps":[{"print":{"type":"user","message":{"content":[{"type":"tool_result","tool_use_id":"t","content":[{"type":"image","data":"{}"}]}]}}},{"print":{"type":"result"}}]}])",
        picture));
    // An event without pictures would look the same here, so the size is checked next.
    EXPECT_EQ(ask(), R"(start "claude"; tool_done; usage; done false; )");
    EXPECT_GT(json_text(events[1]).size(), picture.size());
}

TEST_F(Turns, AnAgentThatPrintsWithoutEndIsStopped) {
    budget.words = 2000;
    home.play(
        R"([{"program":"claude","deaf":true,"steps":[{"print":{"type":"stream_event","event":{"type":"content_block_delta","delta":{"type":"text_delta","text":"a"}}},"times":1000000000}]}])");
    // Too much output is final, so codex isn't asked to go on where claude was stopped.
    EXPECT_THAT(ask(), HasSubstr("text \"a\"; done \"에이전트가 끝없이 출력해서 멈췄어요"));
    // Each text event costs 113 bytes of the 2000: 13 for {"delta":"a"} and 100 in addition. 17 of
    // them take 1921, and the next doesn't fit. With "start" and "done" that makes 19.
    EXPECT_EQ(events.size(), 19);
    EXPECT_FALSE(are_programs_left());
}

TEST_F(Turns, TooManyPicturesAreLeftOut) {
    // Each of the three pictures has 400 bytes. Two leave 200 of the 1000, so the third is left
    // out.
    budget.pictures = 1000;
    const std::string_view shows =
        R"({"print":{"type":"user","message":{"content":[{"type":"tool_result","tool_use_id":"t","content":[{"type":"image","data":"{}"}]}]}},"times":3})";
    // The inner call puts the picture into the step, and the outer one puts that step into the
    // script.
    home.play(fill(R"([{"program":"claude","steps":[{},{"print":{"type":"result"}}]}])",
                   fill(shows, std::string(400, 'A'))));
    EXPECT_EQ(
        ask(),
        R"(start "claude"; tool_done; tool_done; text "\n\n(그림이 너무 많아서 이 뒤의 그림은 대화에 남기지 않아요)\n\n"; tool_done; usage; done false; )");
    EXPECT_THAT(json_text(events[2]), HasSubstr("AAAA"));
    // Event 3 is the notice, so event 4 is the third tool_done. It is still sent, but without its
    // picture.
    EXPECT_THAT(json_text(events[4]), Not(HasSubstr("AAAA")));
}

}  // namespace
}  // namespace app
