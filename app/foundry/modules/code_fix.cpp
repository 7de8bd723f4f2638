/*
 * Asks a model to change a module's code and fits its answer into the old code. code_fix_prompt
 * shows the model the whole code but names the part it may change, and apply_code_fix replaces
 * just that part. Both pass the range through clamp_line_range, so the lines the model was shown
 * are the lines that are replaced. The result is only returned, with `saved` set to false, and
 * storing it is left to the caller.
 */
#include "foundry/modules/code_fix.h"

#include <algorithm>
#include <span>
#include <vector>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "foundry/guides.h"
#include "foundry/modules/module_answer.h"

namespace app {

using namespace stage;
using Object = JsonValue::Object;
using Array = JsonValue::Array;

namespace {

using Lines = std::vector<std::string_view>;

// A text that ends in a line feed has an empty last line.
Lines split_lines(std::string_view text) {
    Lines lines;
    // Each round cuts off one line with its line feed, so `end` counts from the start of what is
    // left. The result has one line more than the text has line feeds, and even an empty text has
    // one. clamp_line_range counts in the same way.
    for (size_t end; (end = text.find('\n')) != text.npos; text.remove_prefix(end + 1)) {
        lines.push_back(text.substr(0, end));
    }
    lines.push_back(text);
    return lines;
}

std::string join_lines(std::span<const std::string_view> lines) {
    std::string text;
    for (size_t at = 0; at < lines.size(); ++at) {
        // Line feeds go only between lines, which makes this the exact reverse of split_lines.
        // Lines outside a changed range therefore stay the same to the byte.
        if (at) text += '\n';
        text += lines[at];
    }
    return text;
}

std::string fenced(std::string_view language, std::string_view code) {
    return fill("```{}\n{}\n```", language, code);
}

// ---- The question

std::string pane_note(const CodeFix& fix) {
    if (!fix.pane) return {};
    std::string others;
    for (const auto& [name, code] : fix.panes) {
        const auto* text = code.get<std::string>();
        // The pane to change is left out because the prompt shows it later as the current code.
        // Panes that are blank or hold no text are skipped too.
        if (name == *fix.pane || !text || is_all_white_space(*text)) continue;
        if (!others.empty()) others += '\n';
        others += fill("[{} 칸 — 읽기만. 여기서는 고칠 수 없다]\n{}", name, fenced(name, *text));
    }
    return fill(
        "이 모듈은 칸이 여럿이다. 지금 고치는 칸은 **{} 칸** 하나다. 다른 칸을 고쳐야만 되는 요청이면 코드를 "
        "바꾸지 "
        "말고 summary 에 어느 칸을 어떻게 고쳐야 하는지 적어라.\n{}\n\n",
        *fix.pane, others);
}

std::string range_note(const CodeFix& fix) {
    if (!fix.lines) {
        return "[고칠 범위] 코드 전체. `code` 에는 고친 코드 **전체**를 처음부터 끝까지 적어라. 요청과 "
               "상관없는 줄은 글자 "
               "하나 바꾸지 마라 (다시 쓰거나 정리하지 마라).";
    }
    const auto [from, to] = clamp_line_range(fix.code, *fix.lines);
    const Lines lines = split_lines(fix.code);
    const std::span chosen = std::span(lines).subspan(size_t(from - 1), size_t(to - from + 1));
    return fill(
        "[고칠 범위] {}~{}번째 줄만 고친다. `code` 에는 **이 줄들을 대신할 코드만** 적어라 (앞뒤 줄은 그대로 "
        "남아 이어 "
        "붙는다. 들여쓰기를 맞춰라).\n범위 밖을 고쳐야만 되는 요청이면 코드를 바꾸지 말고(`code` 에 아래 "
        "줄들을 그대로) "
        "summary 에 그 까닭을 적어라.\n{}",
        from, to, fenced(fix.language, join_lines(chosen)));
}

std::string_view value_rule(const CodeFix& fix) {
    // Without a pane the comparison is false, so standalone code gets the second rule, which
    // allows a new value if it has a default.
    return fix.pane == "html" ? "- 받는 값(`params_schema`)은 여기서 바꿀 수 없다. 있는 값만 써라 (HTML 칸 "
                                "`{{key}}` · CSS 칸 "
                                "`var(--key)` · JS 칸 `params.key`)."
                              : "- 받는 값(`params_schema`)은 여기서 바꿀 수 없다. 새 값을 쓰려면 "
                                "`params.key ?? 기본값` 처럼 기본값을 "
                                "두어라.";
}

}  // namespace

LineRange clamp_line_range(std::string_view code, LineRange lines) {
    // Since the count is at least 1, the limits of clamp are in order even for empty code, where
    // each range becomes 1 to 1.
    const auto count = int64_t(std::ranges::count(code, '\n')) + 1;
    return {std::clamp<int64_t>(std::min(lines.from, lines.to), 1, count),
            std::clamp<int64_t>(std::max(lines.from, lines.to), 1, count)};
}

std::string code_fix_prompt(const CodeFix& fix) {
    // A pane gets the template guide whatever its language is. Standalone code gets a guide only
    // if it is JavaScript; for other languages the text is empty and leaves just a blank line.
    const std::string_view guide = fix.pane                       ? template_format_guide()
                                   : fix.language == "javascript" ? code_js_contract()
                                                                  : std::string_view();
    std::string prompt = fill(
        "너는 Mivex 모션 모듈의 코드를 고치는 시니어 크리에이티브 테크놀로지스트다. 아래 `{}` 코드를 "
        "사용자가 시킨 대로 "
        "고쳐라.\n",
        fix.language);
    const auto add = [&](std::string_view text) {
        prompt += text;
        prompt += '\n';
    };
    add(guide);
    add(value_rule(fix));
    add("- `code` 에는 코드만 적어라 (``` 울타리 · 설명 · 줄 번호를 넣지 마라).");
    add("- `summary` 에는 무엇을 바꿨는지 쉬운 한국어 한 문장으로 적어라.\n");
    add(fill("[모듈] id={} · kind={} · title={}", text_at(fix.module, {"id"}), text_at(fix.module, {"kind"}),
             text_at(fix.module, {"title"})));
    for (std::string_view name : {"params_schema", "default_params"}) {
        add(fill("[{}]\n{}", name, json_text(json_at(fix.module, {name}))));
    }
    add("");
    prompt += pane_note(fix);
    add(fill("[지금 코드 전체]\n{}\n", fenced(fix.language, fix.code)));
    add(fill("{}\n", range_note(fix)));
    return prompt + fill("[사용자 요청]\n{}", fix.instruction);
}

const JsonValue& code_fix_schema() {
    static const JsonValue schema = Object{
        {"type", "object"},
        {"properties", Object{{"summary", Object{{"type", "string"}}}, {"code", Object{{"type", "string"}}}}},
        {"required", Array{"summary", "code"}},
        {"additionalProperties", false}};
    return schema;
}

SceneAnswer<Object> apply_code_fix(const CodeFix& fix, const JsonValue& answer) {
    // Null if `code` is missing or is not a text. An empty text passes, because for a range of
    // lines it is a valid answer.
    const auto* given = json_at<std::string>(answer, {"code"});
    // Otherwise lines would be deleted that nobody wanted to delete.
    if (!given) return fail("AI가 빈 코드를 돌려줬어요. 다시 시켜 주세요");
    const std::string_view stripped = strip_code_fence(*given);
    // The two line numbers stay null when the whole code is replaced. For a range they become the
    // clamped numbers, which can differ from those asked for.
    Object reply = {{"summary", text_at(answer, {"summary"})},
                    {"replacement", stripped},
                    {"from_line", nullptr},
                    {"to_line", nullptr},
                    {"saved", false}};
    std::string code;
    if (fix.lines) {
        const auto [from, to] = clamp_line_range(fix.code, *fix.lines);
        Lines lines = split_lines(fix.code);
        std::string_view inner = stripped;
        if (inner.ends_with('\n')) inner.remove_suffix(1);
        // split_lines would turn an empty text into one empty line. With no lines at all, the
        // chosen ones are deleted.
        const Lines put = inner.empty() ? Lines() : split_lines(inner);
        const auto at = lines.erase(lines.begin() + from - 1, lines.begin() + to);
        lines.insert(at, put.begin(), put.end());
        code = join_lines(lines);
        reply["from_line"] = from;
        reply["to_line"] = to;
    } else {
        // A template can do without its CSS or JS, so those panes may be emptied. The HTML pane
        // and standalone code may not.
        const bool may_be_empty = fix.pane && *fix.pane != "html";
        if (!may_be_empty && is_all_white_space(stripped)) {
            return fail("AI가 빈 코드를 돌려줬어요. 다시 시켜 주세요");
        }
        code = stripped;
        // Keeps the line feed at the end of the old code. Otherwise the answer "a" to the code
        // "a\n" would count as a change.
        if (fix.code.ends_with('\n')) code += '\n';
    }
    // Has to come before the next line, which moves `code` away.
    reply["changed"] = code != fix.code;
    reply["code"] = std::move(code);
    return reply;
}

}  // namespace app
