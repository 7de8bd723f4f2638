// Finds the models that a Codex account may use. Only its own agent knows them.
#pragma once

#include <functional>

#include "base/json/record.h"

namespace app {

struct CodexModel {
    std::string id, label;
    bool is_default = false;
    std::vector<std::string> efforts;

    bool operator==(const CodexModel&) const = default;
};
constexpr auto json_record(CodexModel*) {
    return stage::json_members("CodexModel", stage::json_member<&CodexModel::id>("id", stage::Required),
                               stage::json_member<&CodexModel::label>("label", stage::Required),
                               stage::json_member<&CodexModel::is_default>("default", stage::Required),
                               stage::json_member<&CodexModel::efforts>("efforts", stage::Required));
}

using CodexModels = stage::Result<std::vector<CodexModel>, std::string>;

// Exchanges messages with the agent's server, one per line.
struct LineTalk {
    std::function<stage::Result<void, std::string>(const std::string& line)> send;
    std::function<stage::Result<std::string, std::string>()> next;  // waits for a line
};
CodexModels list_codex_models(const LineTalk& talk);

// Starts the server for an account. Takes at most 10 s.
CodexModels query_codex_models(const std::string& account_id);

}  // namespace app
