#include "agents/accounts/probes.h"

#include <algorithm>
#include <charconv>

#include "agents/providers.h"
#include "agents/question/answers.h"
#include "base/files.h"
#include "base/message.h"
#include "base/text/base64.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr std::string_view login_needed = "로그인이 필요해요";
constexpr std::chrono::seconds max_probe(15);  // a program that waits for a login would never end

// Returns nothing if it couldn't be run to its end.
std::optional<AgentRun> ask(const fs::path& program, const CliAccount& account,
                            std::initializer_list<std::string_view> words) {
    AgentCommand command = new_agent_command(program, account);
    command.child.add(words);
    command.child.time_limit = max_probe;
    auto run = run_agent(std::move(command));
    if (!run) return std::nullopt;
    run->output = to_utf8(run->output);
    run->exit.error_text = to_utf8(run->exit.error_text);
    return *std::move(run);
}

}  // namespace

// ---- Claude

void read_claude_status(CliAccount& account, std::string_view output) {
    const auto status = parse_json(trim_white_space(output));
    if (!status) {
        account.logged_in = false;
        account.status_note = "상태 확인 실패";
        return;
    }
    account.logged_in = flag_at(*status, {"loggedIn"});
    if (const auto email = text_at(*status, {"email"}); !email.empty()) account.email = email;
    account.plan = "Claude CLI";
    if (const auto type = text_at(*status, {"subscriptionType"}); !type.empty())
        account.plan = upper_case(type);
    if (const auto tier = text_at(*status, {"planTier"}); !tier.empty()) {
        account.plan = upper_case(tier);
        std::ranges::replace(account.plan, '_', ' ');
    }
    if (!account.logged_in) {
        account.status_note = login_needed;
    } else if (!account.limit_reached && account.status_note == login_needed) {
        account.status_note.clear();
    }
}

// ---- Codex

namespace {

// Decodes a part of a token, which is base64 with "-" and "_" and without padding.
std::optional<JsonValue> read_token_part(std::string_view part) {
    if (part.find_first_of("+/=") != part.npos) return std::nullopt;
    std::string text(part);
    std::ranges::replace(text, '-', '+');
    std::ranges::replace(text, '_', '/');
    text.resize((text.size() + 3) / 4 * 4, '=');
    const auto bytes = base64_bytes(text);
    auto value = bytes ? parse_json(*bytes) : parse_json("");
    return value ? std::optional(*std::move(value)) : std::nullopt;
}

// Reads the user's e-mail address from the agent's login file. It is only displayed, so the signature isn't
// checked.
std::optional<std::string> token_email(std::string_view login_file) {
    const auto login = parse_json(login_file);
    if (!login) return std::nullopt;
    const std::string_view token =
        text_at(*login, {"tokens", "id_token"}, text_at(*login, {"tokens", "access_token"}));
    const size_t dot = token.find('.');
    if (dot == token.npos) return std::nullopt;
    const std::string_view rest = token.substr(dot + 1);
    const auto claims = read_token_part(rest.substr(0, rest.find('.')));
    if (!claims) return std::nullopt;
    if (const auto* email = json_at<std::string>(*claims, {"email"})) return *email;
    const auto* members = claims->get<JsonValue::Object>();
    for (const auto& [name, value] : members ? *members : JsonValue::Object()) {
        const auto* email = json_at<std::string>(value, {"email"});
        if (email && name.starts_with("https://") && name.ends_with("/profile")) return *email;
    }
    return std::nullopt;
}

}  // namespace

void read_codex_status(CliAccount& account, bool succeeded, std::string_view output,
                       std::string_view login_file) {
    account.logged_in = succeeded && !lower_case(output).contains("not logged in");
    if (auto email = token_email(login_file)) account.email = *std::move(email);
    account.plan = account.logged_in ? "ChatGPT / Codex" : "Codex CLI";
    if (!account.logged_in) {
        account.status_note = login_needed;
    } else if (!account.limit_reached) {
        account.status_note = "로그인됨";
    }
}

// ---- The Gemini family

void read_agy_status(CliAccount& account, bool succeeded, std::string_view output) {
    constexpr std::string_view marker = "Signed in as ";
    account.logged_in = succeeded;
    if (const size_t at = output.find(marker); at != output.npos) {
        std::string_view who = output.substr(at + marker.size());
        who = who.substr(0, who.find(marker));
        const std::string_view word = trim_white_space(who);
        const std::string_view email = word.substr(0, word.find_first_of(" \t\r\n"));
        if (!email.empty()) account.email = email;
        const size_t open = who.find('('), close = open == who.npos ? open : who.find(')', open);
        if (close != who.npos) account.plan = who.substr(open + 1, close - open - 1);
    }
    if (account.plan.empty()) account.plan = "Google AI (AGY)";
}

