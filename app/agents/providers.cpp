/*
 * Looks up agents and efforts in the header's fixed tables, finds the installed programs, builds
 * model names for `agy` and recognises messages about limits. Lookups by id go through
 * `find_agent_provider`, and its callers here turn a null result into "CLI" or no program. Nothing
 * is cached, so a program installed later is found by the next call.
 */
#include "agents/providers.h"

#include <algorithm>

#include "base/message.h"
#include "base/text/ascii.h"
#include "base/text/unicode.h"
#include "system/tools.h"

namespace app {

using namespace stage;

// The pointer leads into a constant table, so it stays valid and nobody has to free it.
const AgentProvider* find_agent_provider(std::string_view id) {
    const auto* found = std::ranges::find(agent_providers, id, &AgentProvider::id);
    return found == std::end(agent_providers) ? nullptr : found;
}

std::string_view provider_name(std::string_view id) {
    const AgentProvider* provider = find_agent_provider(id);
    return provider ? provider->name : "CLI";
}

std::optional<std::filesystem::path> find_agent_cli(std::string_view provider) {
    const AgentProvider* found = find_agent_provider(provider);
    if (!found) return std::nullopt;
    if (found->other_program.empty()) return find_tool_in_search_path({found->program});
    return find_tool_in_search_path({found->program, found->other_program});
}

bool any_agent_cli_installed() {
    return std::ranges::any_of(agent_providers, [](const AgentProvider& provider) {
        return find_agent_cli(provider.id).has_value();
    });
}

bool is_agy(const std::filesystem::path& program) {
    return program.filename() == "agy";
}

std::string_view effort_or_high(std::string_view effort, std::span<const std::string_view> among) {
    const auto found = std::ranges::find(among, effort);
    // Returns the list's own text rather than the caller's, so the result may outlive `effort`.
    return found == among.end() ? "high" : *found;
}

std::string strip_effort_suffix(std::string_view model) {
    const size_t dash = model.rfind('-');
    const std::string_view end = dash == model.npos ? "" : model.substr(dash + 1);
    // Only the four common efforts count. "gemini-4-neon-high" loses its end, while
    // "gemini-4-neon" and a name ending in "-max" stay whole.
    const bool has_effort = std::ranges::find(common_efforts, end) != common_efforts.end();
    return std::string(has_effort ? model.substr(0, dash) : model);
}

bool is_agy_orchestrator(std::string_view model) {
    return model.starts_with("gemini-pro-orchestrator");
}

std::string agy_model_for_effort(std::string_view model, std::string_view effort) {
    const std::string base = strip_effort_suffix(model);
    // An empty base would otherwise become a name like "-high".
    if (base.empty() || is_agy_orchestrator(base)) return base;
    // These two accept only the common efforts: "max" gives "gemini-4-neon-high", but
    // "gemini-4-carbon-max" for Carbon.
    const bool is_simple = base == "gemini-4-neon" || base == "gemini-4-hydrogen";
    return fill("{}-{}", base, is_simple ? effort_or_high(effort, common_efforts) : effort_or_high(effort));
}

std::optional<std::string> detect_cli_limit_message(std::string_view error) {
    const std::string lower = ascii_lower(error);  // has the same length, so positions stay valid
    // Must be in lower case, since they are searched for in the lowered text.
    constexpr std::string_view signs[] = {"spend limit",       "usage limit",    "rate limit",
                                          "limit reached",     "quota",          "exhausted",
                                          "too many requests", "hit your limit", "out of credits"};
    if (std::ranges::none_of(signs, [&](std::string_view sign) { return lower.contains(sign); }))
        return std::nullopt;
    const size_t resets = lower.find("resets ");
    if (resets == lower.npos) return "Limit reached";
    // Cut from the original text to keep its capitals: "Usage limit reached, resets 3PM" gives
    // "resets 3PM".
    return std::string(trim_white_space(truncate_chars(error.substr(resets), 48)));
}

}  // namespace app
