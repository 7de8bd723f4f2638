/*
 * Puts together the debug forms of records, holders and lists from the finished forms of their
 * parts, and leaves the layout to enclose. Nesting needs no depth counter: each outer level
 * indents all lines of the inner form by four more spaces.
 */
#include "base/text/debug_text.h"

#include <vector>

namespace stage {
namespace {

// Line breaks occur only between the lines of a form, as texts within it are quoted.
void append_indented(std::string& out, std::string_view form) {
    out += "\n    ";
    for (char c : form) {
        out += c;
        if (c == '\n') out += "    ";
    }
    out += ',';
}

// `space` goes inside the brackets of the compact form.
std::string enclose(std::string_view open, std::span<const std::string> forms, std::string_view close,
                    std::string_view space, bool pretty) {
    std::string out(open);
    // Without forms, the brackets stay together even in the pretty form: an empty list is "[]".
    if (pretty && !forms.empty()) {
        for (const std::string& form : forms) append_indented(out, form);
        // The holder Some of 1 becomes "Some(", "    1," and ")" on three lines; the last form has
        // a comma too.
        return (out += '\n') += close;
    }
    out += space;
    for (const std::string& form : forms) {
        // The address tells whether this is the first form, which has no comma before it.
        if (&form != forms.data()) out += ", ";
        out += form;
    }
    return (out += space) += close;
}

}  // namespace

std::string debug_record(std::string_view name, std::initializer_list<DebugField> fields, bool pretty) {
    std::string out(name);
    if (fields.size() == 0) return out;
    std::vector<std::string> forms;
    for (const DebugField& field : fields) forms.push_back(std::string(field.name) + ": " + field.form);
    return enclose(out += " {", forms, "}", " ", pretty);
}

std::string debug_holder(std::string_view name, std::string_view form, bool pretty) {
    const std::string forms[] = {std::string(form)};
    return enclose(std::string(name) + "(", forms, ")", "", pretty);
}

std::string debug_list(std::span<const std::string> forms, bool pretty) {
    return enclose("[", forms, "]", "", pretty);
}

}  // namespace stage
