/*
 * Sends previews as JSON text to the stage's commands and judges the answers by single pixels or
 * by the text of the refusal. The fixture holds one red square in a film that an interactive
 * preview shows at half size, so positions in the commands are twice those of the tested pixels.
 * The cases cover edits by value, dragged matrices with their fallback, and refusals.
 */
#include "stage_bridge/test_stage.h"

namespace app {
namespace {

using testing::HasSubstr;

class Preview : public testing::Test {
  protected:
    void SetUp() override {
        stage.add_scene(4);
        stage.add_solid("box", "#ff0000", 400, 400);
        // With the position (760, 340), the square covers 380 to 580 by 170 to 370 in the preview,
        // and (480, 270) is its centre.
        stage.set("box", "position.x", "760");
        stage.set("box", "position.y", "340");
    }
    // Returns the name of a pixel's colour in an interactive preview, or the error.
    std::string color(const std::string& commands, int x, int y, const std::string& more = "") {
        const std::string bytes =
            stage.call("stage_preview_effect",
                       stage::fill(R"({"revision":{},"frame":0,"interactive":true,"commands":[{}]{}})",
                                   stage.session->snapshot()->revision, commands, more));
        // A picture has 8 bytes for its size and 4 for each pixel. An answer of another length is
        // taken for an error's text and returned, so a failed comparison prints it.
        if (bytes.size() != 8 + 960 * 540 * 4) return bytes;
        const auto* pixel = reinterpret_cast<const uint8_t*>(bytes.data()) + 8 + (y * 960 + x) * 4;
        return pixel[0] > 200 ? "red" : pixel[2] > 200 ? "blue" : "none";
    }
    TestStage stage;
};

// Moves the square to 700 to 900 in the preview, so (800, 270) is inside and the old centre is
// empty.
constexpr const char* move_right =
    R"({"op":"set_prop","path":{"target":"box","prop":"position.x"},"value":1400})";

TEST_F(Preview, ShowsEditsWithoutMakingThem) {
    const uint64_t revision = stage.session->snapshot()->revision;
    EXPECT_EQ(color(move_right, 800, 270), "red");
    EXPECT_EQ(color(move_right, 480, 270), "none");
    // This needs a copy of the document.
    const char* paint = R"({"op":"set_prop","path":{"target":"box","prop":"fill.color"},"value":"#0000ff"})";
    EXPECT_EQ(color(paint, 480, 270), "blue");
    EXPECT_EQ(color(std::string(paint) + "," + move_right, 800, 270), "blue");
    EXPECT_EQ(stage.session->snapshot()->revision, revision);
    // Without its position, the square starts at the left edge and covers x = 50.
    EXPECT_EQ(color(R"({"op":"reset_prop","path":{"target":"box","prop":"position.x"}})", 50, 270), "red");
}

TEST_F(Preview, ShowsDraggedTransforms) {
    const std::string entries = stage.call(
        "stage_controls", stage::fill(R"({"revision":{},"frame":0})", stage.session->snapshot()->revision));
    const auto controls = stage::parse_json(entries);
    ASSERT_TRUE(controls) << entries;
    const auto& entry = controls->get<stage::JsonValue::Array>()->at(0);
    EXPECT_EQ(*entry.find("id"), "box");
    EXPECT_EQ(entry.find("sample")->find("position.x")->number(), 760);
    EXPECT_EQ(entry.find("points")->get<stage::JsonValue::Array>()->size(), 4);

    const char* key = R"({"op":"set_key","path":{"target":"box","prop":"position.x"},"time":0,"value":1400})";
    // The key is only checked on this path, and the matrix moves the square. This entry is written
    // as an array, the next one as an object.
    EXPECT_EQ(color(key, 800, 270, R"(,"transforms":[["box",[1,0,0,1,1400,340]]])"), "red");
    // The fourth number makes the determinant 0, so is_usable refuses the matrix. The square is
    // still red at the new place because the copy applies the key.
    EXPECT_EQ(color(key, 800, 270, R"(,"transforms":[{"id":"box","matrix":[1,0,0,0,1400,340]}])"), "red");
    EXPECT_THAT(color(key, 800, 270, R"(,"transforms":[["box",[1,0,0,1,1400]]])"), HasSubstr("length"));
}

TEST_F(Preview, RefusesWhatItCantShow) {
    const std::string unsupported = R"(refused: "미리 보기에서 지원하지 않는 명령입니다")";
    // An empty batch is refused by the fast ways without a message, and then by prepare_edited
    // with this one.
    EXPECT_EQ(color("", 0, 0), unsupported);
    EXPECT_EQ(color(R"({"op":"remove_layer","layer":"box"})", 0, 0), unsupported);
    EXPECT_THAT(
        stage.call("stage_preview_effect", R"({"revision":0,"frame":0,"interactive":true,"commands":[]})"),
        HasSubstr("개정 0을(를) 보고"));
    // Without the interactive flag, the old revision is noticed only in prepare_edited, which has
    // a different message from the check in draw_preview.
    EXPECT_EQ(stage.call("stage_preview_effect", R"({"revision":0,"frame":0,"commands":[]})"),
              R"(refused: "미리 볼 프레임이 변경되었습니다")");
    EXPECT_EQ(stage.call("stage_controls", R"({"revision":0,"frame":0})"),
              R"(refused: "다른 문서 개정입니다")");
}

}  // namespace
}  // namespace app
