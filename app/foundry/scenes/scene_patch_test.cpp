/*
 * Runs whole requests against a scripted agent, from the prompt to what is stored afterwards.
 * `AgentHome` plays a script in place of the real program, and `accepts` or `refuses` stands in
 * for the trial of a module's code. The tests look at the reply and then at the stored scenes and
 * modules, as a refused answer must leave both alone. Scenes made from an analysed video are
 * covered too, with their progress events.
 */
#include "foundry/scenes/scene_patch.h"

#include "agents/test_agents.h"
#include "base/json/member.h"
#include "base/message.h"
#include "composition/editor_scene.h"
#include "editor_projects/modules.h"
#include "editor_projects/projects.h"
#include "foundry/scenes/from_video.h"
#include "video_store/enrich_data.h"
#include "video_store/job_rows.h"
#include "video_store/jobs.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;
using testing::HasSubstr;

// `answer` is the agent's result, or what it prints instead of one.
std::string plays(std::string_view answer) {
    // The script has two runs: one with `auth`, which reports a login, and one that prints
    // `answer`.
    return fill(
        R"([{"program":"claude","arguments":["auth"],"steps":[{"print":{"loggedIn":true}}]},
            {"program":"claude","steps":[{"print":{}}]}])",
        answer);
}
// Wraps the answer as structured output. Tests that call `plays` directly show what happens if
// this member is missing.
std::string result(std::string_view answer) {
    return plays(fill(R"({"structured_output":{},"usage":{}})", answer));
}

// The `size` of 3 that a test sets through `params_json` lies within the range of 0 to 9 here.
constexpr std::string_view module = R"({"id":"glow","kind":"ui-component","title":"T","format":"js",
    "code_js":"return params.size","params_schema":[{"key":"size","label":"크기","field_type":"number",
    "default_value":"1","min":0,"max":9,"step":1,"options":[]}],"motion_channels":[{"key":"size","group":"g",
    "points":[]}]})";
// Has no braces of its own, so that tests can add members. `fill` replaces just the inner pair of
// `{{}}`, and the outer pair becomes the object.
constexpr std::string_view clip =
    R"("id":"a","label":"L","module_id":"glow","kind":"ui-component","layer":2,"start_frame":0,"end_frame":60)";

std::optional<JsonValue> accepts(const JsonValue&) {
    return JsonValue::Object();
}
std::optional<JsonValue> refuses(const JsonValue&) {
    return parse_json(R"({"problems":[{"line":1,"message":"bad"}]})").value();
}

JsonValue scene() {
    JsonValue made = blank_composition();
    (*made.get<JsonValue::Object>())["tracks"] = JsonValue::Array{parse_json(fill("{{}}", clip)).value()};
    return made;
}
// Gives an empty title if no scene is stored, while a scene that can't be read fails in `value()`.
std::string stored_title(const std::string& id) {
    return std::string(text_at(load_foundry_composition(id).value().value_or(JsonValue()), {"title"}));
}

}  // namespace

// The answer renames the clip and names a module `other`, and its new module has an ID that the
// page already uses. The clip must keep its ID and get the new module under a free one.
TEST(ScenePatch, AClipGetsTheModuleThatWasMadeForIt) {
    AgentHome home(result(fill(R"({"summary":"s","has_new_module":true,"new_module":{},
        "patched_node":{"id":"renamed","module_id":"other","params_json":"{\"size\":3}"}})",
                               module)));
    App app;
    const NodeWish wish = {.node = parse_json(fill(R"({{},"look":1})", clip)).value(),
                           .module = {},
                           .canvas = {},
                           .text = "반짝이게",
                           .builtin = {parse_json(R"({"id":"glow"})").value()}};
    const auto patch = patch_foundry_node(app, wish, accepts);
    ASSERT_TRUE(patch) << patch.error();
    const JsonValue& node = *patch->get("patched_node");
    EXPECT_EQ(text_at(node, {"id"}), "a");
    // `glow` is taken by the page's module, so the new one becomes `glow-2`. The clip follows it,
    // whatever `module_id` the answer gave.
    EXPECT_EQ(text_at(node, {"module_id"}), "glow-2");
    EXPECT_EQ(whole_at(node, {"params", "size"}), 3);
    // The answer has neither `end_frame` nor `look`, so both come from the earlier clip.
    EXPECT_EQ(whole_at(node, {"end_frame"}), 60);
    EXPECT_EQ(whole_at(node, {"look"}), 1);
    EXPECT_EQ(text_at(*patch->get("created_module"), {"id"}), "glow-2");
    // The run is compared as JSON text, in which the line break of the prompt is written as a
    // backslash and an n.
    EXPECT_THAT(json_text(home.runs().back()), HasSubstr("[사용자 노드 수정 지시]\\n반짝이게"));

    EXPECT_THAT(patch_foundry_node(app, wish, refuses).error(), HasSubstr("(1번째 줄: bad)"));
    // The one module is from the first patch. The refused one has added nothing.
    EXPECT_EQ(load_foundry_modules()->size(), 1);
}

