// Changes all or some lines of a module's code as a sentence asks. Nothing is stored.
#pragma once

#include <optional>

#include "composition/composition.h"

namespace app {

// Counted from 1; both ends are included.
struct LineRange {
    int64_t from = 1, to = 1;
    bool operator==(const LineRange&) const = default;
};
// Puts the lines in order and limits them to those that exist.
LineRange clamp_line_range(std::string_view code, LineRange lines);

struct CodeFix {
    stage::JsonValue module = {};          // the module to which the code belongs, for the model to read
    stage::JsonValue::Object panes = {};   // the current panes of a template
    std::optional<std::string> pane = {};  // which pane to change
    std::string code = {}, language = "javascript";
    std::optional<LineRange> lines = {};
    std::string instruction = {};
};
std::string code_fix_prompt(const CodeFix& fix);
const stage::JsonValue& code_fix_schema();
// Returns `summary`, `code`, `changed`, `replacement`, `from_line`, `to_line` and `saved`, which is false.
SceneAnswer<stage::JsonValue::Object> apply_code_fix(const CodeFix& fix, const stage::JsonValue& answer);

}  // namespace app
