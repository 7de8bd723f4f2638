/*
 * Builds the command line for a single question to each kind of agent, runs it and passes the
 * output to the matching reader. run_cli_json() chooses by the account's provider, and for the
 * Gemini family by the program. Each builder starts from new_one_shot(), which sets the folder and
 * the time limit, and then adds the question, the pictures and the schema in the way its agent
 * takes them. The model that a reader notes must match the one its builder asked for, so both fall
 * back in the same way.
 */
#include "agents/question/one_shot.h"

#include <algorithm>

#include "agents/agy.h"
#include "agents/providers.h"
#include "agents/question/answers.h"
#include "base/message.h"
#include "base/text/unicode.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr std::chrono::minutes max_one_shot(30);  // for comparison, a long film with searches takes ten

AgentCommand new_one_shot(const CliAccount& account, const fs::path& program, const OneShotJob& job) {
    AgentCommand command = new_agent_command(program, account);
    command.folders.push_back(job.folder);
    command.child.folder = job.folder;
    command.child.time_limit = max_one_shot;
    return command;
}

// Puts a list of the pictures in front of the question.
std::string with_images(const OneShotJob& job, std::string_view instruction) {
    // Without pictures the question goes out unchanged, and the instruction to open files is left
    // out.
    if (job.images.empty()) return job.prompt;
    std::string text(instruction);
    for (const ReferenceImage& image : job.images) text += fill("- {}: {}\n", image.label, image.path);
    return text + "\n" + job.prompt;
}

// Everything that the agent may see: the folder where it runs, and those of its pictures.
std::vector<std::string> readable_folders(const OneShotJob& job) {
    std::vector<fs::path> folders{job.folder};
    for (const ReferenceImage& image : job.images) {
        const fs::path folder = fs::path(image.path).parent_path();
        // Each folder is listed once: a job in /a with pictures /b/1.jpg and /b/2.jpg gives /a and
        // /b. A bare file name has no parent and adds nothing.
        if (!folder.empty() && std::ranges::find(folders, folder) == folders.end()) folders.push_back(folder);
    }
    return {folders.begin(), folders.end()};
}

}  // namespace

AgentCommand claude_command(const CliAccount& account, const fs::path& program, const OneShotJob& job) {
    AgentCommand command = new_one_shot(account, program, job);
    command.start_failure = "Claude CLI 실행 실패: {}";
    // The question goes to standard input, so its length isn't bound by the limit on arguments.
    command.child.input_text =
        with_images(job, "먼저 Read 도구로 아래 이미지 파일을 모두 열어서 본 다음 답해라.\n");
    command.child.add({"-p", "--output-format", "json", "--no-session-persistence", "--model",
                       job.model.empty() ? default_claude_model : job.model});
    // own_claude() clears the effort to have this left out.
    if (!job.effort.empty()) command.child.add({"--effort", effort_or_high(job.effort)});
    command.child.add({"--tools", job.web ? "Read,WebSearch,WebFetch" : "Read"});
    const std::vector<std::string> folders = readable_folders(job);
    // A search could send whatever it reads to the web, so it may read nothing else.
    for (const std::string& folder : folders) command.child.add({"--allowedTools", claude_read_rule(folder)});
    // In this mode a tool has to be allowed as well as offered, so the web tools are named here
    // again.
    if (job.web) command.child.add({"--allowedTools", "WebSearch", "--allowedTools", "WebFetch"});
    // Nobody is there to answer a request for permission, so "dontAsk" turns down whatever the
    // rules above don't allow. "--strict-mcp-config" ignores MCP servers from other
    // configurations, and none is passed here.
    command.child.add({"--permission-mode", "dontAsk", "--strict-mcp-config", "--setting-sources", ""});
    for (const std::string& folder : folders) command.child.add({"--add-dir", folder});
    // run_claude_stream_answer() clears the schema to get plain text instead of JSON.
    if (job.schema != JsonValue()) command.child.add({"--json-schema", json_text(job.schema)});
    return command;
}

constexpr std::string_view gemini_images =
    "먼저 파일 읽기 도구(read_file / Read)로 아래 로컬 이미지 파일을 모두 열어서 시각적으로 확인한 다음 "
    "요청한 JSON 스키마에 맞춰 답해라.\n";

// `model` already includes the effort.
AgentCommand agy_command(const CliAccount& account, const fs::path& program, const OneShotJob& job,
                         std::string_view model) {
    AgentCommand command = new_one_shot(account, program, job);
    command.start_failure = "AGY(Gemini) CLI 실행 실패: {}";
    command.child.add({"--output-format", "json", "--disable-slash-commands", "--settings",
                       agy_settings(account, std::array{std::string_view("*")})});
    // Takes the model from the parameter, not from the job, because run_agy() may try a second one
    // with the same job.
    add_agy_model(command, model, job.effort);
    for (const std::string& folder : readable_folders(job)) command.child.add({"--add-dir", folder});
    command.child.add({"--json-schema", json_text(job.schema)});
    add_agy_prompt(command, with_images(job, gemini_images));
    return command;
}