// Each bad answer is played against the same stored scene, and title and modules are checked after
// each. A good answer at the end shows that the setup itself can succeed.
TEST(ScenePatch, OnlyAWholeAnswerReplacesAScene) {
    AgentHome home("[]");
    App app;
    ASSERT_TRUE(store_foundry_composition("p", scene()));
    const SceneWish wish = {.scene = scene(), .text = "제목을 바꿔", .job = "p"};
    const auto patch = [&](const std::string& script) {
        home.play(script);
        return patch_foundry_scene(app, wish, accepts);
    };
    const std::string before = stored_title("p");
    // In turn: prose, JSON that breaks off, an empty object, null, and a good module with a clip
    // that can't be used. In the last case the module passes its trial but must still not be
    // stored.
    for (const std::string& script : {
             plays(R"({"result":"제목을 바꿨습니다!","usage":{}})"),
             plays(R"({"result":"{\"title\":\"new\",\"tracks\":[{\"id\":","usage":{}})"),
             result("{}"),
             result("null"),
             result(fill(R"({"title":"new","new_modules":[{}],"tracks":[{"id":"../../etc"}]})", module)),
         }) {
        const auto refused = patch(script);
        ASSERT_FALSE(refused) << script;
        EXPECT_FALSE(refused.error().empty());
        EXPECT_EQ(stored_title("p"), before);
        EXPECT_TRUE(load_foundry_modules()->empty());
    }
    const auto done =
        patch(result(fill(R"({"title":"new","new_modules":[{}],"tracks":[{{}}]})", module, clip)));
    ASSERT_TRUE(done) << done.error();
    EXPECT_EQ(stored_title("p"), "new");
    // The ID has no number added, so none of the refused attempts has left a `glow` behind.
    EXPECT_EQ(json_text(*done->get("created_module_ids")), R"(["glow"])");
}

// The answer mixes a new module with one of the page's, which must be counted apart. A later,
// worse answer must not replace the scene.
TEST(FromVideo, ItsSceneIsMadeOfOldAndNewModules) {
    AgentHome home(result(fill(R"({"title":"film","new_modules":[{}],"tracks":[{{}},
        {"id":"b","module_id":"basic-text","kind":"ui-component","start_frame":9,"end_frame":60}]})",
                               module, clip)));
    App app;
    std::vector<JsonValue> told;
    app.events.listen("video-progress", [&](const std::string& json) { told.push_back(*parse_json(json)); });
    const JsonValue::Array builtin = {parse_json(R"({"id":"basic-text","title":"글"})").value()};
    // Without an analysis it fails before any progress is told, so listeners don't see a start
    // without an end.
    EXPECT_THAT(generate_foundry_composition(app, "v1", builtin, accepts).error(),
                HasSubstr("분석 결과가 없는"));
    EXPECT_TRUE(told.empty());

    Database database = *open_main_db();
    ASSERT_TRUE(store_video_result(database, parse_json(R"({"id":"v1","duration":2,"title":"t"})").value()));
    ASSERT_TRUE(finish_video_job(database, "v1", std::nullopt, 9));
    const auto made = generate_foundry_composition(app, "v1", builtin, accepts);
    ASSERT_TRUE(made) << made.error();
    EXPECT_EQ(stored_title("v1"), "film");
    // 2 seconds at 60 frames each would be 120, yet the scene gets 240.
    EXPECT_EQ(whole_at(*made, {"composition", "total_frames"}), 240);
    EXPECT_EQ(whole_at(*made, {"reused_count"}), 1);
    ASSERT_EQ(told.size(), 2);
    EXPECT_EQ(text_at(told[1], {"label"}),
              "모션·3D 컴포지션 생성 완료 (기존 재사용 1개 · 신규 모듈 1개 축적)");

    // An answer without clips is refused. The last event carries the same error as the result and
    // is marked as done, so a listener knows that nothing more follows.
    home.play(result(R"({"title":"worse","tracks":[]})"));
    const auto refused = generate_foundry_composition(app, "v1", builtin, accepts);
    ASSERT_FALSE(refused);
    EXPECT_EQ(stored_title("v1"), "film");
    EXPECT_EQ(text_at(told.back(), {"error"}), refused.error());
    EXPECT_TRUE(flag_at(told.back(), {"done"}));
}

TEST(FromVideo, WhatIsKnownOfAVideoIsShortened) {
    const auto frames = [](std::string_view job) { return scene_frames(parse_json(job).value()); };
    // 12 seconds at 60 frames each are 720, and the `frame_count` of 3 isn't used. Without a
    // duration, each counted frame stands for a second: 20 give 1200. 100 seconds would be 6000
    // but are cut to 1800, and with nothing known it's 720.
    EXPECT_EQ(frames(R"({"duration":12,"frame_count":3})"), 720);
    EXPECT_EQ(frames(R"({"frame_count":20})"), 1200);
    EXPECT_EQ(frames(R"({"duration":100})"), 1800);
    EXPECT_EQ(frames("{}"), 720);
    EXPECT_EQ(analysis_text({}), "null");
    // `video_analysis` goes before `dataset`, and its contact sheets are left out.
    EXPECT_EQ(
        analysis_text(parse_json(R"({"video_analysis":{"a":1,"contact_sheets":[]},"dataset":2})").value()),
        R"({"a":1})");
    // The text is longer than 20000 characters and is cut to 10000.
    EXPECT_EQ(analysis_text(JsonValue::Object{{"dataset", std::string(20000, 'x')}}).size(), 10000);
}

}  // namespace app
