/*
 * Pins the Korean message and the debug text of animation errors. A table has a row for each
 * alternative of AnimError and of the MotionError nested in it, and one loop formats each row both
 * ways. After the loop, one nested error is checked in the multi-line debug form, and two errors
 * are checked for having a cause.
 */
#include "stage-anim/error.h"

#include <gmock/gmock.h>

#include <limits>

#include "stage-anim/debug.h"

namespace stage {
namespace {

TEST(AnimErrors, Texts) {
    using A = AnimError;
    using M = MotionError;
    struct Case {
        AnimError error;
        std::string_view text, debug;
    };
    // Used both directly and inside a MotionError, so that two rows show what the nesting adds:
    // "키: " in the message and Motion(Key(...)) around the debug text.
    const KeyError key{0, KeyError::BadValue{}};
    const Case cases[] = {
        {key, "키 0: 값이 한도를 벗어나거나 형식이 잘못되었다", "Key(BadValue { index: 0 })"},
        {A::What(A::BadTime{std::numeric_limits<double>::quiet_NaN()}), "시각이 유한한 수가 아니다: NaN",
         "BadTime(NaN)"},
        {A::What(A::NotFinite{1.5}), "1.5초의 값이 유한한 수가 아니다", "NotFinite { time: 1.5 }"},
        {A::What(A::BadProp{"a\"b"}), "속성 정의가 틀렸다. a\"b", "BadProp(\"a\\\"b\")"},
        {A::What(A::NoKeys{}), "키가 없는 채널이다", "NoKeys"},
        {A::What(A::OutsideKeys{3, 0, 1}), "3초는 첫 키(0초)와 마지막 키(1초) 사이가 아니다",
         "OutsideKeys { time: 3.0, first: 0.0, last: 1.0 }"},
        {A::What(A::KeyExists{1, 2}), "1초에 이미 키 2이(가) 있다", "KeyExists { time: 1.0, index: 2 }"},
        {A::What(A::NoSuchKey{3, 2}), "키 3이(가) 없다. 이 채널의 키는 2개다",
         "NoSuchKey { index: 3, len: 2 }"},
        {A::What(A::NotNumber{ValueKind::Color}), "색 채널은 값 곡선으로 바꿀 수 없다. 숫자 채널만 된다",
         "NotNumber { kind: Color }"},
        {A::What(A::OutOfLimit{"시각", 2e7, 1e7}), "시각 20000000이(가) 한도 ±10000000를 넘는다",
         "OutOfLimit { what: \"시각\", value: 20000000.0, limit: 10000000.0 }"},
        {M{M::NotFinite{"a"}}, "a: 유한한 수가 아니다", "Motion(NotFinite { what: \"a\" })"},
        {M{M::OutOfRange{"a", 2, 0, 1}}, "a: 2은(는) 0~1를 벗어난다",
         "Motion(OutOfRange { what: \"a\", value: 2.0, min: 0.0, max: 1.0 })"},
        {M{M::WrongKind{"a", ValueKind::Text}}, "a: 글 값에는 쓸 수 없다",
         "Motion(WrongKind { what: \"a\", kind: Text })"},
        {M{M::Invalid{"a"}}, "a", "Motion(Invalid(\"a\"))"},
        {M{M::Cycle{"a, b"}}, "서로 읽는 고리가 있다: a, b", "Motion(Cycle(\"a, b\"))"},
        {M{M::Limit{"a"}}, "한도를 넘었다: a", "Motion(Limit(\"a\"))"},
        {M{M::Expr{4, "a"}}, "식 4번째 바이트: a", "Motion(Expr { at: 4, message: \"a\" })"},
        {M{key}, "키: 키 0: 값이 한도를 벗어나거나 형식이 잘못되었다", "Motion(Key(BadValue { index: 0 }))"},
        {M{M::Unsupported{"a"}}, "지원하지 않는다: a", "Motion(Unsupported(\"a\"))"},
    };
    // The two texts write numbers differently: a time of 3 is "3" in the message but "3.0" in the
    // debug text.
    for (const Case& c : cases) {
        EXPECT_EQ(fmt_anim_error(c.error), c.text);
        EXPECT_EQ(debug_anim_error(c.error, false), c.debug);
    }
    // With true, each level of nesting gets its own lines, indented by four spaces, with a comma
    // after each item.
    EXPECT_EQ(debug_anim_error(M{key}, true),
              "Motion(\n    Key(\n        BadValue {\n            index: 0,\n        },\n    ),\n)");
    // The KeyError counts as a cause when a MotionError wraps it, but not when the AnimError holds
    // it directly.
    EXPECT_TRUE(anim_error_cause(M{key}));
    EXPECT_FALSE(anim_error_cause(key));
}

}  // namespace
}  // namespace stage
