/*
 * Pins down how a model's answer is merged into a scene: what the answer may change, what survives
 * from the earlier scene, and which answers are refused. Scenes are built from JSON text and told
 * with `tell_scene`, then the answer goes through `merge_ai_scene`. The scene that the model saw
 * and the present one are separate arguments, so edits made in between can be played too. Answers
 * are literals, so no model runs and nothing is stored.
 */
#include "foundry/scenes/scene_merge.h"

#include <gmock/gmock.h>

#include "base/json/member.h"
#include "base/message.h"
#include "composition/editor_scene.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;
using testing::HasSubstr;

JsonValue json(std::string_view text) {
    return parse_json(text).value();
}
// `more` lands behind `end_frame`, so it must start with a comma. It may repeat a member: the
// later one counts, which is how a test gets an `end_frame` of 0.
std::string clip(std::string_view id, std::string_view more = "") {
    return fill(
        R"({"id":"{}","module_id":"m","kind":"ui-component","layer":2,"start_frame":0,"end_frame":9{}})", id,
        more);
}
// The values are chosen to tell a kept one from an answered one: 29.97 is no whole number, and
// `brand_id` and `half_open` don't occur in the answers. `more` follows the tracks and can
// override the title in the same way as in `clip`.
JsonValue scene(std::string_view clips, std::string_view more = "") {
    return json(fill(R"({"title":"film","width":1080,"height":1350,"aspect_ratio":"4:5","fps":29.97,
        "total_frames":90,"half_open":true,"brand_id":"b","tracks":[{}]{}})",
                     clips, more));
}
std::vector<std::string> ids(const JsonValue& scene) {
    std::vector<std::string> ids;
    for (const JsonValue& each : list_at(scene, {"tracks"})) ids.emplace_back(text_at(each, {"id"}));
    return ids;
}

// `m` has no parameters, so whatever a clip of it has in `params` is unknown to its schema.
const AnswerModules modules = {.known = {json(R"({"id":"m","params_schema":[]})")}, .made = {}};

// `before` is what the model was told and `now` is what gets changed. If the merge is refused, the
// reason is printed with the failed check.
JsonValue merged(const JsonValue& before, const JsonValue& now, std::string_view answer) {
    const auto next = merge_ai_scene(tell_scene(before), json(answer), modules, now);
    EXPECT_TRUE(next) << next.error();
    return next.value_or(JsonValue());
}

}  // namespace

TEST(AiScene, WhatAnAnswerCanNotSayStays) {
    // The answer leaves out b and s, and tries to change the locked c and the kind of v. Only b
    // may disappear: the audio clip s stays although it's missing, and goes to the end.
    const JsonValue before = scene(clip("a", R"(,"look":{"blur":2},"params":{"el_d1__color":"#fff"})") + "," +
                                   clip("b") + "," + clip("c", R"(,"locked":true)") +
                                   R"(,{"id":"v","module_id":"media","kind":"media","layer":0,"start_frame":0,
        "end_frame":9,"params":{"media_id":"f"},"keyframes":[{"frame":1,"prop":"volume","value":0}]},
        {"id":"s","module_id":"audio","kind":"audio","layer":0,"start_frame":0,"end_frame":9})");
    const JsonValue next = merged(
        before, before,
        fill(R"({"title":"new","width":1080,"height":1350,"aspect_ratio":"9:16","fps":30,"total_frames":120,
        "tracks":[{},{},{"id":"v","module_id":"media","kind":"ui-component","layer":0,"start_frame":3,
        "end_frame":9,"keyframes":[],"params_json":"{\"speed\":2}"}]})",
             clip("a", R"(,"label":"A","params_json":"{}")"), clip("c", R"(,"label":"C")")));
    EXPECT_THAT(ids(next), ElementsAre("a", "c", "v", "s"));  // b was removed
    EXPECT_EQ(text_at(next, {"title"}), "new");
    // The answer's 9:16 and 30 don't get through. 1080 by 1350 is still 4:5, and a rounded rate
    // must not replace 29.97. The new length and title are taken.
    EXPECT_EQ(text_at(next, {"aspect_ratio"}), "4:5");
    EXPECT_EQ(json_at(next, {"fps"}), JsonValue(29.97));
    EXPECT_EQ(whole_at(next, {"total_frames"}), 120);
    EXPECT_EQ(text_at(next, {"brand_id"}), "b");
    EXPECT_FALSE(next.find("half_open"));
    const auto& clips = list_at(next, {"tracks"});
    EXPECT_EQ(text_at(clips[0], {"label"}), "A");
    // `look` isn't in the answer, and its `params_json` is an empty object. Neither clears what
    // the clip had.
    EXPECT_EQ(whole_at(clips[0], {"look", "blur"}), 2);
    EXPECT_EQ(text_at(clips[0], {"params", "el_d1__color"}), "#fff");
    // The locked clip is compared as a whole, so the label "C" must have been dropped. It has
    // moved from index 2 to 1 because b is gone.
    EXPECT_EQ(clips[1], list_at(before, {"tracks"})[2]);
    EXPECT_EQ(text_at(clips[2], {"kind"}), "media");
    // Parameters are joined and not replaced: `speed` comes from the answer, `media_id` from the
    // earlier clip. Likewise, the empty list of keyframes doesn't remove the one for the volume.
    EXPECT_EQ(json_at(clips[2], {"params"}), json(R"({"media_id":"f","speed":2})"));
    EXPECT_EQ(list_at(clips[2], {"keyframes"}).size(), 1);
    EXPECT_EQ(whole_at(clips[2], {"start_frame"}), 3);
}

