/*
 * Checks a module's code against its declared curves, and words the problems and warnings that its
 * author gets to see. The code is never parsed: names and signs of motion are searched as plain
 * text. The wiring check reads the curves where `validate_motion_channels` stores them, which is
 * why that call has to come first. Problem reports come from a reply in JSON and become one line
 * each, joined into a single text.
 */
#include "composition/module_check.h"

#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "composition/editor_scene.h"

namespace app {

using namespace stage;
using Object = JsonValue::Object;
using Array = JsonValue::Array;

namespace {

constexpr std::string_view moving_kinds[] = {"camera", "transition", "anim-plugin"};
constexpr std::string_view fixed_motion[] = {"enter=", "exit=", "@keyframes", "gsap.to(", "gsap.timeline("};

// The braces take the name of the call that was found.
constexpr std::string_view timers =
    "{} 은 프레임에 묶이지 않아 렌더한 영상에서 어긋나요. seek(frame) 안에서 프레임으로 셈하세요";
constexpr std::string_view clocks = "{} 대신 seek(frame) 의 frame / host.fps 를 쓰세요";
constexpr std::pair<std::string_view, std::string_view> timing_calls[] = {
    {"setTimeout", timers}, {"setInterval", timers}, {"Date.now", clocks}, {"performance.now", clocks}};

// Compares neighbouring keys, so a curve with no key or one key never changes, while values 1, 1,
// 2 do at the second pair. `data` counts too, because keys of texts and choices all have the value
// 0.
bool is_changing(const JsonValue& curve) {
    const Array& points = list_at(curve, {"points"});
    return std::ranges::adjacent_find(points, [](const JsonValue& one, const JsonValue& next) {
               return json_at(one, {"value"}) != json_at(next, {"value"}) ||
                      json_at(one, {"data"}) != json_at(next, {"data"});
           }) != points.end();
}

}  // namespace

SceneAnswer<void> check_motion_channel_wiring(const JsonValue& module) {
    const auto* curves = json_at<Array>(module, {"default_params", "__mivexMotion", "curves"});
    if (!curves) return fail("모션 채널을 찾을 수 없어요");
    if (curves->empty()) return fail("편집할 속성을 params_schema와 motion_channels에 선언해 주세요");
    // The space after each pane keeps the end of one and the start of the next from forming a name
    // together.
    std::string code;
    for (std::string_view pane : {"code_js", "html", "css", "js"})
        code += fill("{} ", text_at(module, {pane}));
    for (const JsonValue& curve : *curves) {
        const auto* id = json_at<std::string>(curve, {"id"});
        if (id && !code.contains(*id))
            return fail(fill("모션 속성 {}를 실제 렌더링 코드에 연결해 주세요", *id));
    }
    // One changing curve is enough, even if the code also has motion of its own.
    if (std::ranges::any_of(*curves, is_changing)) return {};
    const auto is_in_code = [&](std::string_view sign) { return code.contains(sign); };
    if (std::ranges::count(moving_kinds, text_at(module, {"kind"})) ||
        std::ranges::any_of(fixed_motion, is_in_code)) {
        return fail("모션을 코드 안에 고정하지 말고 실제로 변화하는 속성에 두 개 이상의 키를 적어 주세요");
    }
    return {};
}

// Returns nothing if the reply has no problems, so a result always has at least one. A single
// problem with `loop` marks the whole result.
std::optional<ModuleProblems> module_check_problems_text(const JsonValue& reply, bool shows_panes) {
    const Array& problems = list_at(reply, {"problems"});
    if (problems.empty()) return std::nullopt;
    ModuleProblems found;
    for (const JsonValue& problem : problems) {
        if (!found.text.empty()) found.text += " / ";
        found.text += module_problem_line(problem, shows_panes);
        found.has_endless_loop |= flag_at(problem, {"loop"});
    }
    return found;
}

std::string module_problem_line(const JsonValue& problem, bool shows_panes) {
    std::string pane;
    for (const auto& [name, title] : {std::pair{"js", "JS 칸"}, {"css", "CSS 칸"}, {"html", "HTML 칸"}}) {
        if (shows_panes && text_at(problem, {"pane"}) == name) pane = title;
    }
    const std::string_view message = text_at(problem, {"message"});
    if (const auto line = whole_member(problem, "line")) {
        return fill("{}{}{}번째 줄: {}", pane, pane.empty() ? "" : " ", *line, message);
    }
    return pane.empty() ? std::string(message) : fill("{}: {}", pane, message);
}

// Adds at most one warning for each name, however often the code calls it, and gives no line.
void lint_module_timing_calls(Array& warnings, std::string_view code) {
    for (const auto& [name, message] : timing_calls) {
        if (!code.contains(name)) continue;
        warnings.push_back(Object{{"pane", "js"}, {"line", nullptr}, {"message", fill(message, name)}});
    }
}

}  // namespace app
