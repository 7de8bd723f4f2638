/*
 * Turns an EditError into a message, a code, JSON or debug text. Everything is driven by the
 * static text of the error's own type: with_members unpacks the fields in the order they are
 * declared, and the overloads of json_of and debug_of pick the form by field type. A new kind of
 * error therefore needs no change here while it has at most three fields of these types and its
 * pattern takes them all in order.
 */
#include "stage-doc/edit/error.h"

#include <cmath>

#include "base/match.h"
#include "base/message.h"
#include "base/text/debug_text.h"

namespace stage {
namespace {

// Turns not_found into NotFound.
std::string type_name(std::string_view code) {
    // Starting as if after an underscore makes the first letter a capital too. The capital is
    // computed, so a lowercase ASCII letter must follow each underscore.
    std::string name;
    for (char before = '_'; char c : code) {
        if (c != '_') name += before == '_' ? char(c - 'a' + 'A') : c;
        before = c;
    }
    return name;
}

// Calls use(member, …) with all members of the error.
template <class Kind, class Use>
auto with_members(const Kind& kind, Use&& use) {
    // The names in text set the number of fields. With one to three names, a struct with a
    // different number of fields doesn't compile.
    constexpr size_t count = Kind::text.count();
    if constexpr (count == 0) {
        return use();
    } else if constexpr (count == 1) {
        const auto& [a] = kind;
        return use(a);
    } else if constexpr (count == 2) {
        const auto& [a, b] = kind;
        return use(a, b);
    } else {
        const auto& [a, b, c] = kind;
        return use(a, b, c);
    }
}

// Three issues give the first one followed by "외 2개"; an empty list gives an empty text.
std::string first_issue_of(const Issues& issues) {
    if (issues.empty()) return {};
    std::string first = fmt_issue(issues.front());
    return issues.size() == 1 ? first : fill("{} 외 {}개", first, issues.size() - 1);
}

JsonValue json_of(const std::string& text) {
    return text;
}
// JSON has no NaN or infinity, so these become null.
JsonValue json_of(double number) {
    return std::isfinite(number) ? JsonValue(number) : JsonValue();
}
JsonValue json_of(uint64_t revision) {
    return revision;
}
JsonValue json_of(const Issues& issues) {
    return issues_to_json(issues);
}

std::string debug_of(const std::string& text) {
    return quoted(text);
}
std::string debug_of(double number) {
    return debug_number(number);
}
std::string debug_of(uint64_t revision) {
    return std::to_string(revision);
}
std::string debug_of(const Issues& issues) {
    std::vector<std::string> forms;
    for (const Issue& issue : issues) forms.push_back(debug_issue(issue));
    return debug_list(forms, false);
}

}  // namespace

std::string fmt_edit_error(const EditError& error) {
    // BadValue has three members but two places in its pattern; passing them all would show the
    // property as the reason.
    return match(
        error, [](const edit_error::BadValue& e) { return fill(e.text.pattern, e.target, e.reason); },
        [](const edit_error::Check& e) { return fill(e.text.pattern, first_issue_of(e.issues)); },
        [](const auto& e) {
            return with_members(e, [&](const auto&... members) { return fill(e.text.pattern, members...); });
        });
}

std::string_view edit_error_code(const EditError& error) {
    return std::visit([](const auto& e) { return e.text.code; }, error);
}

JsonValue::Object edit_error_to_json(const EditError& error) {
    JsonValue::Object object = {{"code", edit_error_code(error)}};
    std::visit(
        [&](const auto& e) {
            // The fold runs from left to right, so the name pointer moves along with the members.
            const std::string_view* name = e.text.members.data();
            with_members(e, [&](const auto&... members) { ((object[*name++] = json_of(members)), ...); });
        },
        error);
    return object;
}

std::string debug_edit_error(const EditError& error) {
    std::string out = type_name(edit_error_code(error));
    std::visit(
        [&](const auto& e) {
            size_t at = 0;
            auto add = [&](const auto& member) {
                std::string form = debug_of(member);
                // The first member opens the brace and later ones add a comma. Without members
                // only the type name is left, such as Empty.
                if (at < e.text.ids) form = debug_holder("Id", form, false);
                out += (at == 0 ? " { " : ", ") + std::string(e.text.members[at]) + ": " + form;
                ++at;
            };
            with_members(e, [&](const auto&... members) { (add(members), ...); });
            if (at > 0) out += " }";
        },
        error);
    return out;
}

}  // namespace stage
