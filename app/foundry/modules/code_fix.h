// A module's code changed by a sentence: all of it, or some of its lines. Nothing is stored.
#pragma once

#include <optional>

#include "composition/composition.h"

namespace app {

// From 1 on, both included.
struct LineRange {
    int64_t from = 1, to = 1;
    bool operator==(const LineRange&) const = default;
};
// The same lines in order, as far as the code has them.
LineRange clamp_line_range(std::string_view code, LineRange lines);

struct CodeFix {
    stage::JsonValue module = {};          // whose code it is, for the model to read
    stage::JsonValue::Object panes = {};   // of a template, as they are now
    std::optional<std::string> pane = {};  // which of them is changed
    std::string code = {}, language = "javascript";
    std::optional<LineRange> lines = {};
    std::string instruction = {};
};
std::string code_fix_prompt(const CodeFix& fix);
const stage::JsonValue& code_fix_schema();
// `summary`, `code`, `changed`, `replacement`, `from_line`, `to_line` and `saved`, which is false.
SceneAnswer<stage::JsonValue::Object> apply_code_fix(const CodeFix& fix, const stage::JsonValue& answer);

}  // namespace app
