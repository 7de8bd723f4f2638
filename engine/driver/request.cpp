// Reads requests and writes errors.
#include "base/message.h"
#include "driver/driver.h"
#include "stage-doc/edit/hint.h"

namespace stage::driver {

std::optional<uint32_t> Request::find(std::string_view name) const {
    // A request that is no object, such as `[]`, is treated as one without members, so callers
    // report the member they miss.
    if (tree_.nodes.empty() || tree_[0].kind != JsonKind::Object) return std::nullopt;
    // The nodes lie in one flat list, with each name directly before its value. A value's `next`
    // is the place after everything nested in it, so inner members are never mistaken for outer
    // ones. In {"do":"apply","request":{…}} the names are at 1 and 3 and the values at 2 and 4. If
    // a name occurs twice, the first one counts.
    for (uint32_t at = 1; at < tree_[0].next; at = tree_[at + 1].next) {
        if (tree_.is_string(at, name)) return at + 1;
    }
    return std::nullopt;
}

Result<std::string, Error> Request::text(std::string_view name) const {
    auto node = find(name);
    if (node && tree_[*node].kind == JsonKind::Text) return tree_.string(*node);
    return fail(error_of(fill("the request needs a text {}", quoted(name))));
}

Result<double, Error> Request::number(std::string_view name) const {
    auto node = find(name);
    // JSON written as 1 and as 1.0 gives different kinds of nodes, and both are accepted.
    bool is_number = node && (tree_[*node].kind == JsonKind::Integer || tree_[*node].kind == JsonKind::Real);
    if (is_number) return tree_.number(*node);
    return fail(error_of(fill("the request needs a number {}", quoted(name))));
}

std::optional<std::string_view> Request::source(std::string_view name) const {
    auto node = find(name);
    return node ? std::optional(tree_.source(*node)) : std::nullopt;
}

Error error_of(std::string message) {
    return {{"message", std::move(message)}};
}

Error error_of(const EditError& error) {
    Error object = edit_error_to_json(error);
    object["message"] = fmt_edit_error(error);
    object["hint"] = edit_error_hint(error);
    return object;
}

Error error_of(const LoadError& error) {
    Error object = load_error_to_json(error);
    if (const JsonValue* at = object.get("at")) {
        // Copied before the erase, because `at` points into the object that is being changed.
        object["path"] = JsonValue(*at);
        object.erase("at");
    }
    object["message"] = fmt_load_error(error);
    return object;
}

// `message` is always there, but `issues` and `path` appear only for the kinds of error that have
// them.
Error error_of(const SaveError& error) {
    Error object;
    if (auto* check = std::get_if<save_error::Check>(&error))
        object["issues"] = issues_to_json(check->issues);
    if (auto* failed = std::get_if<save_error::WriteFailed>(&error)) object["path"] = failed->path;
    object["message"] = fmt_save_error(error);
    return object;
}

}  // namespace stage::driver
