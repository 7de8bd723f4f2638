// Tests how pages manage accounts: adding, logging in, checking, changing and removing them.
#include <fstream>

#include "agents/accounts/login.h"
#include "agents/accounts/probes.h"
#include "agents/codex_models.h"
#include "agents/commands.h"
#include "agents/test_agents.h"
#include "base/message.h"
#include "command/ask.h"

namespace app {
namespace {

using namespace stage;
using testing::HasSubstr;
namespace fs = std::filesystem;

struct AccountCommands : testing::Test {
    // Claude counts as logged in if its login left a file.
    AgentHome home{R"([
        {"program":"claude","arguments":["login"],"steps":[{"write":"$CLAUDE_CONFIG_DIR/done"}]},
        {"program":"claude","arguments":["status"],"file":"$CLAUDE_CONFIG_DIR/done",
         "steps":[{"print":{"loggedIn":true,"email":"me@b.c","planTier":"max_20x"}}]},
        {"program":"claude","arguments":["status"],"steps":[{"print":{"loggedIn":false}}]}])"};
    App app;

    std::string ask(std::string_view command, std::string args) {
        return ask_command(app, agent_account_commands, std::string(command), std::move(args));
    }
    CliAccount account(std::string_view id) { return *load_cli_accounts().value().find(id); }
};

TEST_F(AccountCommands, AnAccountIsAddedLoggedInAndRemovedWithItsLogin) {
    const JsonValue added = *parse_json(ask("cli_account_add", R"({"provider":"claude","label":" "})"));
    const std::string id = *added.find("id")->get<std::string>();
    EXPECT_EQ(*added.find("label"), JsonValue("Claude Code CLI 계정 #2"));
    const fs::path folder = home.folder / "data/cli_profiles" / id;
    EXPECT_EQ(fs::status(folder.parent_path()).permissions(), fs::perms::owner_all);
    for (int i = 0; i < 500 && !fs::exists(folder / ".claude/done"); ++i)
        ::usleep(10'000);  // it runs in a terminal of its own

    EXPECT_FALSE(account(id).logged_in);
    EXPECT_THAT(ask("cli_accounts_list", R"({"refresh":true})"), HasSubstr("MAX 20X"));
    EXPECT_EQ(account(id).email, "me@b.c");
    EXPECT_EQ(account(id).status_note, "터미널에서 로그인을 완료한 뒤 [새로고침]을 눌러 주세요");
    EXPECT_EQ(account("sys-claude").status_note, "로그인이 필요해요");

    EXPECT_THAT(ask("cli_account_remove", fill(R"({"id":"{}"})", id)), testing::Not(HasSubstr(id)));
    EXPECT_FALSE(fs::exists(folder));
    EXPECT_EQ(ask("cli_account_remove", fill(R"({"id":"{}"})", id)), R"(refused "계정을 찾을 수 없어요")");
    EXPECT_EQ(ask("cli_account_add", R"({"provider":"Claude","label":""})"),
              R"x(refused "지원하지 않는 CLI 종류예요 (claude · gemini · codex)")x");
}

TEST_F(AccountCommands, RemovingDeletesNoFolderButTheAccountsOwn) {
    const fs::path data = home.folder / "data", profiles = data / "cli_profiles",
                   outside = home.folder / "kept";
    fs::create_directories(profiles / "a");
    fs::create_directories(outside);
    fs::create_directory_symlink(outside, profiles / "link");
    for (const fs::path& folder :
         {outside, profiles, profiles / "..", profiles / "a/..", profiles / "", profiles / "link"}) {
        ASSERT_TRUE(change_cli_accounts([&](AccountsStore& store) -> Result<void, std::string> {
            store.accounts.push_back(
                {.id = "x", .provider = "claude", .profile_dir = folder, .updated_at = 1});
            return {};
        }));
        EXPECT_THAT(ask("cli_account_remove", R"({"id":"x"})"), HasSubstr("accounts")) << folder;
        EXPECT_TRUE(fs::exists(outside) && fs::exists(profiles / "a")) << folder;
    }
}

TEST_F(AccountCommands, ASelectionFollowsItsAccountsModelAndItsEffort) {
    const auto select = [&](std::string_view model, std::string_view effort) {
        return ask("cli_runtime_set_selection",
                   fill(R"({"provider":" account:sys-claude ","model":"{}","effort":"{}"})", model, effort));
    };
    EXPECT_EQ(select("", "High"), R"(refused "응답 강도를 다시 선택해 주세요.")");
    select("m", "low");
    select("", "ultra");
    ask("cli_account_update", R"({"id":"sys-claude","model":" m ","usedFirst":true,"paused":true})");
    const AccountsStore store = load_cli_accounts().value();
    EXPECT_EQ(store.selection, (RuntimeModelSelection{"account:sys-claude", "m", "low"}));
    EXPECT_EQ(store.effort_preferences.size(), 3u);  // including the first selection
    EXPECT_TRUE(account("sys-claude").used_first && account("sys-claude").paused);
    EXPECT_FALSE(account("sys-gemini").used_first);
}

TEST_F(AccountCommands, ALoginLineBearsAnyNameAndPath) {
    const CliAccount account{
        .id = "a", .provider = "gemini", .label = "It's mine", .profile_dir = "/it's here"};
    const std::string line = cli_login_line(account, "/bin/agy");
    EXPECT_THAT(line, HasSubstr("로그인: Its mine ==='; env -u XDG_CONFIG_HOME"));
    EXPECT_THAT(line, HasSubstr(R"(HOME='/it'\''s here' '/bin/agy' login; echo)"));
    EXPECT_THAT(cli_login_line({.provider = "gemini", .is_system = true}, "/bin/gemini"),
                HasSubstr("; '/bin/gemini' ; "));
}

TEST(AccountProbes, WhatAgentsSayAboutTheirLogin) {
    CliAccount account{.plan = "Old", .status_note = "kept"};
    read_agy_status(account, true, "Signed in as a@b.c\n(Google AI Ultra)");
    EXPECT_EQ(account.email + account.plan, "a@b.cGoogle AI Ultra");
    read_agy_usage(
        account,
        R"({"response":"Gemini Models\t?\tx\nGemini Models\tPro Limit Remaining\t80%\r\nGemini Models\tFlash Limit Remaining\t 0%"})");
    EXPECT_EQ(account.status_note, "Pro 80% 남음 · Flash 0% 남음");
    EXPECT_EQ(account.remaining_pct, 0);
    EXPECT_TRUE(account.limit_reached);

    // the part between the dots is {"email":"c@d.e"}
    const std::string_view login = R"({"tokens":{"id_token":"x.eyJlbWFpbCI6ImNAZC5lIn0.y"}})";
    read_codex_status(account, true, "NOT logged in", login);
    EXPECT_EQ(account.email + account.plan + account.status_note, "c@d.eCodex CLI로그인이 필요해요");
    read_codex_status(account, true, "Logged in", R"({"tokens":{"id_token":"x.eyJlbWFpbCI6IiJ9==.y"}})");
    EXPECT_EQ(account.email, "c@d.e");
    EXPECT_TRUE(account.logged_in);
}

// ---- Models of Codex

TEST(CodexModels, ArePagedThroughAmongOtherMessages) {
    const struct {
        std::vector<std::string> lines;
        std::string_view answer;
    } cases[] = {
        {{"{}", "log", R"({"id":1,"result":{}})", R"({"method":"note"})",
          R"({"id":2,"result":{"data":[{"model":"a","displayName":"A","isDefault":true,"supportedReasoningEfforts":[{"reasoningEffort":"low"},1]},)"
          R"({"id":"b","hidden":true},{"model":"","id":"c"}],"nextCursor":"n"}})",
          R"({"id":3,"result":{"data":[{"model":"a"},{"id":"d","displayName":""}]}})"},
         "a/A/1/low d/d/0/ "},
        {{R"({"id":1,"error":{}})"}, "Codex 모델 조회 실패. CLI 로그인과 버전을 확인하세요."},
        {{R"({"id":1,"result":{}})", R"({"id":2,"result":{}})"}, "Codex 모델 목록 형식을 확인하세요."},
        {{R"({"id":1,"result":{}})", R"({"id":2,"result":{"data":[],"nextCursor":"n"}})",
          R"({"id":3,"result":{"data":[],"nextCursor":"n"}})"},
         "Codex 모델 목록이 끝나지 않습니다."},
    };
    for (const auto& [lines, expected] : cases) {
        size_t at = 0;
        const auto send = [](const std::string&) { return Result<void, std::string>(); };
        const auto next = [&]() -> Result<std::string, std::string> {
            return at < lines.size() ? Result<std::string, std::string>(lines[at++])
                                     : fail(std::string("ended"));
        };
        const CodexModels models = list_codex_models({send, next});
        std::string text = models ? "" : models.error();
        for (const CodexModel& model : models.value_or(std::vector<CodexModel>())) {
            text += fill("{}/{}/{}/{} ", model.id, model.label, int(model.is_default),
                         model.efforts.empty() ? "" : model.efforts[0]);
        }
        EXPECT_EQ(text, expected);
    }
}

TEST_F(AccountCommands, ModelsComeFromTheAccountsOwnAgent) {
    home.play(R"([{"program":"codex","arguments":["app-server"],"steps":[
        {"read":true},{"print":{"id":1,"result":{}}},{"read":true},{"read":true},
        {"print":{"id":2,"result":{"data":[{"model":"a"}]}}},{"pause":60000}]}])");
    load_cli_accounts().value();
    EXPECT_EQ(ask("cli_codex_models", R"({"id":"sys-codex"})"),
              R"([{"id":"a","label":"a","default":false,"efforts":[]}])");
    EXPECT_EQ(ask("cli_codex_models", R"({"id":"sys-claude"})"), R"(refused "GPT 계정을 확인하세요.")");
    home.play("[]");
    EXPECT_EQ(ask("cli_codex_models", R"({"id":"sys-codex"})"),
              R"(refused "Codex가 모델 목록을 보내기 전에 종료됐습니다.")");
}

}  // namespace
}  // namespace app
