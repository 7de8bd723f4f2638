// The command-line agents that the user may have installed and logged in to, and what each of them
// understands.
#pragma once

#include <array>
#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace app {

struct AgentProvider {
    std::string_view id, name;
    std::string_view program, other_program;  // looked for in this order
    // A login of its own: this variable names the folder `profile_folder` below the account's own folder.
    std::string_view profile_variable, profile_folder;
    std::string_view login;  // the words that log in
    // Of the account that uses the person's own login.
    std::string_view system_label;
    bool system_first = false;
};
inline constexpr AgentProvider agent_providers[] = {
    {"claude", "Claude Code CLI", "claude", "", "CLAUDE_CONFIG_DIR", ".claude", "auth login",
     "Claude 기본 프로필"},
    {"gemini", "Gemini (AGY CLI)", "agy", "gemini", "HOME", "", "login", "Gemini (AGY) 기본 프로필", true},
    {"codex", "GPT (Codex CLI)", "codex", "", "CODEX_HOME", ".codex", "login", "GPT (Codex) 기본 프로필"},
};
// What a program would follow in place of a new HOME.
inline constexpr std::string_view home_overrides[] = {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_STATE_HOME",
                                                      "XDG_CACHE_HOME"};
const AgentProvider* find_agent_provider(std::string_view id);
// "CLI" for one that isn't known.
std::string_view provider_name(std::string_view id);

// The provider's program on this machine.
std::optional<std::filesystem::path> find_agent_cli(std::string_view provider);
bool any_agent_cli_installed();
// The provider "gemini" has two programs that speak different languages.
bool is_agy(const std::filesystem::path& program);

// How hard an agent thinks. All take the first four.
inline constexpr std::string_view all_efforts[] = {"low", "medium", "high",      "xhigh",
                                                   "max", "ultra",  "persistent"};
inline constexpr std::span common_efforts = std::span(all_efforts).first<4>();
// "high" in place of one that isn't among them.
std::string_view effort_or_high(std::string_view effort,
                                std::span<const std::string_view> among = all_efforts);

// Models whose names hold an effort: without it, and with the wanted one, as `agy` calls them.
std::string strip_effort_suffix(std::string_view model);
std::string agy_model_for_effort(std::string_view model, std::string_view effort);
// This family takes the effort as an argument of its own.
bool is_agy_orchestrator(std::string_view model);

inline constexpr std::string_view default_claude_model = "claude-opus-5-5";
inline constexpr std::string_view default_gemini_model = "gemini-4-carbon";

// A short note when an agent's error says that its account is used up for now.
std::optional<std::string> detect_cli_limit_message(std::string_view error);

}  // namespace app
