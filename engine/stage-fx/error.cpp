/*
 * Turns the reason for a failed effect into a Korean message. fmt_effect_error picks the text by
 * the alternative that the error holds, and leaves errors in property values to fmt_value_error.
 */
#include "stage-fx/error.h"

#include "base/match.h"
#include "base/message.h"
#include "base/text/debug_text.h"

namespace stage {
namespace {

std::string quoted_list(const std::vector<std::string>& texts) {
    std::vector<std::string> forms;
    for (const std::string& text : texts) forms.push_back(quoted(text));
    return debug_list(forms, false);
}

}  // namespace

std::string fmt_effect_error(const EffectError& error) {
    // Each alternative of EffectError::what has its own lambda, so a new one needs a new line
    // here. Invalid passes its message on unchanged, so whoever creates it must name the node or
    // property in it.
    return match(
        error.what,
        [](const EffectError::UnknownKind& e) { return fill("{}: 모르는 효과 종류다: {}", e.node, e.kind); },
        [](const EffectError::Prop& e) { return fill("{}: {}", e.node, fmt_value_error(e.error)); },
        [](const EffectError::BadChoice& e) {
            return fill("{}: {}에 {}은(는) 쓸 수 없다. {} 가운데 하나를 쓴다", e.node, e.prop,
                        quoted(e.value), quoted_list(e.choices));
        },
        [](const EffectError::MissingInput& e) {
            return fill("{}: 입력 '{}'이(가) 필요한데 넘어오지 않았다", e.node, e.input);
        },
        [](const EffectError::Invalid& e) { return e.message; },
        [](const EffectError::Shader& e) { return fill("셰이더를 받을 수 없다: {}", e.reason); },
        [](const EffectError::TooLarge& e) {
            return fill("결과가 너무 크다: {}×{}. 한 변은 {}픽셀까지다", e.width, e.height, e.max);
        },
        [](const EffectError::Gpu& e) { return fill("GPU 오류: {}", e.message); });
}

}  // namespace stage
