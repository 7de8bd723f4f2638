/*
 * Tests how keys and curves are checked and stored, and what happens to a clip's own values when
 * it is reset or replaced. The helpers `key` and `curves` return either the stored JSON or the
 * error as text, so that one table can list accepted and refused input. Expected texts are
 * compared exactly, so a changed message, order of members or form of a number makes them fail.
 */
#include "composition/motion.h"

#include <gtest/gtest.h>

#include "base/json/member.h"
#include "base/message.h"

using namespace app;
using stage::JsonValue;

namespace {

JsonValue json(std::string_view text) {
    return stage::parse_json(text).value();
}

// Returns the stored key, or the error.
std::string key(std::string_view field, std::string_view key) {
    const auto stored = validate_motion_channel_keys(json(field), json(key));
    return stored ? stage::json_text(*stored) : stored.error();
}

// Returns the curves of a module with two values, or the error.
std::string curves(std::string_view channels) {
    JsonValue module =
        json(R"({"params_schema":[{"key":"speed","field_type":"number"},{"key":"__proto__"}]})");
    // Every value needs a channel, so "__proto__" stays in the schema only for channels that
    // mention such a name. There it has to be declared, as the search in the schema comes first
    // and would give a different error.
    module.get<JsonValue::Object>()
        ->get("params_schema")
        ->get<JsonValue::Array>()
        ->resize(channels.contains("__") ? 2 : 1);
    const auto checked = validate_motion_channels(*module.get<JsonValue::Object>(), json(channels));
    return checked ? stage::json_text(stage::json_at(module, {"default_params", "__mivexMotion", "curves"}))
                   : checked.error();
}

}  // namespace

TEST(Motion, KeysFitTheirValue) {
    // Both bounds are part of the range: 5 is accepted, 5.5 and 0 are not.
    const std::string_view number = R"({"key":"k","field_type":"number","min":1,"max":5})";
    // The color's value is its hexadecimal number: 00FF7f is 255 * 256 + 127 = 65407. `data` keeps
    // the capitals as they were given.
    const std::string_view color = R"({"key":"k","field_type":"color"})",
                           flag = R"({"key":"k","field_type":"boolean"})";
    // Also shows that "a" is stored with the value 0 and can only be told from other choices by
    // `data`.
    const std::string_view choice = R"({"key":"k","field_type":"select","options":["a"]})";
    const std::string_view cases[][3] = {
        {number, R"({"time":0,"ease":"hold","value":5})", R"({"ease":"hold","time":0.0,"value":5.0})"},
        {number, R"({"time":1.5,"ease":"linear","value":" +2.5 "})",
         R"({"ease":"linear","time":1.5,"value":2.5})"},
        {number, R"({"time":1.5,"ease":"linear","value":5.5})",
         "k · 1.5초 키의 값이 number 형식 또는 범위에 맞지 않아요"},
        {number, R"({"time":1,"ease":"linear","value":0})",
         "k · 1초 키의 값이 number 형식 또는 범위에 맞지 않아요"},
        {number, R"({"time":-1,"ease":"linear","value":2})", "k: 키의 time은 0 이상의 초 단위 숫자여야 해요"},
        {number, R"({"time":0,"ease":"ease-in","value":2})",
         "k 키의 ease를 확인해 주세요\nease 에 쓸 수 있는 것: hold · linear · smooth"},
        {color, R"({"time":0,"ease":"smooth","value":"#00FF7f"})",
         R"({"data":"#00FF7f","ease":"smooth","time":0.0,"value":65407})"},
        {color, R"({"time":0,"ease":"smooth","value":"#-0FF7f"})",
         "k · 0초 키의 값이 color 형식 또는 범위에 맞지 않아요"},
        {flag, R"({"time":0,"ease":"linear","value":"true"})",
         R"({"data":true,"ease":"hold","time":0.0,"value":1})"},
        {choice, R"({"time":0,"ease":"hold","value":"a"})",
         R"({"data":"a","ease":"hold","time":0.0,"value":0})"},
        {choice, R"({"time":0,"ease":"hold","value":"b"})",
         "k · 0초 키의 값이 select 형식 또는 범위에 맞지 않아요"},
    };
    // Prints the key on a failure, since the rows have no names.
    for (const auto& [field, point, stored] : cases) EXPECT_EQ(key(field, point), stored) << point;
}

TEST(Motion, AModuleNeedsACurveForEachValue) {
    // The spaces around the group are there to be trimmed. The id is stored as it is.
    const std::string_view first =
        R"({"key":"speed","group":" g ","points":[{"time":0,"ease":"hold","value":1}]})";
    EXPECT_EQ(
        curves(stage::fill("[{}]", first)),
        R"([{"dataType":"number","group":"g","id":"speed","kind":"param","points":[{"ease":"hold","time":0.0,"value":1.0}]}])");
    // The cases stop at different checks. "[5]" has neither key nor group, so its message starts
    // without a name. The last one has two keys at time 1, which shows that equal times are
    // refused, not only falling ones.
    const std::pair<std::string, std::string_view> refused[] = {
        {"null", "motion_channels는 배열이어야 해요"},
        {"[]", "motion_channels에 speed 속성이 빠졌어요. 정적인 값은 points를 빈 배열로 적어 주세요"},
        {"[5]", "의 속성 이름과 요소 그룹을 지정해 주세요"},
        {R"([{"key":"a","group":"g"}])", "motion_channels의 a 속성이 params_schema에 없어요"},
        {stage::fill("[{},{}]", first, first), "중복되거나 사용할 수 없는 모션 키예요: speed"},
        {R"([{"key":"__proto__","group":"g"}])", "중복되거나 사용할 수 없는 모션 키예요: __proto__"},
        {R"([{"key":"speed","group":"g"}])", "speed의 points는 배열이어야 해요"},
        {R"([{"key":"speed","group":"g","points":[{"time":1,"ease":"hold","value":1},{"time":1,"ease":"hold","value":1}]}])",
         "speed의 키 시간을 중복 없이 오름차순으로 적어 주세요"},
    };
    for (const auto& [channels, fault] : refused) EXPECT_EQ(curves(channels), fault) << channels;
}

TEST(Motion, AClipsCurvesReplaceThoseOfTheSameValue) {
    const JsonValue module =
        json(R"({"params_schema":[{"key":"speed","field_type":"number"},{"key":"size"}]})");
    // Only the first curve may be replaced: the second has another id and the third another kind.
    // `span` shows that other members of the editor's object stay.
    JsonValue params = json(R"({"a":1,"__mivexStudio":{"span":3,"curves":[{"kind":"param","id":"speed"},
        {"kind":"param","id":"size"},{"kind":"internal","id":"speed"}]}})");
    // A channel without points is valid and still replaces the old curve.
    const JsonValue channels = json(R"([{"key":"speed","group":"g","points":[]}])");
    ASSERT_TRUE(normalize_node_motion_channels(params, channels, &module));
    EXPECT_EQ(
        stage::json_text(params),
        R"({"__mivexStudio":{"curves":[{"id":"size","kind":"param"},{"id":"speed","kind":"internal"},)"
        R"({"dataType":"number","group":"g","id":"speed","kind":"param","points":[]}],"span":3,"version":1},"a":1})");
    // Nothing to store succeeds without a module, while a real channel needs one to be checked
    // against.
    EXPECT_TRUE(normalize_node_motion_channels(params, JsonValue(), nullptr));
    EXPECT_EQ(normalize_node_motion_channels(params, channels, nullptr).error(),
              "속성을 편집할 모듈이 없어요");
}

