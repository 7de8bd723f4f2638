// Tests the accounts' file: what it may contain, how it is repaired, and what happens if it can't be read.
#include "agents/accounts/accounts.h"

#include "agents/providers.h"
#include "agents/question/pool.h"
#include "agents/test_agents.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;

struct Accounts : testing::Test {
    AgentHome home{"[]"};
    std::filesystem::path file = home.folder / "data/cli_accounts.json";

    void write(std::string_view text) {
        std::filesystem::create_directories(file.parent_path());
        ASSERT_TRUE(write_file(file, text));
    }
};

constexpr std::string_view account =
    R"("label":"나","is_system":false,"profile_dir":"/p","used_first":false,)"
    R"("paused":false,"logged_in":true,"email":"","plan":"","limit_reached":false,)"
    R"("status_note":"","updated_at":5)";

TEST_F(Accounts, TheFirstLoadFindsTheInstalledAgentsAndWritesTheFile) {
    const AccountsStore store = load_cli_accounts().value();
    std::vector<std::string> ids;
    for (const CliAccount& found : store.accounts) ids.push_back(found.id);
    EXPECT_THAT(ids, ElementsAre("sys-claude", "sys-gemini", "sys-codex"));
    EXPECT_EQ(store.selection, (RuntimeModelSelection{"gemini", "gemini-4-carbon", "high"}));
    EXPECT_EQ(load_accounts_file(file), store);
    const std::string text = read_file(file).value();
    EXPECT_TRUE(text.starts_with("{\n  \"accounts\": [\n    {\n      \"id\": \"sys-claude\",")) << text;
    EXPECT_TRUE(text.ends_with("\"effort\": \"high\"\n  }\n}"))
        << text;  // skips the list of efforts if it is empty

    // No other user may read it, even if an older version wrote it.
    const auto permissions = [&] { return std::filesystem::status(file).permissions(); };
    EXPECT_EQ(permissions(), std::filesystem::perms(0600));
    std::filesystem::permissions(file, std::filesystem::perms(0644));
    EXPECT_TRUE(load_accounts_file(file));
    EXPECT_EQ(permissions(), std::filesystem::perms(0600));
}

TEST_F(Accounts, AnAgentThatIsInstalledLaterIsSelected) {
    const std::filesystem::path programs = home.folder / ".local/bin";
    for (const char* agent : {"claude", "codex", "agy"}) std::filesystem::remove(programs / agent);
    EXPECT_EQ(load_cli_accounts().value().selection, (RuntimeModelSelection{"codex", "default", "high"}));
    home.install("claude");
    EXPECT_EQ(load_cli_accounts().value().selection->provider, "claude");
    home.install("codex");
    EXPECT_EQ(load_cli_accounts().value().selection->provider, "claude");
}

TEST_F(Accounts, ModelsOfTheGeminiFamilyLoseTheirEffort) {
    write(R"({"accounts":[{"id":"g","provider":"gemini","model":"gemini-4-carbon-xhigh",)" +
          std::string(account) + R"(},{"id":"c","provider":"claude","model":"claude-opus-5-5-high",)" +
          std::string(account) +
          R"(}],"selection":{"provider":"account:g","model":"gemini-4-neon-low","effort":"low"},"later":1})");
    AccountsStore store = load_cli_accounts().value();
    EXPECT_EQ(store.find("g")->model, "gemini-4-carbon");
    EXPECT_EQ(store.find("g")->remaining_pct, std::nullopt);
    EXPECT_EQ(store.find("c")->model, "claude-opus-5-5-high");
    EXPECT_EQ(store.selection->model, "gemini-4-neon");
}

TEST_F(Accounts, AFileThatCannotBeReadIsKeptBesideTheNewOne) {
    const std::string_view broken[] = {"", "{", R"({"accounts":[{"id":"x"}]})",
                                       R"({"accounts":[],"accounts":[]})", R"({"accounts":[]} x)"};
    for (std::string_view text : broken) {
        write(text);
        EXPECT_EQ(load_accounts_file(file), AccountsStore()) << text;
        EXPECT_FALSE(std::filesystem::exists(file));
        const auto backup = file.native() + ".bak";
        EXPECT_EQ(read_file(backup), text);
        std::filesystem::remove(backup);
    }
    write("1");
    write_file(file.native() + ".bak", "older").value();
    EXPECT_EQ(load_accounts_file(file), AccountsStore());
    EXPECT_EQ(read_file(file.native() + ".bak"), "older");
}

