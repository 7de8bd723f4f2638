// Tests questions to models from other parts of the program: where they run, what they cost, and what is
// recorded.
#include "agents/question/ai_client.h"

#include "agents/question/answers.h"
#include "agents/question/claude_code.h"
#include "agents/test_agents.h"
#include "agents/usage_log.h"
#include "base/message.h"
#include "platform/secrets.h"

namespace app {
namespace {

using namespace stage;
using testing::HasSubstr;
namespace fs = std::filesystem;

// Sends one question that succeeds and one that fails, then compares the rows that both leave in
// claude_calls.
TEST(AiClient, AQuestionRunsApartFromOurDataAndIsNoted) {
    // One entry serves the run with the argument "auth" and reports a login. The other answers the
    // question, and its 7 tokens and cost of 0.5 must turn up in the first row.
    AgentHome home(R"([
        {"program":"claude","arguments":["auth"],"steps":[{"print":{"loggedIn":true}}]},
        {"program":"claude","steps":[{"print":{"structured_output":{"a":1},"total_cost_usd":0.5,"usage":{"input_tokens":7}}}]}])");
    fs::create_directories(home.folder / "data");
    // The client is made after this, so it picks up this model. The scripted output has no
    // modelUsage, so read_claude_answer() falls back to the requested model, and the columns
    // `requested` and `model` end up equal.
    write_file(home.folder / "data/video_settings.json", R"({"model":"claude-haiku-5-5"})").value();
    const AiClient client =
        ai_client_for_step(new_ai_client({}, home.folder / "data", "job").value(), "scene", "장면");
    EXPECT_EQ(ai_ask_json(client, {.prompt = "?", .web = true}), *parse_json(R"({"a":1})"));
    const auto run = home.runs().back();
    // The client was given the data folder, which holds the settings, yet the agent must run in a
    // temporary folder that is gone afterwards.
    EXPECT_THAT(*json_at<std::string>(run, {"folder"}), HasSubstr("/tmp/stage-agent-"));
    EXPECT_FALSE(fs::exists(*json_at<std::string>(run, {"folder"})));

    // With an empty script no agent can answer, so the next question fails. It must leave a row
    // all the same.
    home.play("[]");
    EXPECT_FALSE(ai_ask_json(client, {.prompt = "?"}));
    Database database = open_main_db(client.log->database).value();
    const auto rows =
        database
            .query(
                "SELECT job_id, step, label, requested, model, input, cost, web, error IS NULL, via "
                "FROM claude_calls ORDER BY id")
            .value();
    // Stops the test here if a row is missing, as the lines below index into both.
    ASSERT_EQ(rows.size(), 2u);
    EXPECT_EQ(rows[0], (SqlRow{"job", "scene", "장면", "claude-haiku-5-5", "claude-haiku-5-5", int64_t(7),
                               0.5, int64_t(1), int64_t(1), "Claude Code CLI (Claude 기본 프로필)"}));
    // Column 8 is `error IS NULL`: 1 for the answered question above, 0 here because an error text
    // was stored.
    EXPECT_EQ(rows[1][8], SqlValue(int64_t(0)));
    EXPECT_EQ(rows[1][9], SqlValue("CLI Pool"));