TEST(Motion, WhatTheUserSetOutlivesANewFormOfTheClip) {
    const JsonValue module = json(R"({"default_params":{"el_d3__color":"module","speed":1}})");
    // "el_d3__color", "el_g1_2__opacity" and "el_d__color" count as values of elements, and
    // "__mivexSolo" as a mark. "el_x1__color" and "title" don't belong to the clip itself and have
    // to outlive a reset.
    JsonValue params = json(R"({"el_d3__color":"user","el_g1_2__opacity":1,"el_d__color":1,"el_x1__color":1,
                                "__mivexSolo":"d1","title":"t"})");
    // Takes a copy of the values before the resets below change `params`.
    const JsonValue old = JsonValue::Object{{"module_id", "m"}, {"params", params}};
    reset_node_override_params(params, nullptr);
    EXPECT_EQ(stage::json_text(params), R"({"el_x1__color":1,"title":"t"})");
    // Only the module's value for the element comes back. Its `speed` is an ordinary default and
    // isn't added.
    reset_node_override_params(params, &module);
    EXPECT_EQ(stage::json_text(params), R"({"el_d3__color":"module","el_x1__color":1,"title":"t"})");

    // Both clips have the values after the reset and differ only in their module. With another
    // module nothing is carried over.
    JsonValue::Object other = {{"module_id", "n"}, {"params", params}},
                      same = {{"module_id", "m"}, {"params", params}};
    carry_over_node_overrides(other, old);
    EXPECT_EQ(other["params"], params);
    carry_over_node_overrides(same, old);
    // The user's color replaces the module's, and the other own values return, so the result
    // equals the old values completely.
    EXPECT_EQ(same["params"], stage::json_at(old, {"params"}));
}
