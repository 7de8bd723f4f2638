// Tests pictures of outfits with a stand-in for the back end.
#include "backend/test_login.h"
#include "base/files.h"
#include "base/json/member.h"
#include "base/text/base64.h"
#include "command/ask.h"
#include "video_chat/commands.h"
#include "video_store/enrich_data.h"
#include "video_store/test_videos.h"

namespace app {
namespace {

using namespace stage;
using testing::AllOf;
using testing::HasSubstr;
using testing::SizeIs;

class Outfits : public TestVideos {
  protected:
    StandInService service;
    App app;

    Outfits() { log_in_for_test(app, service); }
    std::string ask(std::string name, std::string args = "{}") {
        return ask_command(app, video_chat_commands, std::move(name), std::move(args));
    }
};

TEST_F(Outfits, AreDrawnAndKept) {
    add_job("v1");
    ASSERT_TRUE(set_video_enrich_state(database, "v1", {"done", "done", ""}, 1));
    // Only "a" fits the product "Levi's 501 XX" that is asked for below. "b" shares the brand but
    // not the name, "c" shares the number but has another brand, and "d" is not even an object.
    const JsonValue items = parse_json(R"x({
        "a": {"brand": "리바이스 (Levi's)", "name": "501XX 셀비지 데님", "model": "501", "look": "진청 데님"},
        "b": {"brand": "리바이스", "name": "재킷", "look": "남색 재킷"},
        "c": {"brand": "x", "name": "501XX", "look": "z"}, "d": 5})x")
                                .value();
    ASSERT_TRUE(put_video_enrich_data(database, "v1", knowledge("items"), items));
    const std::string draw = "video_outfit_image", path = "POST /v1/video-data/outfit-image";
    EXPECT_EQ(ask(draw, R"({"outfit": " abc "})"), R"(refused "그릴 코디가 없어요")");
    service.answer(path, {.body = "{}"});
    EXPECT_EQ(ask(draw, R"({"outfit": "흰 티셔츠"})"), R"(refused "서버가 이미지를 돌려주지 않았어요")");
    service.answer(path, {.body = R"({"image": "YQ"})"});
    EXPECT_THAT(ask(draw, R"({"outfit": "흰 티셔츠"})"), HasSubstr("이미지를 풀지 못했어요: "));
    // None of the refused attempts above may leave a picture behind.
    EXPECT_EQ(ask("video_images"), "[]");

    service.answer(path,
                   {.body = R"({"image": ")" + base64_text("picture") + R"(", "model": "m", "left": 3})"});
    // Empties the list of recorded requests, so that at(0) below is the request of the next
    // drawing.
    service.asked();
    // Stops before the value of "model", so that each drawing can append its own value and close
    // the object.
    const std::string args =
        R"({"outfit": " 흰 티셔츠 ", "label": " 여름 ", "products": ["Levi's 501 XX", "모자"], "model": )";
    const JsonValue drawn = parse_json(ask(draw, args + "\"m\"}")).value();
    EXPECT_EQ(json_text(json_at(drawn, {"details"})), R"([{"look":"진청 데님","product":"Levi's 501 XX"}])");
    // The exact body shows that the label is not sent and that a "model" which is a string is left
    // out. The second drawing passes an object, which does arrive.
    EXPECT_EQ(
        service.asked().at(0).body,
        R"({"outfit":"흰 티셔츠. Specific look of some of these items — follow these closely: 진청 데님"})");
    const std::string file(text_at(drawn, {"path"}));
    EXPECT_EQ(read_file(file).value(), "picture");
    const JsonValue second = parse_json(ask(draw, args + R"({"size": 1}})")).value();
    EXPECT_THAT(service.asked().at(0).body, HasSubstr(R"("model":{"size":1})"));

    // A file without a row counts as a picture, but not a row without its file.
    const std::filesystem::path folder = std::filesystem::path(file).parent_path();
    ASSERT_TRUE(write_file(folder / "old.webp", "x"));
    // The two pictures expected below are the first drawing and old.webp, so this file must not be
    // listed.
    ASSERT_TRUE(write_file(folder / "old.PNG", "x"));
    std::filesystem::remove(std::string(text_at(second, {"path"})));
    const JsonValue images = parse_json(ask("video_images")).value();
    ASSERT_THAT(list_at(images, {}), SizeIs(2));
    EXPECT_THAT(json_text(images), AllOf(HasSubstr(R"("label":"여름","model":"m","outfit":"흰 티셔츠")"),
                                         HasSubstr("old.webp")));
}

}  // namespace
}  // namespace app
