// Tests single questions: how each agent is started, and how its output is read.
#include "agents/question/one_shot.h"

#include "agents/question/answers.h"
#include "agents/question/pool.h"
#include "agents/test_agents.h"
#include "base/message.h"

namespace app {
namespace {

using namespace stage;
using testing::HasSubstr;

const JsonValue schema = parse_json(R"({"type":"object"})").value();

// ---- Without a process

std::string words(const AgentCommand& command) {
    std::string text;
    // Joins the arguments with spaces and shows an empty one as '', so that an argument that is
    // there but empty, such as the value after --setting-sources, differs from a missing one.
    for (const std::string& word : command.child.arguments)
        text += (text.empty() ? "" : " ") + (word.empty() ? "''" : word);
    return text;
}

// Compares whole command lines, so an argument that is added, dropped or moved fails here.
TEST(OneShotCommands, AgentsMayReadWhereTheyWorkAndNothingElse) {
    const AgentHome home("[]");
    const OneShotJob job{.folder = "/job",
                         .model = "m",
                         .prompt = "질문",
                         .images = {{"하나", "/job/1.jpg"}, {"둘", "/other/2.jpg"}, {"셋", "/other/3.jpg"}},
                         .schema = schema,
                         .web = true,
                         .effort = "ultra"};
    // A profile folder of its own makes the account run apart from the user's default login; the
    // last environment entry checked below points Claude to the .claude folder inside it.
    const CliAccount own{.id = "a", .provider = "claude", .profile_dir = "/data/cli_profiles/a"};
    const AgentCommand claude = claude_command(own, "/bin/claude", job);
    // The three pictures lie in two folders, /job and /other. Each folder gets one Read rule and
    // one --add-dir, so /other appears once in both although two pictures are in it. The web tools
    // are in the list only because the job sets web.
    EXPECT_EQ(words(claude),
              "-p --output-format json --no-session-persistence --model m --effort ultra --tools "
              "Read,WebSearch,WebFetch "
              "--allowedTools Read(//job/**) --allowedTools Read(//other/**) --allowedTools WebSearch "
              "--allowedTools "
              "WebFetch --permission-mode dontAsk --strict-mcp-config --setting-sources '' --add-dir /job "
              "--add-dir "
              "/other --json-schema {\"type\":\"object\"}");
    // The question goes to the program's input instead of its arguments. The list of pictures
    // comes before it, each with its label and full path.
    EXPECT_EQ(claude.child.input_text,
              "먼저 Read 도구로 아래 이미지 파일을 모두 열어서 본 다음 답해라.\n"
              "- 하나: /job/1.jpg\n- 둘: /other/2.jpg\n- 셋: /other/3.jpg\n\n질문");
    EXPECT_EQ(claude.child.environment.back().name, "CLAUDE_CONFIG_DIR");
    EXPECT_EQ(claude.child.environment.back().value, "/data/cli_profiles/a/.claude");

    const CliAccount system{.id = "sys-gemini", .provider = "gemini", .is_system = true};
    // Here the question is an argument. As "-x" starts with a dash, it is expected with a line
    // break before it, so that it can't be read as an option.
    EXPECT_EQ(
        words(
            agy_command(system, "/bin/agy", {.folder = "/job", .prompt = "-x", .schema = schema}, "m-high")),
        R"x(--output-format json --disable-slash-commands --settings {"permissions":{"allow":["mcp(mivex-editor/*)"],)x"
        R"x("deny":["command(*)","write_file(*)","execute_url(*)","read_url(*)","mcp(mivex-editor/*)"]}} )x"
        R"x(--model m-high --add-dir /job --json-schema {"type":"object"} -p )x"
        "\n-x");
    EXPECT_EQ(words(gemini_command(system, "/bin/gemini", job)),
              "-p '' --output-format json --include-directories /job");
    // The model "default" adds no model argument, while the effort "high" comes from the job's own
    // default. The stamp "7" ends up in the names of both the schema file and the answer file, and
    // the final dash makes Codex read the question from its input.
    EXPECT_EQ(
        words(codex_command(system, "/bin/codex", {.folder = "/job", .model = "default", .prompt = "질문"},
                            "7")),
        "exec --skip-git-repo-check --ephemeral -s read-only -C /job -c model_reasoning_effort=\"high\" "
        "--output-schema /job/.codex_schema_7.json -o /job/.codex_out_7.json -");
}

TEST(OneShotAnswers, AreFoundAmongOtherWords) {
    const auto run = [](std::string output, std::string errors = "", int status = 0,
                        std::string answer = "") {
        AgentRun run;
        run.output = std::move(output);
        run.answer = std::move(answer);
        // A wait status holds the exit code in its second byte, so an exit code of 1 is stored as
        // 256.
        run.exit.status = status << 8;
        run.exit.error_text = std::move(errors);
        return run;
    };
    using Reader = AgentAnswer (*)(const AgentRun&, std::string_view, AiUsage&);
    // All readers share one signature, so one table can drive them. Its rows settle what counts
    // when a run says several things: structured_output comes before result, a failed subtype
    // turns result into the error, and a valid Codex answer is accepted even with exit code 1.
    // Blank error output, such as " ", falls back to the normal output, here "said".
    const struct {
        Reader read;
        AgentRun run;
        std::string_view answer;  // or the error's text
    } cases[] = {
        {read_claude_answer, run("starting\n{\"result\":\"so: {\\\"a\\\":1} there\"}\n"), R"({"a":1})"},
        {read_claude_answer, run(R"({"subtype":"success","structured_output":[2],"result":"x"})"), "[2]"},
        {read_claude_answer, run(R"({"subtype":"error_max_turns","result":"too long"})"), "too long"},
        {read_claude_answer, run(R"({"is_error":true})"), "알 수 없는 오류"},
        {read_claude_answer, run("", " not logged in \n", 1), "Claude CLI 실패: not logged in"},
        {read_claude_answer, run(R"({"result":"no"})"), "Claude CLI JSON 파싱 실패"},
        {read_agy_answer, run(R"({"status":"SUCCESS","response":"{\"a\":1}"})"), R"({"a":1})"},
        {read_agy_answer, run(R"({"status":"FAILED","error":"quota","response":"{}"})"), "quota"},
        {read_gemini_answer, run(R"({"response":"```json\n{\"a\":1}\n```"})"), R"({"a":1})"},
        {read_gemini_answer, run("{}", "broken", 1), "broken"},
        {read_codex_answer, run("", "warning", 1, R"({"a":1})"), R"({"a":1})"},
        {read_codex_answer, run("said", " ", 1), "said"},
        {read_codex_answer, run("", "why", 0, "nothing"), "Codex CLI 응답 JSON 파싱 실패: why"},
    };
    for (const auto& [read, run, expected] : cases) {
        AiUsage usage;
        const AgentAnswer answer = read(run, "m", usage);
        // Success and failure are compared as text, so a row that expects an error also fails if
        // the reader finds JSON, and the other way round.
        EXPECT_EQ(answer ? json_text(*answer) : answer.error(), expected) << run.output;
    }

    // The counts per model win over the totals: input is 1 + 2 = 3 and not the 9 under "usage".
    // Web requests are still taken from "usage", and the models are expected as "a, b" although b
    // comes first in the text.
    AiUsage usage;
    parse_claude_cli_usage(
        *parse_json(R"({"modelUsage":{"b":{"inputTokens":1},"a":{"inputTokens":2,"outputTokens":3}},
        "usage":{"input_tokens":9,"server_tool_use":{"web_fetch_requests":4}},"total_cost_usd":1,"num_turns":2})"),
        usage);
    EXPECT_EQ(usage,
              (AiUsage{.model = "a, b", .input = 3, .output = 3, .web_fetch = 4, .cost = 1, .turns = 2}));
}

// ---- With stand-ins for agents

TEST(CliAccountPool, ALimitMovesOnToTheNextAccount) {
    // Entries with arguments reply to the questions about an account's state, those without to the
    // job itself. The agy account is signed in but hits its limit, so the pool has to go on to
    // Claude. Nothing is scripted for Codex, which therefore counts as not logged in.
    AgentHome home(R"([
        {"program":"agy","arguments":["--status"],"steps":[{"print":"Signed in as a@b.c (Pro) now"}]},
        {"program":"agy","arguments":["usage"],"steps":[{"print":"?"}]},
        {"program":"agy","steps":[{"errors":"Usage limit. Resets 5pm"}],"status":1},
        {"program":"claude","arguments":["auth"],"steps":[{"print":{"loggedIn":true,"email":"me@b.c"}}]},
        {"program":"claude","steps":[{"print":{"structured_output":{"a":1},"num_turns":3}}]}])");
    const OneShotJob job{
        .folder = home.folder / "job", .model = "claude-opus-5-5", .prompt = "?", .schema = schema};
    const PoolAnswer answer = run_cli_account_pool(job);
    EXPECT_EQ(json_text(answer.value.value()), R"({"a":1})");
    // The address comes from the scripted reply to "auth", so this also shows that the accounts
    // were asked for their state before the choice.
    EXPECT_EQ(answer.via, "Claude Code CLI (me@b.c)");
    EXPECT_EQ(answer.usage.turns, 3);

    // The store is loaded afresh, because the pool saves what it learned about the accounts there
    // and not in its answer.
    AccountsStore store = load_cli_accounts().value();
    EXPECT_TRUE(store.find("sys-gemini")->limit_reached);
    EXPECT_EQ(store.find("sys-gemini")->status_note, "Resets 5pm");
    EXPECT_EQ(store.find("sys-gemini")->plan, "Pro");
    EXPECT_EQ(store.find("sys-codex")->status_note, "로그인이 필요해요");

    // With nothing scripted, every account fails. The expected text joins the heading directly to
    // the first failure, so it also checks that Claude is now tried first. The account is shown by
    // its label, as the default wording doesn't name agents.
    home.play("[]");
    EXPECT_THAT(run_cli_account_pool(job).value.error(),
                HasSubstr("등록된 CLI 계정이 모두 한도에 도달했거나 실행에 실패했어요.\n[Claude 기본 프로필] "
                          "Claude CLI 실패"));
}

TEST(CliAccountPool, AnAgentThatAsksForEverythingMayOnlyRead) {
    const AgentHome home(R"x([
        {"program":"claude","steps":[{"wish":["Bash(ls)","Write($HOME/job/a)","Read($HOME/job/a)","Read($HOME/job2/a)",
            "WebSearch","WebFetch(x)","mcp__mivex-editor__stage_new"]},{"print":{"structured_output":"$result"}}]},
        {"program":"codex","steps":[{"wish":["read","write","network"]},{"answer":{"a":"$result"}}]},
        {"program":"agy","steps":[{"wish":["command(ls)","write_file(a)","read_file(a)","read_url(x)","execute_url(x)",
            "mcp(mivex-editor/stage_new)","mcp(own/tool)"]},{"print":{"structured_output":"$result"}}]}])x");
    std::filesystem::create_directories(home.folder / ".gemini/config");
    // Gives the user an MCP server of their own, so that the wish for mcp(own/tool) tests a server
    // that is really configured.
    write_file(home.folder / ".gemini/config/mcp_config.json", R"({"mcpServers":{"own":{}}})").value();
    const auto granted = [&](std::string provider, const char* agent, bool web) {
        AiUsage usage;
        const OneShotJob job{.folder = home.folder / "job", .prompt = "?", .web = web};
        return json_text(*run_cli_json({.provider = provider, .is_system = true},
                                       home.folder / ".local/bin" / agent, job, usage));
    };
    // The folder job2 starts with the same letters as job but must stay closed, so a rule that
    // only compared the beginning of paths would fail here.
    EXPECT_EQ(granted("claude", "claude", false), R"x("Read($HOME/job/a)")x");
    EXPECT_EQ(granted("claude", "claude", true), R"x("Read($HOME/job/a) WebSearch WebFetch(x)")x");
    // The job allows the web here and in the next check, yet neither agent is granted its wish for
    // it; of these three, only Claude's permissions grow with that setting.
    EXPECT_EQ(granted("gemini", "agy", true), R"x("read_file(a)")x");
    EXPECT_EQ(granted("codex", "codex", true), R"({"a":"read"})");
}

TEST(CliAccountPool, EveryAgentKeepsToTheSchemaByItself) {
    AgentHome home(R"([
        {"program":"claude","asked":"요약","steps":[{"reply":{"title":"A"}}]},
        {"program":"claude"},{"program":"codex"},{"program":"agy"},{"program":"gemini"}])");
    home.install("gemini");
    // Each rule leaves a trace in the made-up answer: kind is the first choice "b", rows has one
    // item because of minItems, and that item is 3 because of minimum. The title is an empty
    // string, and note is left out as it isn't required.
    const JsonValue form = parse_json(R"({"type":"object","required":["title","kind","rows"],"properties":{
        "title":{"type":"string"},"kind":{"enum":["b","c"]},"note":{"type":"string"},
        "rows":{"type":"array","minItems":1,"items":{"type":["integer","null"],"minimum":3}}}})")
                               .value();
    const auto ask = [&](const char* agent, std::string question) {
        // Two programs, agy and gemini, serve the provider "gemini"; the other names are programs
        // and providers at once.
        const std::string provider = std::string_view("agy gemini").contains(agent) ? "gemini" : agent;
        AiUsage usage;
        const OneShotJob job{.folder = home.folder / "job", .prompt = std::move(question), .schema = form};
        const AgentAnswer answer = run_cli_json({.provider = provider, .is_system = true},
                                                home.folder / ".local/bin" / agent, job, usage);
        return answer ? json_text(*answer) : answer.error();
    };
    for (const char* agent : {"claude", "codex", "agy", "gemini"})
        EXPECT_EQ(ask(agent, "?"), R"({"kind":"b","rows":[3],"title":""})") << agent;
    // The scripted reply sets only the title, and the rest is filled in from the schema as before.
    EXPECT_EQ(ask("claude", "요약해 줘"), R"({"kind":"b","rows":[3],"title":"A"})");
}

// Linux allows 128 KiB for a single argument, so 200,003 characters can't be passed as one. The
// "end" shows whether the last part was cut off.
TEST(CliAccountPool, LongQuestionsReachEveryAgentWhole) {
    AgentHome home(R"([
        {"program":"claude","steps":[{"print":{"structured_output":1}}]},
        {"program":"codex","steps":[{"answer":[2]}]},
        {"program":"agy","steps":[{"print":{"structured_output":3}}]}])");
    const OneShotJob job{
        .folder = home.folder / "job", .prompt = std::string(200'000, 'x') + "end", .schema = schema};
    for (const char* agent : {"claude", "codex", "agy"}) {
        const std::string provider = agent == std::string_view("agy") ? "gemini" : agent;
        AiUsage usage;
        const AgentAnswer answer = run_cli_json({.provider = provider, .is_system = true},
                                                home.folder / ".local/bin" / agent, job, usage);
        // The error is read only if the check fails, so a good answer is never asked for one.
        EXPECT_TRUE(answer) << agent << answer.error();
    }
    const auto runs = home.runs();
    // The runs are recorded in the order of the loop above: Claude, Codex, agy. The first two get
    // the question through their input.
    EXPECT_EQ(*json_at<std::string>(runs[0], {"input"}), job.prompt);
    EXPECT_EQ(*json_at<std::string>(runs[1], {"input"}), job.prompt);
    // Agy takes the question as its last argument, so a long one is put into a file in the job's
    // folder and the argument only names that file.
    const auto& last = json_at<JsonValue::Array>(runs[2], {"arguments"})->back();
    EXPECT_THAT(*last.get<std::string>(), HasSubstr((home.folder / "job/.agy_prompt_").native()));
    EXPECT_TRUE(std::filesystem::is_empty(home.folder / "job"));  // temporary files were removed
}

}  // namespace
}  // namespace app
