/*
 * Turns a model's answer into a module for the store, or into an error for the user. The code
 * members lose their Markdown fences first. Then the members that really hold code decide whether
 * the module is a template or a function, and the code is moved to fit that form. The parameter
 * list and motion channels are validated next, and the trial runs last, on the settled module. A
 * trial that couldn't run only adds a warning, while problems in its reply refuse the module.
 */
#include "foundry/modules/module_answer.h"

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "composition/module_check.h"
#include "composition/motion.h"
#include "composition/params.h"

namespace app {

using namespace stage;
using Object = JsonValue::Object;
using Array = JsonValue::Array;

namespace {

constexpr std::string_view fence = "```";

struct Code {
    std::string_view html, css, js, code_js;

    // The code outweighs the stated format. An answer that says "html" but has a blank `html` and
    // a filled `code_js` is a function: `false || !true`. Without that format, it takes a filled
    // `html` and a blank `code_js` to make a template.
    bool is_template(const JsonValue& answer) const {
        const bool has_html = !is_all_white_space(html), has_code = !is_all_white_space(code_js);
        return text_at(answer, {"format"}) == "html" ? has_html || !has_code : has_html && !has_code;
    }
};

// Moves the code in an answer to the members where the store expects it.
Object settle_code(const Object& answer, const Code& code, bool is_template) {
    Object module = answer;
    // Goes first, so that a function doesn't keep template members that the model filled in as
    // well.
    for (std::string_view name : {"format", "html", "css", "js"}) module.erase(name);
    module["code_js"] = is_template ? std::string_view() : code.code_js;
    if (!is_template) return module;
    module["format"] = "html";
    module["html"] = code.html;
    module["css"] = code.css;
    module["js"] = code.js;
    return module;
}

SceneAnswer<void> settle_values(Object& module) {
    auto schema = validate_params_schema(json_at(module, {"params_schema"}));
    if (!schema) return fail(fill("AI가 만든 값 목록이 틀려서 저장하지 않았어요. {}", schema.error()));
    module["params_schema"] = std::move(schema->fields);
    const JsonValue* given = module.get("motion_channels");
    if (!given) return fail("AI 모션에 편집할 속성 목록(motion_channels)이 빠졌어요");
    // This is a copy because `given` points into the module, and the erase below destroys what it
    // points to.
    const JsonValue channels = *given;
    module.erase("motion_channels");
    TRY(validate_motion_channels(module, channels));
    return check_motion_channel_wiring(module);
}

}  // namespace

std::string_view strip_code_fence(std::string_view text) {
    constexpr std::string_view breaks = "\r\n";
    // If the text has nothing but line breaks, `begin` becomes its size and the result is empty.
    // Leading spaces stay, since the first line of unfenced code may be indented.
    const size_t begin = std::min(text.find_first_not_of(breaks), text.size());
    text = text.substr(begin, text.find_last_not_of(breaks) + 1 - begin);

    std::string_view inner = trim_white_space(text);
    if (!inner.starts_with(fence)) return text;
    inner.remove_prefix(fence.size());
    // The opening fence is already gone here, so a lone fence can't count as both the opening and
    // the closing one.
    if (!inner.ends_with(fence)) return text;
    inner.remove_suffix(fence.size());
    // Drops the rest of the opening line, such as `js`. A fenced text without a line break has
    // nothing after that line, so the result is empty.
    const size_t first_line = inner.find('\n');
    if (first_line == inner.npos) return {};
    inner.remove_prefix(first_line + 1);
    if (inner.ends_with('\n')) inner.remove_suffix(1);
    return inner;
}

SceneAnswer<CheckedModule> check_ai_module_answer(const JsonValue& answer, const ModuleTrial& trial) {
    const auto* members = answer.get<Object>();
    if (!members) return fail("AI가 모듈을 돌려주지 않았어요. 다시 시켜 주세요");
    const auto pane = [&](std::string_view name) { return strip_code_fence(text_at(answer, {name})); };
    const Code code = {pane("html"), pane("css"), pane("js"), pane("code_js")};
    const bool is_template = code.is_template(answer);
    // Looks at the code of the chosen form, after the fences came off, so an empty fenced block is
    // refused too.
    if (is_all_white_space(is_template ? code.html : code.code_js)) {
        return fail("AI가 빈 코드를 돌려줬어요. 다시 시켜 주세요");
    }
    Object module = settle_code(*members, code, is_template);
    TRY(settle_values(module));

    CheckedModule checked = {.module = std::move(module)};
    const auto reply = trial(checked.module);
    if (!reply) {
        checked.warnings = {"코드를 미리 돌려 보지 못했어요. 타임라인에 놓아 확인해 주세요"};
        return checked;
    }
    if (const auto problems = module_check_problems_text(*reply, is_template)) {
        return fail(fill("AI가 만든 코드에 틀린 곳이 있어서 저장하지 않았어요. 다시 시켜 주세요. ({})",
                         problems->text));
    }
    // The list is a copy that starts with the trial's warnings, and the lint adds its own for the
    // code of the chosen form.
    Array warnings = list_at(*reply, {"warnings"});
    lint_module_timing_calls(warnings, is_template ? code.js : code.code_js);
    for (const JsonValue& each : warnings) checked.warnings.push_back(module_problem_line(each, is_template));
    return checked;
}

}  // namespace app
