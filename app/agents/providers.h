// The command-line agents that the user may have installed, and what each of them understands.
#pragma once

#include <algorithm>
#include <array>
#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace app {

struct AgentProvider {
    std::string_view id, name;
    std::string_view program, other_program;  // searched in this order
    // For separate logins: this variable names `profile_folder` within the account's own folder.
    std::string_view profile_variable, profile_folder;
    std::string_view login;  // the arguments for logging in
    // The label of the account that uses the person's own login.
    std::string_view system_label;
    bool system_first = false;
};
inline constexpr AgentProvider agent_providers[] = {
    {"claude", "Claude Code CLI", "claude", "", "CLAUDE_CONFIG_DIR", ".claude", "auth login",
     "Claude 기본 프로필"},
    {"gemini", "Gemini (AGY CLI)", "agy", "gemini", "HOME", "", "login", "Gemini (AGY) 기본 프로필", true},
    {"codex", "GPT (Codex CLI)", "codex", "", "CODEX_HOME", ".codex", "login", "GPT (Codex) 기본 프로필"},
};
// The program would follow these instead of a new HOME.
inline constexpr std::string_view home_overrides[] = {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_STATE_HOME",
                                                      "XDG_CACHE_HOME"};
const AgentProvider* find_agent_provider(std::string_view id);
// Returns "CLI" for unknown providers.
std::string_view provider_name(std::string_view id);

// Finds the provider's program on this machine.
std::optional<std::filesystem::path> find_agent_cli(std::string_view provider);
bool any_agent_cli_installed();
// The provider "gemini" has two programs with different arguments.
bool is_agy(const std::filesystem::path& program);

// How hard an agent thinks. All agents accept the first four.
inline constexpr std::string_view all_efforts[] = {"low", "medium", "high",      "xhigh",
                                                   "max", "ultra",  "persistent"};
inline constexpr std::span common_efforts = std::span(all_efforts).first<4>();
// Returns "high" if the effort isn't in the list.
std::string_view effort_or_high(std::string_view effort,
                                std::span<const std::string_view> among = all_efforts);

// Some models have the effort in their name. These remove it, and replace it with the chosen one as `agy`
// expects.
std::string strip_effort_suffix(std::string_view model);
std::string agy_model_for_effort(std::string_view model, std::string_view effort);
// This family takes the effort as a separate argument.
bool is_agy_orchestrator(std::string_view model);

// The models that people can choose. Codex lists its own.
struct AgentModel {
    std::string_view provider, id, name;
    std::string_view note = {};
    double input = 0, output = 0, cache_read = 0, cache_write = 0;  // US dollars per million tokens
};
inline constexpr std::string_view default_claude_model = "claude-opus-5-5";
inline constexpr std::string_view default_gemini_model = "gemini-4-carbon";
inline constexpr AgentModel agent_models[] = {
    {"claude", default_claude_model, "Opus 5.5", "기본 · 정확도와 비용의 균형", 4, 20, 0.2, 5},
    {"claude", "claude-sonnet-5-5", "Sonnet 5.5", "Opus의 절반 가격", 2, 10, 0.1, 2.5},
    {"claude", "claude-haiku-5-5", "Haiku 5.5", "가장 싸고 빠름 · 정확도는 낮음", 0.1, 0.5, 0.01, 0.125},
    {"claude", "claude-fable-5-2", "Fable 5.2", "가장 정확 · 가장 비쌈", 8, 40, 0.2, 10},
    {"gemini", default_gemini_model, "Gemini 4 Carbon"},
    {"gemini", "gemini-4-neon", "Gemini 4 Neon"},
    {"gemini", "gemini-4-hydrogen", "Gemini 4 Hydrogen"},
};
// Claude's models, which do the work on videos. They must come first in the list.
inline constexpr std::span claude_models =
    std::span(agent_models).first(std::ranges::count(agent_models, "claude", &AgentModel::provider));

// Returns a short note if the error says that the account's limit is reached.
std::optional<std::string> detect_cli_limit_message(std::string_view error);

}  // namespace app