TEST_F(Accounts, ADamagedFileKeepsAllWholeAccounts) {
    const AccountsStore store = load_cli_accounts().value();
    std::string text = read_file(file).value();
    text[text.find("sys-gemini") - 1] = '\xff';
    write(text);
    const AccountsStore left = load_accounts_file(file).value();
    EXPECT_EQ(left.accounts, (std::vector{store.accounts[0], store.accounts[2]}));
    EXPECT_EQ(left.selection, store.selection);
}

TEST_F(Accounts, WorkingAccountsComeFirstAndPausedOnesNever) {
    const auto row = [](std::string id, std::string provider, bool logged_in, bool limited, bool first,
                        bool paused) {
        return CliAccount{.id = id,
                          .provider = provider,
                          .used_first = first,
                          .paused = paused,
                          .logged_in = logged_in,
                          .limit_reached = limited,
                          .updated_at = 1};
    };
    ASSERT_TRUE(change_cli_accounts([&](AccountsStore& store) -> Result<void, std::string> {
        store.accounts = {row("out", "gemini", false, false, false, false),
                          row("limited", "gemini", true, true, true, false),
                          row("codex", "codex", true, false, false, false),
                          row("first", "gemini", true, false, true, false),
                          row("claude-limited", "claude", true, true, false, false),
                          row("claude", "claude", true, false, false, false),
                          row("paused", "claude", true, false, true, true)};
        return {};
    }));
    const auto ids = [](RuntimeModelSelection selection, bool strict) {
        std::string ids;
        const auto chosen = choose_cli_accounts(std::move(selection), strict);
        if (!chosen) return chosen.error();
        for (const CliAccount& found : chosen->accounts) {
            if (!found.is_system) ids += found.id + " ";
        }
        return ids;
    };
    EXPECT_EQ(ids({"claude", "", "high"}, false), "claude first codex claude-limited limited out ");
    EXPECT_EQ(ids({"account:limited", "", "high"}, false), "first codex claude limited claude-limited out ");
    EXPECT_EQ(ids({"claude", "", "high"}, true), "claude claude-limited ");
    EXPECT_EQ(ids({"account:codex", "", "high"}, true), "codex ");
    EXPECT_EQ(ids({"account:gone", "", "high"}, true),
              "선택한 모델을 실행할 계정이 없습니다. 계정 연결을 확인하거나 자동 계정 풀을 선택하세요.");
    EXPECT_TRUE(home.runs().empty());  // no agent was asked
}

TEST(AgentProviders, ModelsLimitsAndEffortsAsAgentsKnowThem) {
    const std::string_view models[][3] = {
        {"", "high", ""},
        {"gemini-4-carbon-low", "medium", "gemini-4-carbon-medium"},
        {"gemini-4-carbon", "ultra", "gemini-4-carbon-ultra"},
        {"gemini-4-neon-low", "max", "gemini-4-neon-high"},
        {"custom-low-latency", "?", "custom-low-latency-high"},
        {"gemini-pro-orchestrator-2", "low", "gemini-pro-orchestrator-2"},
    };
    for (const auto& [model, effort, called] : models) EXPECT_EQ(agy_model_for_effort(model, effort), called);

    EXPECT_EQ(detect_cli_limit_message("Error: Too Many Requests"), "Limit reached");
    EXPECT_EQ(detect_cli_limit_message(
                  "한도: usage limit, Resets 3pm (Asia/Seoul) and then a long explanation follows"),
              "Resets 3pm (Asia/Seoul) and then a long explanat");
    EXPECT_EQ(detect_cli_limit_message("한도에 도달했습니다"), std::nullopt);
}

}  // namespace
}  // namespace app