namespace {

struct ModelLimit {
    std::string label;
    uint8_t percent;
};
// Reads lines such as "Gemini Models<tab>Group Limit Remaining<tab>80%".
std::optional<ModelLimit> read_limit(std::string_view line) {
    if (!line.starts_with("Gemini Models")) return std::nullopt;
    const size_t first = line.find('\t'), second = first == line.npos ? first : line.find('\t', first + 1);
    if (second == line.npos) return std::nullopt;
    std::string label(line.substr(first + 1, second - first - 1));
    constexpr std::string_view words = "Limit Remaining";
    for (size_t at; (at = label.find(words)) != label.npos;) label.erase(at, words.size());
    std::string_view number = line.substr(second + 1);
    number = trim_white_space(number.substr(0, number.find('\t')));
    while (number.ends_with('%')) number.remove_suffix(1);
    if (number.starts_with('+')) number.remove_prefix(1);
    uint8_t percent = 0;
    const auto read = std::from_chars(number.data(), number.data() + number.size(), percent);
    if (read.ec != std::errc() || read.ptr != number.data() + number.size()) return std::nullopt;
    return ModelLimit{std::string(trim_white_space(label)), percent};
}

}  // namespace

void read_agy_usage(CliAccount& account, std::string_view output) {
    const JsonValue usage = parse_json(output).value_or(JsonValue());
    std::string notes;
    uint8_t least = 255;
    for (std::string_view rest = text_at(usage, {"response"}); !rest.empty();) {
        const size_t end = std::min(rest.find('\n'), rest.size());
        if (const auto limit = read_limit(rest.substr(0, end))) {
            notes += fill("{}{} {}% 남음", notes.empty() ? "" : " · ", limit->label, limit->percent);
            least = std::min(least, limit->percent);
        }
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    if (notes.empty()) return;
    account.remaining_pct = least;
    account.limit_reached = least == 0;
    account.status_note = notes;
}

// ---- One account

namespace {

void probe_claude(CliAccount& account, const fs::path& program) {
    const auto run = ask(program, account, {"auth", "status", "--json"});
    read_claude_status(account, run ? run->output : "");
}

void probe_codex(CliAccount& account, const fs::path& program) {
    const auto run = ask(program, account, {"login", "status"});
    if (!run) return;
    const auto login = read_file(account_home(account) / ".codex/auth.json", 1 << 20);
    read_codex_status(account, run->exit.succeeded(), run->output + " " + run->exit.error_text,
                      login.value_or(""));
}

void probe_gemini(CliAccount& account) {
    const fs::path folder = account_home(account) / ".gemini";
    std::error_code error;
    account.logged_in =
        fs::exists(folder / "oauth_creds.json", error) || fs::exists(folder / "google_accounts.json", error);
    account.plan = "Gemini CLI";
    account.status_note = account.logged_in ? "연결됨" : login_needed;
}

void probe_agy(CliAccount& account, const fs::path& program) {
    if (const auto run = ask(program, account, {"login", "--status"})) {
        read_agy_status(account, run->exit.succeeded(), run->output + "\n" + run->exit.error_text);
    }
    if (!account.logged_in) {
        account.status_note = login_needed;
    } else if (const auto run = ask(program, account, {"usage", "--json"})) {
        read_agy_usage(account, run->output);
    }
}

void probe(CliAccount& account) {
    account.updated_at = int64_t(unix_time_ms());
    const auto program = find_agent_cli(account.provider);
    if (!program) {
        account.logged_in = false;
        account.status_note = "CLI 미설치";
    } else if (account.provider == "claude") {
        probe_claude(account, *program);
    } else if (account.provider == "codex") {
        probe_codex(account, *program);
    } else {
        is_agy(*program) ? probe_agy(account, *program) : probe_gemini(account);
    }
}

// Applies what was found, unless the account has changed meanwhile. The user's own settings are always kept.
void merge(AccountsStore& store, CliAccount probed, int64_t asked_at) {
    CliAccount* now = store.find(probed.id);
    if (!now || now->updated_at != asked_at) return;
    probed.label = now->label;
    probed.model = now->model;
    probed.used_first = now->used_first;
    probed.paused = now->paused;
    *now = std::move(probed);
}

}  // namespace

Result<AccountsStore, std::string> probe_cli_accounts() {
    const std::vector<CliAccount> before = TRY(load_cli_accounts()).accounts;
    std::vector<CliAccount> probed = before;
    for (CliAccount& account : probed) probe(account);
    return change_cli_accounts([&](AccountsStore& store) -> Result<void, std::string> {
        for (size_t i = 0; i < probed.size(); ++i) merge(store, probed[i], before[i].updated_at);
        return {};
    });
}

Result<AccountsReply, std::string> cli_accounts_snapshot(bool refresh) {
    AccountsStore store = TRY(load_cli_accounts());
    const auto never_asked = [](const CliAccount& account) { return account.updated_at == 0; };
    if (refresh || std::ranges::any_of(store.accounts, never_asked)) store = TRY(probe_cli_accounts());
    std::vector<RuntimeModel> models;
    for (const AgentModel& model : agent_models)
        models.push_back({std::string(model.provider), std::string(model.id), std::string(model.name)});
    return AccountsReply{std::move(store.accounts),
                         {find_agent_cli("claude"), find_agent_cli("gemini"), find_agent_cli("codex")},
                         *std::move(store.selection),
                         std::move(store.effort_preferences),
                         std::move(models)};
}

}  // namespace app
