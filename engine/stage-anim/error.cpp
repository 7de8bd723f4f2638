/*
 * Turns the errors of this module into Korean messages. Both functions use match to pick the
 * lambda for the alternative held in error.what, and fill puts the values into the text. Key
 * errors are worded by fmt_key_error, and fmt_anim_error passes a MotionError on to
 * fmt_motion_error, so its wording is kept in one place.
 */
#include "stage-anim/error.h"

#include "base/match.h"
#include "base/message.h"

namespace stage {

std::string fmt_motion_error(const MotionError& error) {
    using E = MotionError;
    return match(
        error.what,  //
        [](const E::NotFinite& e) { return fill("{}: 유한한 수가 아니다", e.what); },
        [](const E::OutOfRange& e) {
            // The particle is written in both forms because the right one depends on the final
            // sound of the value, which isn't known beforehand.
            return fill("{}: {}은(는) {}~{}를 벗어난다", e.what, e.value, e.min, e.max);
        },
        [](const E::WrongKind& e) {
            return fill("{}: {} 값에는 쓸 수 없다", e.what, value_kind_label(e.kind));
        },
        [](const E::Invalid& e) { return e.text; },
        [](const E::Cycle& e) { return fill("서로 읽는 고리가 있다: {}", e.text); },
        [](const E::Limit& e) { return fill("한도를 넘었다: {}", e.text); },
        [](const E::Expr& e) { return fill("식 {}번째 바이트: {}", e.at, e.message); },
        [](const KeyError& e) { return fill("키: {}", fmt_key_error(e)); },
        [](const E::Unsupported& e) { return fill("지원하지 않는다: {}", e.text); });
}

// A key error appears here without a prefix, while fmt_motion_error puts one before it.
std::string fmt_anim_error(const AnimError& error) {
    using E = AnimError;
    return match(
        error.what,  //
        [](const KeyError& e) { return fmt_key_error(e); },
        [](const E::BadTime& e) { return fill("시각이 유한한 수가 아니다: {}", e.time); },
        [](const E::NotFinite& e) { return fill("{}초의 값이 유한한 수가 아니다", e.time); },
        [](const E::BadProp& e) { return fill("속성 정의가 틀렸다. {}", e.message); },
        [](const E::NoKeys&) { return std::string("키가 없는 채널이다"); },
        [](const E::OutsideKeys& e) {
            // The order of the arguments matters: the time asked for, then the first and the last
            // key.
            return fill("{}초는 첫 키({}초)와 마지막 키({}초) 사이가 아니다", e.time, e.first, e.last);
        },
        [](const E::KeyExists& e) { return fill("{}초에 이미 키 {}이(가) 있다", e.time, e.index); },
        [](const E::NoSuchKey& e) { return fill("키 {}이(가) 없다. 이 채널의 키는 {}개다", e.index, e.len); },
        [](const E::NotNumber& e) {
            return fill("{} 채널은 값 곡선으로 바꿀 수 없다. 숫자 채널만 된다", value_kind_label(e.kind));
        },
        [](const E::OutOfLimit& e) {
            return fill("{} {}이(가) 한도 ±{}를 넘는다", e.what, e.value, e.limit);
        },
        [](const MotionError& e) { return fmt_motion_error(e); });
}

}  // namespace stage
