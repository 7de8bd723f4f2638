/*
 * Checks previews on a small project, and the viewer's other two functions on input made by hand.
 * All previews run on the same document, so that a value left behind by one call would show up in
 * the next. Cases that must be refused matter as much as those that work, because a refusal is
 * what makes the viewer fall back to a real edit.
 */
#include "stage-engine/render/preview.h"

#include "stage-doc/check/test_project.h"
#include "stage-engine/render/test_frames.h"

namespace stage {
namespace {

// The two layers differ only in their id and channel, so a refusal for "keyed" alone must come
// from the channel.
PreparedDocument squares() {
    DocLayer still = test_layer("still", layer_kind::Solid{});
    still.props = {{"size.width", 10.0}, {"size.height", 10.0}};
    DocLayer keyed = still;
    keyed.id = "keyed";
    // A single key that never changes the value is enough to block a preview.
    keyed.channels = {{"position.x", {{{.time = 0, .value = 0.0, .interp = interp::Linear{}}}}}};
    Project project;
    project.width = project.height = 100;
    project.next_id = 1;
    project.scenes = {{.id = "scene", .name = "", .range = {0, 5}, .artboard = "board"}};
    project.artboards = {test_artboard("board", {still, keyed})};
    return prepare(project, ".").value();
}

// Where the first layer is, or -1 if the preview can't do it and leaves it to an edit.
double moved(PreparedDocument& document, const std::vector<PreviewOverride>& overrides) {
    // Relies on "still" being the first layer of the artboard, and so at index 0 of the scene.
    const auto scene = build_overridden_scene(document, 0, overrides, 1);
    return scene ? scene->layers.at(0).transform.e : -1;
}

TEST(Preview, MovesLayersWithoutAnEdit) {
    PreparedDocument document = squares();
    const double before = moved(document, {});
    // A preview replaces the position and doesn't add to it. The sum is right because the layer
    // sets no position.x and the default is 0.
    EXPECT_EQ(moved(document, {{"still", "position.x", 30.0}}), before + 30);
    EXPECT_EQ(moved(document, {}), before) << "a preview stays";

    EXPECT_EQ(moved(document, {{"keyed", "position.x", 30.0}}), -1);
    EXPECT_EQ(moved(document, {{"still", "size.width", 30.0}}), -1);
    EXPECT_EQ(moved(document, {{"nobody", "position.x", 30.0}}), -1);
    // The first value is accepted and stored before the second is refused, so this takes the path
    // on which add_overrides stops halfway.
    EXPECT_EQ(moved(document, {{"still", "position.x", 1.0}, {"still", "position.x", 2.0}}), -1);
}

TEST(Preview, KnowsTheSourceTimeOfALayer) {
    DocLayer layer = test_layer("clip", layer_kind::Media{"film"});
    layer.range = {1, 5};
    EXPECT_EQ(viewer_layer_source_time(layer, 3).value(), std::nullopt) << "it sets no time";
    layer.props = {{"time.source_in", 1.0}, {"time.speed", 2.0}};
    // The layer starts at 1, so 2 seconds have passed at time 3. At double speed from 1 that gives
    // 1 + 2 · 2 = 5.
    EXPECT_EQ(viewer_layer_source_time(layer, 3).value(), 5.0);
    layer.props = {{"time.speed", -2.0}};
    // Two seconds at speed −2 lead to −4, which is an error and not an empty result.
    EXPECT_FALSE(viewer_layer_source_time(layer, 3)) << "before the medium begins";
    EXPECT_EQ(viewer_layer_source_time(test_layer("shape"), 3).value(), std::nullopt);
}

TEST(Preview, BuildsEffectsByHand) {
    EXPECT_TRUE(build_effect_part_node("gaussian_blur", {{"blurriness", 3.0}}));
    EXPECT_FALSE(build_effect_part_node("gaussian_blur", {{"volume", 3.0}}));
    // The kind is valid here, so only the grid can be the reason for the failure.
    EXPECT_FALSE(build_effect_part_node("gaussian_blur", {}, Affine{}));
    EXPECT_FALSE(build_effect_part_node("no_effect", {}));
}

}  // namespace
}  // namespace stage
