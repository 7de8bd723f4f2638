/*
 * Turns key and value errors into record text for logs. Small helpers pair a field name with its
 * formatted value, the two public functions choose the fields by the type of error, and
 * debug_record joins them. The key's index or the property's name comes first in every record, so
 * it is built once before the match.
 */
#include "stage-core/value/debug.h"

#include "base/match.h"
#include "base/message.h"
#include "base/text/debug_text.h"

namespace stage {

std::string_view fmt_value_kind(ValueKind kind) {
    // The enum's number is used as an unchecked index, so the names must follow the order of
    // ValueKind, and a kind added there needs a name here.
    static constexpr std::string_view names[] = {"Bool", "Number", "Color", "Text", "Path", "Gradient"};
    return names[size_t(kind)];
}

namespace {

DebugField number(std::string_view name, double value) {
    return {name, debug_number(value)};
}
DebugField text(std::string_view name, std::string_view value) {
    // Texts are quoted and kinds are not, which keeps a reason or choice distinct from the bare
    // names around it.
    return {name, quoted(value)};
}
DebugField kind(std::string_view name, ValueKind value) {
    return {name, std::string(fmt_value_kind(value))};
}

std::string component_list(Rgba c, bool pretty) {
    // The components stand without names, so a reader has to know the order: red, green, blue,
    // alpha.
    const std::string forms[] = {debug_number(c.r), debug_number(c.g), debug_number(c.b), debug_number(c.a)};
    return debug_list(forms, pretty);
}

std::string text_list(const std::vector<std::string>& texts, bool pretty) {
    std::vector<std::string> forms;
    // Quotes each text by itself, so a choice that contains a comma still reads as one entry.
    for (const std::string& text : texts) forms.push_back(quoted(text));
    return debug_list(forms, pretty);
}

}  // namespace

std::string debug_key_error(const KeyError& error, bool pretty) {
    using E = KeyError;
    const DebugField index = {"index", std::to_string(error.index)};
    // There is no catch-all branch, so a new type of key error needs its own here.
    return match(
        error.what, [&](const E::BadTime&) { return debug_record("BadTime", {index}, pretty); },
        [&](const E::NotAscending& e) {
            // time belongs to the key at index, previous to the key before it.
            return debug_record("NotAscending",
                                {index, number("time", e.time), number("previous", e.previous)}, pretty);
        },
        [&](const E::WrongKind& e) {
            return debug_record("WrongKind", {index, kind("expected", e.expected), kind("found", e.found)},
                                pretty);
        },
        [&](const E::BadValue&) { return debug_record("BadValue", {index}, pretty); },
        [&](const E::BadInterp& e) {
            return debug_record("BadInterp", {index, text("reason", e.reason)}, pretty);
        });
}

std::string debug_value_error(const ValueError& error, bool pretty) {
    using E = ValueError;
    const DebugField prop = text("prop", error.prop);
    return match(
        error.what,
        [&](const E::InvalidValue& e) {
            return debug_record("InvalidValue", {prop, text("reason", e.reason)}, pretty);
        },
        [&](const E::WrongKind& e) {
            return debug_record("WrongKind", {prop, kind("expected", e.expected), kind("found", e.found)},
                                pretty);
        },
        [&](const E::NotFinite&) { return debug_record("NotFinite", {prop}, pretty); },
        [&](const E::OutOfRange& e) {
            return debug_record("OutOfRange",
                                {prop, number("value", e.value), number("min", e.min), number("max", e.max)},
                                pretty);
        },
        [&](const E::ColorOutOfRange& e) {
            // The list is formatted before the record that holds it, so pretty goes to both to
            // give them the same layout.
            return debug_record("ColorOutOfRange",
                                {prop, {"components", component_list(e.components, pretty)}}, pretty);
        },
        [&](const E::NotAChoice& e) {
            // Shows the refused text beside the accepted ones, so the log alone explains the
            // error.
            return debug_record("NotAChoice",
                                {prop, text("value", e.value), {"choices", text_list(e.choices, pretty)}},
                                pretty);
        });
}

}  // namespace stage
