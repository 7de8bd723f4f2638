#include "agents/codex_models.h"

#include <algorithm>

#include "agents/command.h"
#include "agents/providers.h"
#include "agents/question/answers.h"
#include "base/text/unicode.h"

namespace app {

using namespace stage;
using std::chrono::steady_clock;

// ---- Talking to the server

namespace {

using Object = JsonValue::Object;

constexpr uint64_t last_request = 33;  // stops a server that always has another page

Result<void, std::string> send(const LineTalk& talk, std::string_view method, std::optional<uint64_t> id,
                               Object params) {
    Object message{{"method", method}, {"params", std::move(params)}};
    if (id) message["id"] = *id;
    return talk.send(json_text(message) + "\n");
}

// Ignores notifications that arrive before the answer.
AgentAnswer ask(const LineTalk& talk, std::string_view method, uint64_t id, Object params) {
    TRY(send(talk, method, id, std::move(params)));
    for (;;) {
        const std::string line = TRY(talk.next());
        if (!is_utf8(line)) return fail(std::string("stream did not contain valid UTF-8"));
        const JsonValue reply = parse_json(line).value_or(JsonValue());
        if (json_at(reply, {"id"}) != JsonValue(id)) continue;
        if (const auto* result = json_at<Object>(reply, {"result"})) return *result;
        return fail(std::string("Codex 모델 조회 실패. CLI 로그인과 버전을 확인하세요."));
    }
}

std::optional<CodexModel> read_model(const JsonValue& row) {
    const std::string_view id = text_at(row, {"model"}, text_at(row, {"id"})),
                           label = text_at(row, {"displayName"});
    if (id.empty() || flag_at(row, {"hidden"})) return std::nullopt;
    CodexModel model{
        std::string(id), std::string(label.empty() ? id : label), flag_at(row, {"isDefault"}), {}};
    for (const JsonValue& effort : list_at(row, {"supportedReasoningEfforts"})) {
        if (const auto* name = json_at<std::string>(effort, {"reasoningEffort"}))
            model.efforts.push_back(*name);
    }
    return model;
}

}  // namespace

CodexModels list_codex_models(const LineTalk& talk) {
    const Object client{{"name", "mivex"}, {"title", "Mivex"}, {"version", "0.1.0"}};
    TRY(ask(talk, "initialize", 1, {{"clientInfo", client}}));
    TRY(send(talk, "initialized", {}, {}));
    std::vector<CodexModel> models;
    JsonValue cursor;
    for (uint64_t id = 2;; ++id) {
        const JsonValue page =
            TRY(ask(talk, "model/list", id, {{"limit", 100}, {"includeHidden", false}, {"cursor", cursor}}));
        const auto* rows = json_at<JsonValue::Array>(page, {"data"});
        if (!rows) return fail(std::string("Codex 모델 목록 형식을 확인하세요."));
        for (const JsonValue& row : *rows) {
            auto model = read_model(row);
            if (model && std::ranges::find(models, model->id, &CodexModel::id) == models.end()) {
                models.push_back(*std::move(model));
            }
        }
        const JsonValue next = text_at(page, {"nextCursor"});
        if (next == JsonValue("")) return models;
        if (next == cursor || id == last_request) {
            return fail(std::string("Codex 모델 목록이 끝나지 않습니다."));
        }
        cursor = next;
    }
}

// ---- The server

CodexModels query_codex_models(const std::string& account_id) {
    AccountsStore store = TRY(load_cli_accounts());
    const CliAccount* account = store.find(account_id);
    if (!account || account->provider != "codex") return fail(std::string("GPT 계정을 확인하세요."));
    const auto program = find_agent_cli("codex");
    if (!program) return fail(std::string("Codex CLI를 설치해 주세요."));

    AgentCommand command = new_agent_command(*program, *account);
    command.child.add({"app-server", "--listen", "stdio://"});
    command.child.folder = "/tmp";
    command.child.input = command.child.output = true;
    // Destroying it ends everything that it started.
    ChildProcess server = TRY(start_agent(command));
    const steady_clock::time_point deadline = steady_clock::now() + std::chrono::seconds(10);
    const auto send = [&](const std::string& line) -> Result<void, std::string> {
        const auto sent = server.write(line);
        if (!sent) return fail(sent.error().message());
        return {};  // if the server has ended, there won't be an answer
    };
    const auto next = [&]() -> Result<std::string, std::string> {
        std::string line;
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(deadline - steady_clock::now());
        // A server that never stops sending always has another line.
        const auto read = left.count() > 0 ? server.read_line(line, left) : ChildLine::Later;
        if (!read) return fail(read.error().message());
        if (*read == ChildLine::Read) return line;
        return fail(std::string(*read == ChildLine::End
                                    ? "Codex가 모델 목록을 보내기 전에 종료됐습니다."
                                    : "Codex 모델 조회 시간이 초과됐습니다. 다시 시도하세요."));
    };
    return list_codex_models({send, next});
}

}  // namespace app