// Compares three states. The user has relabelled a, removed b, added d and changed the title since
// the question. Where user and model both changed something, the user wins; c was left alone, so
// it takes the model's label.
TEST(AiScene, WhatTheUserDidMeanwhileStays) {
    const JsonValue before = scene(clip("a") + "," + clip("b") + "," + clip("c"));
    const JsonValue now =
        scene(clip("a", R"(,"label":"mine")") + "," + clip("c") + "," + clip("d"), R"(,"title":"x")");
    const JsonValue next =
        merged(before, now,
               fill(R"({"title":"theirs","tracks":[{},{},{},{}]})", clip("a", R"(,"label":"ai")"), clip("b"),
                    clip("c", R"(,"label":"ai")"), clip("n")));
    // b isn't revived by the answer, n is new from the model, and d, which the model never saw, is
    // put behind the answered clips.
    EXPECT_THAT(ids(next), ElementsAre("a", "c", "n", "d"));
    EXPECT_EQ(text_at(list_at(next, {"tracks"})[0], {"label"}), "mine");
    EXPECT_EQ(text_at(list_at(next, {"tracks"})[1], {"label"}), "ai");
    EXPECT_EQ(text_at(next, {"title"}), "x");
}

// 400 clips are too many for the text, so the model sees only the first `told.clips` of them.
// Clips that it couldn't see must not count as removed when its answer lacks them.
TEST(AiScene, ClipsBehindTheCutStay) {
    std::string clips = clip("c0");
    for (int n = 1; n < 400; ++n) clips += "," + clip(fill("c{}", n));
    const JsonValue before = scene(clips);
    const ToldScene told = tell_scene(before);
    // The last complete clip has the index `told.clips - 1`, and its closing brace must be in the
    // text. The clip after it may be there in part, so the check for absence starts one further
    // on.
    const size_t last = told.text.rfind(fill("\"id\": \"c{}\"", told.clips - 1));
    ASSERT_NE(last, told.text.npos);
    EXPECT_NE(told.text.find('}', last), told.text.npos);
    EXPECT_FALSE(told.text.contains(fill("\"id\": \"c{}\"", told.clips + 1)));
    const JsonValue next = merged(before, before, fill(R"({"width":9,"tracks":[{}]})", clip("c0")));
    // Of the clips that were told, only c0 is in the answer. If 100 were told, 99 go, and 300
    // behind the cut plus c0 make 301.
    EXPECT_EQ(list_at(next, {"tracks"}).size(), 400 - told.clips + 1);
    // A width of 9 is below the least of 16, so the merge would have been refused if it had been
    // taken.
    EXPECT_EQ(whole_at(next, {"width"}), 1080);
}

// One bad part refuses the whole answer, so there is no partly changed scene. An empty list of
// tracks counts as a missing timeline and not as a wish to remove each clip.
TEST(AiScene, HalfAnswersChangeNothing) {
    const JsonValue before = scene(clip("a"));
    const std::string none = "AI가 타임라인을 돌려주지 않았어요. 다시 시켜 주세요";
    const std::pair<std::string, std::string> cases[] = {
        {"null", none},
        {"[]", none},
        {R"({"tracks":5})", none},
        {R"({"tracks":[]})", none},
        {R"({"tracks":["x"]})", "tracks[0].id 가 비었어요"},
        {fill(R"({"tracks":[{},{}]})", clip("n"), clip("n")), "id \"n\" 가 두 번 나와요"},
        {fill(R"({"screens":["x",{"id":""}],"width":-5,"tracks":[{}]})", clip("a")), "width 는 16~8192 사이"},
        {fill(R"({"tracks":[{}]})", clip("a", R"(,"end_frame":0)")), "구간이 올바르지 않아요"},
        {R"({"tracks":[{"id":"n","module_id":"?","kind":"k","motion_channels":[{"key":"x"}]}]})",
         "속성을 편집할 모듈이 없어요"},
    };
    // The assertion must come before `error()` is read, since a result that succeeded has none. It
    // prints the answer to show which case failed.
    for (const auto& [answer, fault] : cases) {
        const auto next = merge_ai_scene(tell_scene(before), json(answer), modules, before);
        ASSERT_FALSE(next) << answer;
        EXPECT_THAT(next.error(), HasSubstr(fault));
    }
}

// If a module is refused, the clip that it should have replaced is kept.
TEST(AiScene, RefusedModulesTakeTheirNewClipsAlong) {
    const JsonValue before = scene(clip("a"));
    AnswerModules refused = modules;
    // Maps the ID in the answer to the one that the module got. No value means that it was
    // refused.
    refused.made.names = {{"bad", std::nullopt}, {"good", "good-2"}};
    const JsonValue answer = json(R"({"tracks":[{"id":"a","module_id":"bad"},{"id":"n","module_id":"bad"},
        {"id":"o","module_id":"good","kind":"k"}]})");
    const auto next = merge_ai_scene(tell_scene(before), answer, refused, before);
    ASSERT_TRUE(next) << next.error();
    // n has no earlier clip to fall back on, so it's left out. a keeps its module `m`, and o
    // follows its module to the new ID.
    EXPECT_THAT(ids(*next), ElementsAre("a", "o"));
    EXPECT_EQ(text_at(list_at(*next, {"tracks"})[0], {"module_id"}), "m");
    EXPECT_EQ(text_at(list_at(*next, {"tracks"})[1], {"module_id"}), "good-2");
}

}  // namespace app
