/*
 * Sends a question to a model by the route that the client holds, and logs what it used.
 * `ai_ask_json` notes the time, `ask` prepares a work folder and picks the route, and `log_call`
 * writes a row if the client has a log. A failed question travels as a value beside its usage, so
 * failures are logged too. Clients come from `new_ai_client`, and `ai_client_for_step` labels one
 * for each step of a job.
 */
#include "agents/question/ai_client.h"

#include <algorithm>
#include <cmath>

#include "agents/providers.h"
#include "agents/question/answers.h"
#include "agents/question/claude_code.h"
#include "agents/usage_log.h"
#include "base/match.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "platform/secrets.h"
#include "system/markers.h"
#include "system/video_settings.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

// ---- Models

double ai_cost(const AiUsage& usage, std::string_view requested_model) {
    // The model that answered counts for the price, and the requested one only if the answer names
    // none.
    const std::string_view model = usage.model.empty() ? requested_model : usage.model;
    // The answer appends a date to the model's name.
    const auto price =
        std::ranges::find_if(claude_models, [&](const AgentModel& row) { return model.starts_with(row.id); });
    // Models outside Claude's list have no price here, so the whole cost is 0, web searches
    // included.
    if (price == claude_models.end()) return 0;
    const double tokens = double(usage.input) * price->input + double(usage.output) * price->output +
                          double(usage.cache_read) * price->cache_read +
                          double(usage.cache_write) * price->cache_write;
    // Prices are per million tokens. With Opus 5.5, 10,000 input and 1,000 output tokens give
    // 40,000 + 20,000, which is $0.06, and two web searches add $0.02.
    return tokens / 1e6 + double(usage.web_search) * 0.01;
}

std::string video_model_setting() {
    const JsonValue settings = read_video_settings();
    // Only a listed id is accepted, so a setting that names a model no longer in the table falls
    // back to the default.
    const auto row = std::ranges::find(claude_models, text_at(settings, {"model"}), &AgentModel::id);
    return std::string(row == claude_models.end() ? default_claude_model : row->id);
}

// ---- Clients

Result<std::optional<std::string>, std::string> load_anthropic_api_key(App& app) {
    // Only the failure matters here: without a data folder the result is an error, not "no key".
    TRY(app_data_dir());
    const auto secrets = app.state.find<SecretStore>();
    // Without the marker, the secret store isn't read at all.
    if (!has_marker("anthropic_api_key.saved") || !secrets) return std::nullopt;
    auto key = TRY(secrets->read("anthropic_api_key"));
    // A blank key counts as none, so callers needn't check for it.
    return key && is_all_white_space(*key) ? std::nullopt : std::move(key);
}

Result<AiClient, std::string> new_ai_client(const std::optional<std::string>&, fs::path job_folder,
                                            std::string job) {
    if (!any_agent_cli_installed()) return fail(std::string("설치된 AI CLI(claude · agy · codex)가 없어요"));
    // Without a path to the database there is no client. Step and label stay empty until
    // `ai_client_for_step` sets them.
    AiCallContext log = {TRY(main_db_path()), std::move(job), "", ""};
    return AiClient{.kind = CliAccountPool(),
                    .folder = std::move(job_folder),
                    .model = video_model_setting(),
                    .log = std::move(log)};
}

// Works on its own copy, so a client passed as an lvalue keeps its labels and can serve several
// steps.
AiClient ai_client_for_step(AiClient client, std::string step, std::string label) {
    if (client.log) {
        client.log->step = std::move(step);
        client.log->label = std::move(label);
    }
    return client;
}

// ---- Questions

namespace {

// An agent may read everything in the folder where it runs. Work without a folder of its own gets an empty
// temporary one, since all logins are stored next to our data.
class WorkFolder {
  public:
    explicit WorkFolder(const fs::path& wanted) : path(wanted) {
        std::error_code error;
        const fs::path data = app_data_dir().value_or("");
        // `equivalent` also catches the data folder under another spelling or through a link. If
        // the paths can't be compared, for example because one doesn't exist, they count as
        // different and the wanted folder is used.
        if (!wanted.empty() && wanted != data && !fs::equivalent(wanted, data, error)) return;
        std::string name = fs::temp_directory_path(error) / "stage-agent-XXXXXX";
        // `mkdtemp` replaces the X's within `name` itself, so the text must be writable and is
        // read only afterwards.
        made_ = ::mkdtemp(name.data()) != nullptr;
        path = made_ ? name : "";
    }
    ~WorkFolder() {
        std::error_code ignored;
        // A folder that the caller supplied is never removed.
        if (made_) fs::remove_all(path, ignored);
    }
    // A copy would remove the same temporary folder a second time, possibly while it is still in
    // use.
    WorkFolder(const WorkFolder&) = delete;

