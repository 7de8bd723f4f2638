/*
 * Tests the reader and the command builder as a chain on small JSON inputs, without a session and
 * without running the commands. One test expects refusals, the other compares the generated
 * commands as JSON text. Both go through one helper that returns either the commands or the
 * error's message, so a string comparison covers both outcomes.
 */
#include "stage_mcp/tools/compose.h"

#include <gmock/gmock.h>

namespace app {
namespace {

using namespace stage;

// By default the film has no scenes. A positive `end` adds one scene from 0 to that time, behind
// which new scenes must start.
Project film(double end = 0, uint32_t fps = 30) {
    Project project;
    project.width = 640;
    project.height = 360;
    project.fps = *FpsParts::make(fps, 1);
    if (end > 0) project.scenes = {{.id = "s", .name = "", .range = {0, end}, .artboard = "b"}};
    return project;
}

// Returns the commands, or the error.
std::string compose(const std::string& scenes, const Project& project = film(),
                    const std::optional<std::string>& font = {}) {
    // The fixed revision 3 is where the motion-3-0 ids in the expected texts come from.
    auto args = parse_json(R"({"base_revision":3,"scenes":)" + scenes + "}");
    auto composition = read_composition(*args->get<JsonValue::Object>());
    if (!composition) return std::string(composition.error().detail("message"));
    auto batch = compose_commands(*composition, project, font);
    if (!batch) return std::string(batch.error().detail("message"));
    return json_text(*batch->get("commands"));
}
// `more` goes in front of "layers", so it must end with its own comma. The scene's 2 seconds are
// 60 frames at the default 30 fps.
std::string scene(const std::string& layers, const std::string& more = "") {
    return R"([{"name":"하나","duration":2,)" + more + R"("layers":[)" + layers + "]}]";
}

TEST(Compose, RefusesWhatItCantBuild) {
    const std::string rect = R"("id":"a","kind":"rect","w":1,"h":1,"color":"#fff000")";
    const std::string text = R"("id":"a","kind":"text","text":"","color":"#fff000")";
    // Here `more` goes last and must start with a comma, the reverse of scene(). `layer` must
    // leave out x and y, which are added here.
    auto at = [](const std::string& layer, const std::string& x = "1", const std::string& more = "") {
        return scene("{" + layer + R"(,"x":)" + x + R"(,"y":0)" + more + "}");
    };
    const std::string kind = "a의 kind와 입력 칸을 확인하세요.", color = "색은 #rrggbb 또는 #rrggbbaa입니다.";
    const std::string times = " 키 시각을 장면 안에서 서로 다른 프레임 순으로 지정하세요.";
    // The times are chosen for 30 fps. 0.01 s rounds to frame 0, so a scene that long has no
    // frames, and a key there collides with one at 0. -0.01 rounds to zero too and is refused for
    // its sign. 2.04 s is 61.2 frames and rounds to 61, past the scene's last frame, 60.
    const struct {
        std::string scenes, message;
    } cases[] = {
        {R"([{"name":"","duration":0.01,"layers":[]}])", "장면 길이는 한 프레임부터 86400초까지입니다."},
        {R"([{"name":"","duration":86400.5,"layers":[]}])", "장면 길이는 한 프레임부터 86400초까지입니다."},
        {scene("", R"("bg":"#ff88",)"), color},
        {at(R"("id":"a","kind":"rect","color":"#ff880g")"), color},
        {at(R"("id":"a","kind":"star","color":"#fff000")"), kind},
        {at(rect, "1", R"(,"text":"b","radius":2)"), kind},
        {at(text, "1", R"(,"w":1)"), kind},
        {at(R"("id":"a","kind":"rect","w":1,"color":"#fff000")"), "도형에 w와 h가 필요합니다."},
        {at(R"("id":"a","kind":"ellipse","w":1,"h":1,"radius":1,"color":"#fff000")"),
         "radius는 rect 전용입니다."},
        {at(R"("id":"a","kind":"text","color":"#fff000")"), "text에 문구가 필요합니다."},
        {at(rect, "[]"), "a position.x에 키가 필요합니다."},
        {at(rect, "1", R"(,"scale":[])"), "a scale.x에 키가 필요합니다."},
        {at(rect, "[[0,100],[0.01,200]]"), "a position.x" + times},
        {at(rect, "[[-0.01,100]]"), "a position.x" + times},
        {at(rect, "[[2.04,100]]"), "a position.x" + times},
    };
    for (const auto& c : cases) EXPECT_EQ(compose(c.scenes), c.message) << c.scenes;
    // These two messages come from the JSON reader, so only the telling word is compared: the
    // unknown member's name, and the length of a pair that has one number.
    EXPECT_THAT(compose(at(rect, "1", R"(,"fill":1)")), testing::HasSubstr("fill"));
    EXPECT_THAT(compose(at(rect, "[[1]]")), testing::HasSubstr("length"));

    std::string scenes = "[", layers;
    // 129 scenes are one too many. The 129 layers share one scene, whose add_scene also counts, so
    // the 128th layer already exceeds 128 commands. They can all have the id "a" because the
    // builder doesn't compare ids.
    for (int i = 0; i < 129; ++i) {
        scenes += (i ? "," : "") + std::string(R"({"name":"","duration":1,"layers":[]})");
        layers += (i ? ",{" : "{") + rect + R"(,"x":1,"y":1})";
    }
    EXPECT_EQ(compose(scenes + "]"), "장면을 나눠서 요청하세요.");
    EXPECT_EQ(compose(scene(layers)), "한 번에 128명령까지 가능합니다. 장면별로 나누세요.");
}

TEST(Compose, BuildsScenesBehindTheFilm) {
    // The font is expected although the scene has no text: compose_commands adds whatever path it
    // is given, and the need for one is decided by its caller.
    EXPECT_EQ(compose(scene("", R"("bg":"#FF8800",)"), film(), "fonts/f.ttf"),
              R"([{"family":"Pretendard","op":"add_font","path":"fonts/f.ttf"},)"
              R"({"at":0.0,"duration":2.0,"name":"하나","new_artboard_id":"motion-3-0","op":"add_scene",)"
              R"("placement":"strict"},{"artboard":"motion-3-0","kind":{"shape":"rect","type":"shape"},)"
              R"("name":"배경","op":"add_layer","props":{"fill.color":"#FF8800ff","size.height":360,)"
              R"("size.width":640},"range":{"end":2.0,"start":0}}])");
    // 10.01 s is 300.3 frames, rounded up to 301, so the scene starts at 301 / 30 = 10.0333 s. The
    // key at 0.51 s snaps to frame 15, which is 0.5 s. The keyed y is absent from the props of "a"
    // and follows as set_channel. "t" shows the default size and weight, and takes its name from
    // its text.
    EXPECT_EQ(
        compose(scene(R"({"id":"a","kind":"rect","w":200,"h":100,"x":960,"y":[[0,1],[0.51,2]],)"
                      R"("color":"#00000080"},{"id":"t","kind":"text","text":"안녕","x":0,"y":0,)"
                      R"("color":"#000000"})"),
                film(10.01)),
        R"([{"at":10.033333333333333,"duration":2.0,"name":"하나","new_artboard_id":"motion-3-0",)"
        R"("op":"add_scene","placement":"strict"},{"artboard":"motion-3-0","id":"a","kind":{"shape":)"
        R"("rect","type":"shape"},"name":"a","op":"add_layer","props":{"anchor.x":100.0,"anchor.y":50.0,)"
        R"("fill.color":"#00000080","position.x":960.0,"size.height":100.0,"size.width":200.0},"range":)"
        R"({"end":2.0,"start":0}},{"keys":[{"interp":{"type":"linear"},"time":0.0,"value":1.0},)"
        R"({"interp":{"type":"linear"},"time":0.5,"value":2.0}],"op":"set_channel","path":{"prop":)"
        R"("position.y","target":"a"}},{"artboard":"motion-3-0","id":"t","kind":{"type":"text"},"name":)"
        R"("안녕","op":"add_layer","props":{"fill.color":"#000000ff","font.size":64.0,"font.weight":600.0,)"
        R"("position.x":0.0,"position.y":0.0,"text":{"text":"안녕"}},"range":{"end":2.0,"start":0}}])");
    // 10.00000002 s is 300.0000006 frames, within the tolerance of 0.000001, so the scene starts
    // at frame 300 and not 301.
    EXPECT_THAT(compose(scene(""), film(10.00000002)), testing::HasSubstr(R"("at":10.0,)"));
}

}  // namespace
}  // namespace app