AgentCommand gemini_command(const CliAccount& account, const fs::path& program, const OneShotJob& job) {
    AgentCommand command = new_one_shot(account, program, job);
    command.start_failure = "Gemini CLI 실행 실패: {}";
    // The schema is written into the question, after the prompt, as this command passes it in no
    // other way. The request for plain JSON without a code block makes the reply easier to read.
    command.child.input_text =
        with_images(job, gemini_images) +
        "\n\n반드시 마크다운 코드블록 없이 아래 JSON Schema를 정확히 만족하는 순수 JSON 객체만 출력해라:\n" +
        json_text(job.schema);
    command.child.add({"-p", "", "--output-format", "json", "--include-directories", job.folder.native()});
    // The model comes from the account, not from the job, and run_cli_json() passes the same one
    // to the reader.
    if (!account.model.empty()) command.child.add({"-m", account.model});
    return command;
}

AgentCommand codex_command(const CliAccount& account, const fs::path& program, const OneShotJob& job,
                           std::string_view stamp) {
    AgentCommand command = new_one_shot(account, program, job);
    command.start_failure = "Codex CLI 실행 실패: {}";
    // The stamp keeps the files of two runs in the same folder apart.
    const fs::path schema = job.folder / fill(".codex_schema_{}.json", stamp);
    command.files = {{schema, json_text(job.schema)}};
    command.answer_file = job.folder / fill(".codex_out_{}.json", stamp);

    // The input is optional, so it has to be created before text can be added to it.
    std::string& input = command.child.input_text.emplace();
    // The pictures are attached below without their labels. This numbered list, in the same order,
    // tells the model what each one shows.
    if (!job.images.empty()) input = "첨부된 이미지들의 순서:\n";
    for (size_t i = 0; i < job.images.size(); ++i) input += fill("{}. {}\n", i + 1, job.images[i].label);
    input += (job.images.empty() ? "" : "\n") + job.prompt;

    // The job's folder need not be a Git repository, which Codex would otherwise insist on. The
    // sandbox is read-only, so commands that the model runs can't change files.
    command.child.add({"exec", "--skip-git-repo-check", "--ephemeral", "-s", "read-only", "-C",
                       job.folder.native(), "-c",
                       fill("model_reasoning_effort=\"{}\"", effort_or_high(job.effort))});
    // "default" means the same as no model: Codex uses its own choice, and read_codex_answer()
    // notes "default" when the model is empty.
    if (!job.model.empty() && job.model != "default") command.child.add({"-m", job.model});
    std::error_code ignored;
    for (const ReferenceImage& image : job.images) {
        // With an error code, a path that can't be examined gives false instead of an exception.
        if (fs::is_regular_file(image.path, ignored)) command.child.add({"-i", image.path});
    }
    // The last "-" makes Codex read the question from standard input. The answer goes to a file,
    // which is why read_codex_answer() looks at run.answer.
    command.child.add({"--output-schema", schema.native(), "-o", command.answer_file.native(), "-"});
    return command;
}

// ---- Runs

namespace {

AgentAnswer run_agy(const CliAccount& account, const fs::path& program, const OneShotJob& job,
                    AiUsage& usage) {
    std::vector models{agy_model_for_effort(job.model, job.effort)};
    const std::string second = agy_model_for_effort("gemini-4-hydrogen", job.effort);
    // If the job already asks for the second model, it is tried just once.
    if (second != models[0]) models.push_back(second);
    std::string error;
    for (const std::string& model : models) {
        // If the run itself fails, this returns at once; the second model is for answers that
        // couldn't be used.
        const AgentRun run = TRY(run_agent(agy_command(account, program, job, model)));
        AgentAnswer answer = read_agy_answer(run, model, usage);
        // A message about a limit is returned as it is, without the prefix below, and the second
        // model isn't tried.
        if (answer || detect_cli_limit_message(answer.error())) return answer;
        error = std::move(answer).error();
    }
    // Reports the error of the model that was tried last, cut to 300 characters.
    return fail(fill("AGY(Gemini) CLI 오류: {}", truncate_chars(error, 300)));
}

}  // namespace

AgentAnswer run_cli_json(const CliAccount& account, const fs::path& program, const OneShotJob& job,
                         AiUsage& usage) {
    if (account.provider == "claude") {
        const AgentRun run = TRY(run_agent(claude_command(account, program, job)));
        // Uses the same fallback as claude_command(), so the noted model is the one that was asked
        // for.
        return read_claude_answer(run, job.model.empty() ? default_claude_model : job.model, usage);
    }
    if (account.provider == "codex") {
        const AgentRun run = TRY(run_agent(codex_command(account, program, job, unique_stamp())));
        return read_codex_answer(run, job.model, usage);
    }
    // Any other provider ends up here, and the program decides between the two command lines.
    if (is_agy(program)) return run_agy(account, program, job, usage);
    const AgentRun run = TRY(run_agent(gemini_command(account, program, job)));
    return read_gemini_answer(run, account.model, usage);
}

}  // namespace app