    // Values that don't fit are replaced, not refused. The input is one more than the largest
    // int64_t and becomes 0, while -2 fits and stays. A null cost becomes 0.0, the number 1 isn't
    // a flag and becomes 0, the number 3 isn't a text and becomes NULL, and the missing job
    // becomes an empty text.
    ASSERT_TRUE(log_ai_call(
        database, *parse_json(R"({"input":9223372036854775808,"output":-2,"cost":null,"web":1,"error":3})")));
    EXPECT_EQ(database.query("SELECT input, output, cost, web, error, job_id FROM claude_calls WHERE id = 3")
                  .value()[0],
              (SqlRow{int64_t(0), int64_t(-2), 0.0, int64_t(0), std::monostate(), ""}));
}

TEST(AiClient, TheKeyIsAskedForOnlyWhenOneWasSaved) {
    const AgentHome home("[]");
    App app;
    const auto secrets = create_secret_memory();
    app.state.manage(secrets);
    secrets->store("anthropic_api_key", " key ").value();
    // The key is in the store already, but without the file that marks it as saved the result is
    // nothing.
    EXPECT_EQ(load_anthropic_api_key(app), std::nullopt);
    fs::create_directories(home.folder / "data");
    write_file(home.folder / "data/anthropic_api_key.saved", "").value();
    // The key comes back with its spaces, so loading doesn't trim it.
    EXPECT_EQ(load_anthropic_api_key(app), " key ");
    secrets->store("anthropic_api_key", " \n").value();
    // A blank key counts as none, even though the marker file still exists.
    EXPECT_EQ(load_anthropic_api_key(app), std::nullopt);
}

TEST(AiClient, PricesGoByTheModelThatAnswered) {
    // The model in the usage wins over the requested "x", and its name is recognized with a date
    // at the end.
    EXPECT_DOUBLE_EQ(
        ai_cost({.model = "claude-haiku-5-5-20260101", .input = 1'000'000, .web_search = 2, .web_fetch = 9},
                "x"),
        0.12);
    // Without a model in the usage, the requested name decides.
    EXPECT_DOUBLE_EQ(ai_cost({.output = 1'000'000}, "claude-fable-5-2"), 40);
    EXPECT_EQ(ai_cost({.input = 5}, "claude"), 0);
}

// ---- Clients without accounts

TEST(MessagesApi, GoesOnWhileTheAnswerIsPaused) {
    const std::string paused =
        R"({"stop_reason":"pause_turn","content":[{"type":"tool"}],"usage":{"input_tokens":1}})";
    // The text is put in as raw JSON, so a case passes its own quotes, and a bare 5 makes a part
    // whose text isn't a string. The part after it makes the reader skip something before it finds
    // the text.
    const auto text = [](std::string_view text) {
        return fill(
            R"({"model":"m","content":[{"type":"text","text":{}},{"type":"tool"}],"usage":{"input_tokens":1}})",
            text);
    };
    const struct {
        std::vector<HttpReply> replies;
        std::string_view answer;
        // Counts the replies that had a good status, so the cases with 401 and 500 expect 0 and a
        // refusal expects 1.
        int64_t turns;
    } cases[] = {
        {{{200, "OK", paused}, {200, "OK", text(R"("{\"a\":1}")")}}, R"({"a":1})", 2},
        {std::vector<HttpReply>(7, {200, "OK", paused}), "Claude 응답에 글이 없어요", 6},
        {{{200, "OK", R"({"stop_reason":"refusal"})"}}, "Claude가 이 요청을 거절했어요", 1},
        {{{200, "OK", text("5")}}, "Claude 응답에 글이 없어요", 1},
        {{{401, "Unauthorized", "{}"}}, "Claude API 키가 올바르지 않아요", 0},
        {{{500, "Internal Server Error", R"({"error":{"message":"down"}})"}},
         "Claude 오류 500 Internal Server Error: down",
         0},
    };
    // The second case offers seven paused replies, but the loop must stop after six.
    for (const auto& [replies, expected, turns] : cases) {
        size_t at = 0;
        std::string last;
        const MessagesApi api{"key", [&](const HttpHeaders&, const std::string& body) {
                                  last = body;
                                  return Result<HttpReply, std::string>(replies[at++]);
                              }};
        AiUsage usage;
        const AgentAnswer answer = ask_messages_api(api, {.model = "m", .prompt = "?"}, usage);
        EXPECT_EQ(answer ? json_text(*answer) : answer.error(), expected);
        EXPECT_EQ(usage.turns, turns);
        // Once there was a second request, it must carry the paused content back as the
        // assistant's message. The comparison relies on json_text() writing "content" before
        // "role".
        EXPECT_EQ(last.contains(R"({"content":[{"type":"tool"}],"role":"assistant"})"), at > 1) << last;
    }
}

TEST(ClaudeCode, ReadsOnlyAWholeResult) {
    const auto read = [](std::string output, std::string errors = "") {
        AgentRun run;
        run.output = std::move(output);
        run.exit.error_text = std::move(errors);
        AiUsage usage;
        const AgentAnswer answer = read_claude_code_answer(run, usage);
        return answer ? json_text(*answer) : answer.error();
    };
    EXPECT_EQ(read(R"({"subtype":"success","result":"{\"a\":1}"})"), R"({"a":1})");
    // The last line is an object, but the output as a whole isn't JSON, so this is a failure. Of
    // the error text, the last six lines that aren't blank remain, which drops "1".
    EXPECT_EQ(read("log\n{}", "1\n2\n\n3\n4\n5\n6\n7\n"), "Claude Code CLI 실패\n2\n3\n4\n5\n6\n7");
    // A missing subtype counts as a failure, and the word "login" selects the advice to log in.
    EXPECT_EQ(read(R"({"result":"Please run /login"})"),
              "Claude Code CLI에 로그인돼 있지 않아요. 터미널에서 claude 를 실행해 로그인해 주세요");
    EXPECT_THAT(read(R"({"subtype":"success","result":"so: {}"})"),
                HasSubstr("Claude Code CLI 응답 JSON을 읽지 못했어요: "));
}

TEST(ClaudeCode, ShowsATextWhileItGrows) {
    AgentHome home("[]");
    // `lines` are the steps of the script. Those from text() and `start` end with a comma, so a
    // step without one must come last.
    const auto ask = [&](const std::string& lines, std::string status = "0") {
        home.play(fill(R"([{"program":"claude","steps":[{}],"status":{}}])", lines, status));
        std::string seen;
        const AgentAnswer answer = ai_ask_json(
            {.kind = ClaudeCodeCli{home.folder / ".local/bin/claude"}, .folder = {}, .model = "m"},
            {.prompt = "?", .on_text = [&](std::string_view text) { seen += fill("{}|", text); }});
        return seen + (answer ? json_text(*answer) : answer.error());
    };
    const auto text = [](const char* text) {
        return fill(
            R"({"print":{"type":"stream_event","event":{"delta":{"type":"text_delta","text":"{}"}}}},)",
            text);
    };
    const std::string start = R"({"print":{"type":"stream_event","event":{"type":"message_start"}}},)";
    // The result is blank, so the answer has to come from the streamed pieces.
    const std::string end = R"({"print":{"type":"result","subtype":"success","result":" "}})";
    // "old" is shown, then dropped when a new message starts. The line without JSON is ignored,
    // and "a" and "b" are reported as "a" and "ab".
    EXPECT_EQ(ask(text("old") + start + R"({"print":"no JSON"},)" + text("a") + text("b") + end),
              R"(old|a|ab|{"answer":"ab"})");
    const auto run = home.runs().back();
    EXPECT_THAT(json_text(run), HasSubstr(R"("--output-format","stream-json")"));
    EXPECT_EQ(text_at(run, {"input"}), "?");
    EXPECT_EQ(ask(R"({"print":{"type":"result","is_error":true,"result":"limit"}})"),
              "Claude Code CLI 오류: limit");
    // No result event arrives, so the message comes from the error text, after "a" was already
    // shown.
    EXPECT_EQ(ask(text("a") + R"({"errors":"gone\n"})", "1"), "a|Claude Code CLI 실패\ngone");
}

}  // namespace
}  // namespace app