    fs::path path;  // empty if it couldn't be created

  private:
    bool made_ = false;
};

PoolAnswer ask(const AiClient& client, const AiRequest& request) {
    // Must live until the answer is there, since its destructor deletes the temporary folder in
    // which the agent runs.
    const WorkFolder folder(client.folder);
    if (folder.path.empty()) return {fail(std::string("작업 폴더를 만들지 못했어요"))};
    const OneShotJob job{folder.path,    client.model,   request.prompt,
                         request.images, request.schema, request.web};
    return match(
        client.kind, [&](const CliAccountPool&) { return run_cli_account_pool(job, request.wording); },
        [&](const MessagesApi& api) {
            PoolAnswer answer{.value = {}, .via = "Claude API"};
            // Fills in the usage through a reference, so the cost can only be calculated
            // afterwards.
            answer.value = ask_messages_api(api, job, answer.usage);
            answer.usage.cost = ai_cost(answer.usage, job.model);
            return answer;
        },
        [&](const ClaudeCodeCli& cli) {
            PoolAnswer answer{.value = {}, .via = "Claude Code CLI"};
            // With `on_text` the caller sees the text while it is written. Without it, the answer
            // comes in one piece.
            answer.value = request.on_text
                               ? run_claude_stream_answer(cli.program, job, request.on_text, answer.usage)
                               : run_claude_code_cli_json(cli.program, job, answer.usage);
            return answer;
        });
}

// Opens a connection just for this row, so that the database isn't held while a model thinks. If it fails,
// the answer is still valid.
void log_call(const AiClient& client, const AiRequest& request, const PoolAnswer& answer, uint64_t started) {
    const AiUsage& usage = answer.usage;
    // The clock may be set back during a call. The duration is then recorded as 0, because
    // subtracting the unsigned times would wrap to a huge number.
    const uint64_t now = unix_time_ms();
    // A null error marks a successful call. A cost that isn't finite becomes null too, since JSON
    // has no such numbers. The creation time is the start of the call, not its end.
    const JsonValue::Object record{
        {"job", client.log->job},
        {"step", client.log->step},
        {"label", client.log->label},
        {"via", answer.via},
        {"requested", client.model},
        {"model", usage.model.empty() ? client.model : usage.model},
        {"input", usage.input},
        {"output", usage.output},
        {"cache_read", usage.cache_read},
        {"cache_write", usage.cache_write},
        {"web_search", usage.web_search},
        {"web_fetch", usage.web_fetch},
        {"cost", std::isfinite(usage.cost) ? JsonValue(usage.cost) : JsonValue()},
        {"turns", usage.turns},
        {"duration_ms", now > started ? now - started : 0},
        {"web", request.web},
        {"error", answer.value ? JsonValue() : JsonValue(answer.value.error())},
        {"created_at", started},
    };
    if (auto database = open_main_db(client.log->database)) (void)log_ai_call(*database, record);
}

}  // namespace

std::string_view ai_client_name(const AiClient& client) {
    // The two direct routes have the same names here as in `via`, so they should change together.
    return match(
        client.kind, [](const CliAccountPool&) { return "CLI Account Pool"; },
        [](const MessagesApi&) { return "Claude API"; },
        [](const ClaudeCodeCli&) { return "Claude Code CLI"; });
}

AgentAnswer ai_ask_json(const AiClient& client, const AiRequest& request) {
    // Taken before the question, since the log derives the duration from it.
    const uint64_t started = unix_time_ms();
    PoolAnswer answer = ask(client, request);
    // Must come before the move below, because the log still reads the error from `answer.value`.
    if (client.log) log_call(client, request, answer, started);
    return std::move(answer.value);
}

}  // namespace app
