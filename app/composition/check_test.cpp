/*
 * Tests check_composition by changing a few things in the blank scene, so each case only spells
 * out what matters to it. The result is the text of the first fault, or empty text if the scene is
 * accepted.
 */
#include <gtest/gtest.h>

#include "composition/composition.h"

using namespace app;
using stage::JsonValue;

namespace {

// Checks the blank scene with some members replaced and with the given clips.
std::string check(std::string_view members, std::string_view clips) {
    JsonValue scene = blank_composition();
    auto& object = *scene.get<JsonValue::Object>();
    const JsonValue changed = stage::parse_json("{" + std::string(members) + "}").value();
    for (const auto& [name, value] : *changed.get<JsonValue::Object>()) object[name] = value;
    // Set after the other members, and not always to an array: one case passes an object to get
    // the message about `tracks`.
    object["tracks"] = stage::parse_json(clips).value();
    const auto checked = check_composition(scene);
    return checked ? "" : checked.error();
}

// Extra members go right behind end_frame, so they must begin with a comma. The clip goes from
// frame 3 to 3, which passes unless the scene is half-open.
std::string clip(std::string_view members) {
    return R"({"id":"a","module_id":"m","kind":"media","layer":1,"start_frame":3,"end_frame":3)" +
           std::string(members) + "}";
}

}  // namespace

TEST(CheckComposition, TakesWhatTheEditorCanShow) {
    EXPECT_EQ(check("", "[]"), "");
    // Takes the greatest width, a rate that isn't whole, null params and a member that the check
    // doesn't know.
    EXPECT_EQ(check(R"("width":8192,"fps":29.97)", "[" + clip(R"(,"params":null,"mine":[1])") + "]"), "");
}

TEST(CheckComposition, NamesTheFirstFault) {
    struct Case {
        std::string members, clips, message;
    };
    // Left open after the layer, so that each case adds its value and closes the object.
    const std::string ends = R"({"id":"b","module_id":"m","kind":"media","layer":)";
    // The second case has two faults and expects only the first to be named.
    const Case cases[] = {
        {R"("width":8193)", "[]", "width 는 16~8192 사이 숫자여야 해요"},
        {R"("fps":0.5,"total_frames":"9")", "[]", "fps 는 1~240 사이 숫자여야 해요"},
        {"", "{}", "tracks 배열이 필요해요"},
        {"", "[{}]", "tracks[0].id 가 비었어요"},
        {"", "[" + clip("") + "," + clip("") + "]", "id \"a\" 가 두 번 나와요"},
        {"", R"([{"id":"b","module_id":"m","kind":""}])", "\"b\" 의 kind 가 비었어요"},
        {"", "[" + ends + R"("2"}])", "\"b\" 의 layer 가 숫자가 아니에요"},
        {"", "[" + ends + R"(2,"start_frame":1}])", "\"b\" 의 start_frame · end_frame 이 숫자가 아니에요"},
        {R"("half_open":true)", "[" + clip("") + "]", "\"a\" 의 구간이 올바르지 않아요 (3~3)"},
        {"", "[" + clip(R"(,"params":[])") + "]", "\"a\" 의 params 는 객체여야 해요"},
        {"", "[" + clip(R"(,"keyframes":{})") + "]", "\"a\" 의 keyframes 는 배열이어야 해요"},
    };
    for (const Case& each : cases) EXPECT_EQ(check(each.members, each.clips), each.message);
}
