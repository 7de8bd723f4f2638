/*
 * Builds issues and turns them into a line for people, debug text for logs, or JSON. The push
 * functions append to a list that the caller owns, so issues stay in the order in which the checks
 * ran. The converters only read.
 */
#include "stage-doc/check/issue.h"

#include "base/message.h"
#include "base/text/debug_text.h"

namespace stage {

std::string fmt_issue(const Issue& issue) {
    std::string out = issue.severity == Severity::Error ? "[오류]" : "[경고]";
    // An absent target or prop leaves no gap: a project error on prop "x" reads "[오류] x: …".
    if (issue.target) out += " " + *issue.target;
    if (issue.prop) out += " " + *issue.prop;
    return out + ": " + issue.message;
}

std::string debug_issue(const Issue& issue) {
    auto optional = [](const std::optional<std::string>& text, bool id) -> std::string {
        if (!text) return "None";
        std::string form = id ? debug_holder("Id", quoted(*text), false) : quoted(*text);
        return debug_holder("Some", form, false);
    };
    return debug_record("Issue",
                        {{"severity", issue.severity == Severity::Error ? "Error" : "Warning"},
                         {"target", optional(issue.target, true)},
                         {"prop", optional(issue.prop, false)},
                         {"message", quoted(issue.message)}},
                        false);
}

JsonValue issue_to_json(const Issue& issue) {
    JsonValue::Object object = {{"severity", issue.severity == Severity::Error ? "error" : "warning"},
                                {"message", issue.message}};
    // Absent fields are left out rather than written as null, so a reader must test for the key.
    if (issue.target) object["target"] = *issue.target;
    if (issue.prop) object["prop"] = *issue.prop;
    return object;
}

JsonValue issues_to_json(std::span<const Issue> issues) {
    JsonValue::Array array;
    for (const Issue& issue : issues) array.push_back(issue_to_json(issue));
    return array;
}

void push_check_issue(Issues& issues, Severity severity, std::string_view target,
                      std::optional<std::string_view> prop, std::string message) {
    // The prop is set afterwards because an optional string_view doesn't convert implicitly to an
    // optional string.
    issues.push_back({severity, std::string(target), std::nullopt, std::move(message)});
    if (prop) issues.back().prop = *prop;
}

void push_project_error(Issues& issues, std::string_view prop, std::string message) {
    issues.push_back({Severity::Error, std::nullopt, std::string(prop), std::move(message)});
}

// Copies the errors in their order and leaves the input as it was.
Issues collect_check_errors(std::span<const Issue> issues) {
    Issues errors;
    for (const Issue& issue : issues) {
        if (issue.severity == Severity::Error) errors.push_back(issue);
    }
    return errors;
}

}  // namespace stage
