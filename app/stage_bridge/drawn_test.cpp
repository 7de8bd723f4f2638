/*
 * Checks, through the `stage_controls` command, where a layer can be grabbed: its reported area,
 * its matrix and its sampled properties. Each test builds a small film by sending JSON edits to a
 * TestStage and then asks for the controls at the session's current revision. The steps of the
 * first test build on each other: later edits change or reuse layers made earlier, so their order
 * matters. The expected numbers follow from the sizes, positions and scales in the edits.
 */
#include <cmath>

#include "stage_bridge/test_stage.h"

namespace app {
namespace {

// Returns the box around a layer's visible area, in whole pixels.
std::string box_of(TestStage& stage, std::string_view id) {
    // The revision is read anew on each call, since every edit in between may have changed it.
    const std::string answer = stage.call(
        "stage_controls", stage::fill(R"({"revision":{},"frame":0})", stage.session->snapshot()->revision));
    const auto entries = stage::parse_json(answer);
    for (const stage::JsonValue& entry : *entries->get<stage::JsonValue::Array>()) {
        if (*entry.find("id") != id) continue;
        const stage::JsonValue* area = entry.find("area");
        // Starts inside out, so that the first point sets all four sides. An empty area would
        // leave these huge numbers in the result, which then matches no expected box.
        double box[] = {1e9, 1e9, -1e9, -1e9};
        for (const stage::JsonValue& polygon : *area->get<stage::JsonValue::Array>())
            for (const stage::JsonValue& point : *polygon.get<stage::JsonValue::Array>())
                for (size_t axis : {0, 1}) {
                    const double at = point.get<stage::JsonValue::Array>()->at(axis).number().value();
                    box[axis] = std::min(box[axis], at), box[axis + 2] = std::max(box[axis + 2], at);
                }
        return stage::fill("{} {} {} {}", std::round(box[0]), std::round(box[1]), std::round(box[2]),
                           std::round(box[3]));
    }
    // This text can't equal a box, so a missing layer fails a comparison with numbers and shows
    // the reason.
    return "no such layer";
}

TEST(DrawnArea, IsWhatCanBeSeen) {
    TestStage stage;
    stage.add_scene(4);
    // `kind` and `props` are inserted as raw JSON, while `id` gets its quotes from the template.
    const auto shape = [&](std::string_view id, std::string_view kind, std::string_view props) {
        stage.edit(stage::fill(R"({"op":"add_layer","id":"{}","artboard":"main","name":"","kind":{},)"
                               R"("range":{"start":0,"end":4},"props":{}})",
                               id, kind, props));
    };
    constexpr auto rect = R"({"type":"shape","shape":"rect"})";
    shape(
        "box", rect,
        R"({"size.width":200,"size.height":100,"position.x":50,"stroke.width":10,"stroke.color":"#00ff00"})");
    // Half of the stroke lies outside the outline: 50 - 5 = 45 and 50 + 200 + 5 = 255, and
    // vertically -5 and 105.
    EXPECT_EQ(box_of(stage, "box"), "45 -5 255 105");  // including its stroke

    // The picture of drawn shapes is as large as the film.
    shape("drawn", rect, "{}");
    stage.edit(R"({"op":"add_part","id":"s","layer":"drawn","list":"shapes","kind":"shape"},)"
               R"({"op":"add_part","layer":"drawn","list":"shapes","parent":"s","kind":"shape_ellipse",)"
               R"("props":{"center.x":300,"center.y":200,"radius.x":40,"radius.y":30}},)"
               R"({"op":"add_part","layer":"drawn","list":"shapes","parent":"s","kind":"shape_fill"})");
    // The ellipse alone counts: 300 - 40 to 300 + 40, and 200 - 30 to 200 + 30.
    EXPECT_EQ(box_of(stage, "drawn"), "260 170 340 230");

    // Masks and mattes leave only a part.
    stage.add_solid("photo", "#ff0000", 400, 400);
    EXPECT_EQ(box_of(stage, "photo"), "0 0 400 400");
    // The mask reaches x = 500 although the picture ends at 400, so the area must be cut by both.
    // Its points have zero `in` and `out`, which makes the edges straight.
    std::string points;
    for (const std::string_view at : {"100,50", "500,50", "500,90", "100,90"})
        points += stage::fill(R"({}{"pos":[{}],"in":[0,0],"out":[0,0]})", points.empty() ? "" : ",", at);
    stage.edit(stage::fill(R"({"op":"add_part","layer":"photo","list":"masks","kind":"path_mask",)"
                           R"("props":{"path":{"closed":true,"points":[{}]}}})",
                           points));
    EXPECT_EQ(box_of(stage, "photo"), "100 50 400 90");
    stage.edit(R"({"op":"set_layer","layer":"photo","clips":[{"layer":"box","inverted":false}]})");
    // With its stroke, the box ends at 255, which is now the right side. The other sides still
    // come from the mask.
    EXPECT_EQ(box_of(stage, "photo"), "100 50 255 90");

    // Rotated in space, it is half as wide, and larger at its near side.
    stage.edit(R"({"op":"set_layer","layer":"photo","transform_3d":{"rotation.y":60}})");
    // The cosine of 60° is 0.5, so the masked part from 100 to 400 shrinks to 50 to 200.
    // Perspective then enlarges the far end of that range more: 50 becomes 52, but 200 becomes
    // 230. The clip's edge at 255 no longer cuts anything.
    EXPECT_EQ(box_of(stage, "photo"), "52 52 230 103");

    // A group with its own picture is as large as its layers.
    shape("group", R"({"type":"group"})", "{}");
    stage.edit(R"({"op":"set_parent","layer":"drawn","parent":"group"},)"
               R"({"op":"set_layer","layer":"group","isolate":true})");
    EXPECT_EQ(box_of(stage, "group"), "260 170 340 230");
    // Layers in the group can be selected by themselves.
    stage.edit(R"({"op":"set_prop","path":{"target":"group","prop":"position.x"},"value":10})");
    // The group's offset of 10 is included, although the layer's own properties haven't changed.
    EXPECT_EQ(box_of(stage, "drawn"), "270 170 350 230");
    // This also applies to a group in space, on whose plane they lie.
    stage.edit(R"({"op":"set_layer","layer":"group","transform_3d":{"rotation.y":60}})");
    // "drawn" is the only layer in the group, so both boxes must agree. The next check rules out
    // that they agree because both ignore the rotation.
    EXPECT_EQ(box_of(stage, "drawn"), box_of(stage, "group"));
    EXPECT_NE(box_of(stage, "drawn"), "270 170 350 230");
}

// An artboard that is shown by a layer can be opened, and then its layers have handles where they are seen.
TEST(Controls, BelongToTheArtboardThatIsOpen) {
    TestStage stage;
    stage.add_scene(4);
    stage.edit(
        R"({"op":"add_artboard","id":"logo","name":"","width":400,"height":200},)"
        R"({"op":"add_layer","id":"dot","artboard":"logo","name":"","kind":{"type":"solid"},"range":{"start":0,"end":4},)"
        R"("props":{"size.width":100,"size.height":100}},)"
        R"({"op":"set_key","path":{"target":"dot","prop":"position.x"},"time":0,"value":0},)"
        R"({"op":"set_key","path":{"target":"dot","prop":"position.x"},"time":1,"value":80},)"
        R"({"op":"add_layer","id":"shown","artboard":"main","name":"","kind":{"type":"artboard","artboard":"logo"},)"
        R"("range":{"start":1,"end":4},"props":{"position.x":300,"scale.x":0.5,"scale.y":0.5}})");
    const auto controls = [&](std::string_view more) {
        return stage::parse_json(stage.call(
            "stage_controls",
            stage::fill(R"({"revision":{},"frame":60{}})", stage.session->snapshot()->revision, more)));
    };
    // Only "shown" lies on the main artboard. The dot isn't listed until its artboard is opened.
    EXPECT_EQ(controls("")->get<stage::JsonValue::Array>()->size(), 1u);
    // The parsed answer needs a name, because `entries` refers into it.
    const auto opened = controls(R"(,"within":"shown","seconds":1)");
    const auto& entries = *opened->get<stage::JsonValue::Array>();
    // Stops the test here if the count is wrong, since the lines below index both entries.
    ASSERT_EQ(entries.size(), 2u);
    EXPECT_EQ(*entries[0].find("id"), "shown");
    EXPECT_EQ(stage::json_text(*entries[0].find("matrix")), "[0.5,0.0,0.0,0.5,300.0,0.0]");
    // The dot's 80 is scaled by the layer that shows it: 300 + 0.5 × 80 = 340.
    EXPECT_EQ(stage::json_text(*entries[1].find("matrix")), "[0.5,0.0,0.0,0.5,340.0,0.0]");
    // The sample stays in the units of the dot's own artboard, so it is 80 and not 40.
    EXPECT_EQ(*entries[1].find("sample")->find("position.x"), 80.0);
    // An unknown layer gives an empty list, not an error.
    EXPECT_TRUE(controls(R"(,"within":"gone")")->get<stage::JsonValue::Array>()->empty());
}

TEST(Controls, OfALayerThatRepeatsAreWhereItIsSeen) {
    TestStage stage;
    stage.add_scene(9);
    stage.edit(
        R"({"op":"add_layer","id":"leg","artboard":"main","name":"","kind":{"type":"solid"},"range":{"start":0,"end":9},)"
        R"("props":{"time.loop_start":0,"time.loop_end":2}},)"
        R"({"op":"set_key","path":{"target":"leg","prop":"position.x"},"time":0,"value":0},)"
        R"({"op":"set_key","path":{"target":"leg","prop":"position.x"},"time":2,"value":200})");
    const auto controls = stage::parse_json(stage.call(
        "stage_controls",
        stage::fill(R"({"revision":{},"frame":{}})", stage.session->snapshot()->revision, 3 * 30)));
    // Frame 90 is at 3 s, which the loop from 0 to 2 s maps to 1 s, halfway between 0 and 200.
    // Without the loop, the last key would hold it at 200.
    EXPECT_EQ(*controls->get<stage::JsonValue::Array>()->at(0).find("sample")->find("position.x"), 100.0);
}

}  // namespace
}  // namespace app
