// Issues found by the document check.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/json/value.h"

namespace stage {

enum class Severity : uint8_t { Error, Warning };

struct Issue {
    Severity severity = Severity::Error;
    std::optional<std::string> target;  // the ID of the object at fault; nothing for the project as a whole
    std::optional<std::string> prop;
    std::string message;
    bool operator==(const Issue&) const = default;
};
using Issues = std::vector<Issue>;

// Returns "[오류] layer-2 size.width: …".
std::string fmt_issue(const Issue& issue);
// For logs: Issue { severity: Error, target: Some(Id("layer-2")), … }
std::string debug_issue(const Issue& issue);
JsonValue issue_to_json(const Issue& issue);
JsonValue issues_to_json(std::span<const Issue> issues);

void push_check_issue(Issues& issues, Severity severity, std::string_view target,
                      std::optional<std::string_view> prop, std::string message);
inline void push_error(Issues& issues, std::string_view target, std::optional<std::string_view> prop,
                       std::string message) {
    push_check_issue(issues, Severity::Error, target, prop, std::move(message));
}
inline void push_warning(Issues& issues, std::string_view target, std::optional<std::string_view> prop,
                         std::string message) {
    push_check_issue(issues, Severity::Warning, target, prop, std::move(message));
}
// Reports an issue about the project as a whole.
void push_project_error(Issues& issues, std::string_view prop, std::string message);

Issues collect_check_errors(std::span<const Issue> issues);

}  // namespace stage
