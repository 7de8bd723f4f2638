/*
 * Tests the way from a project through checking and preparation to the scene of a frame. Small
 * projects are built in memory, and most are edited or played step by step to see what is kept
 * between versions or frames. One test reads a real video from the examples folder, so it needs
 * the source tree.
 */
#include "stage-engine/prepared.h"

#include <gtest/gtest.h>

#include "stage-doc/check/test_project.h"
#include "stage-engine/scene/build.h"

namespace stage {
namespace {

// A document full of rectangles.
Project shapes_project(size_t layers) {
    // Without fonts and media the document refers to no files, so the tests of shapes can use "/"
    // as the folder.
    Project project = test_project();
    project.fonts.clear();
    project.media.clear();
    project.artboards[0].layers.clear();
    for (size_t i = 0; i < layers; ++i) add_layer(project, test_layer("rect_" + std::to_string(i)));
    return project;
}

TEST(Prepared, ADocumentOfShapesEvaluates) {
    auto checked = check_engine_document(shapes_project(3), "/");
    ASSERT_TRUE(checked) << fmt_engine_error(checked.error());
    EngineCaches caches;
    auto document = prepare_engine_document(*checked, caches);
    ASSERT_TRUE(document) << fmt_engine_error(document.error());
    auto scene = find_scene_at_frame(*document->checked, 12);
    ASSERT_TRUE(scene && *scene);
    EXPECT_EQ((*scene)->artboard->id, "board");
    // Frame 12 is at 0.4 s, as the test project has 30 frames per second.
    EXPECT_EQ((*scene)->time, 0.4);
}

// After an edit only the affected layers are checked again, wherever they are.
TEST(Prepared, ChecksWhatAnEditConcerns) {
    Project project = shapes_project(3);
    DocLayer group = test_layer("group", layer_kind::Group{});
    group.isolate = true;
    add_layer(project, group);
    // The clip makes rect_0 depend on the group, so that an edit of the group alone must have it
    // checked again.
    edit_layer(project, "rect_0", [](DocLayer& layer) { layer.clips = {{"group", false}}; });
    CheckedDocumentPtr last;
    // Returns the ids of the rectangles whose checked layer is the very same object as in the last
    // version, or the error text. After an error, `last` stays at the version before it.
    const auto check = [&] {
        // The version gets its own copy of the project, which later edits change in place.
        auto version = std::make_shared<const DocVersion>(project, build_doc_index(project, test_registry()));
        auto checked = check_engine_document(version, "/", last.get());
        if (!checked) return fmt_engine_error(checked.error());
        std::string kept;
        for (const char* id : {"rect_0", "rect_1", "rect_2"})
            if (last && last->find_layer(id) == (*checked)->find_layer(id)) kept += std::string(id) + " ";
        last = *checked;
        return kept;
    };
    // There is no earlier version yet, so nothing can be kept.
    EXPECT_EQ(check(), "");
    edit_layer(project, "rect_1", [](DocLayer& layer) { layer.props["opacity"] = 0.5; });
    EXPECT_EQ(check(), "rect_0 rect_2 ");
    EXPECT_EQ(*last->find_layer("rect_1")->layer->props.get("opacity"), PropValue(0.5));
    edit_layer(project, "rect_2", [](DocLayer& layer) { layer.range.end = 5; });
    EXPECT_EQ(check(), "rect_0 rect_1 ");
    // Only the group is edited, but the error is about rect_0, which uses it as a clip.
    edit_layer(project, "group", [](DocLayer& layer) { layer.isolate = false; });
    EXPECT_EQ(check(),
              "[오류] rect_0: 아직 지원하지 않음. 통과 그룹을 클립 원본으로 쓰기(그룹에 isolate를 켠다)");
}

// A film with many shots doesn't keep an ffmpeg running for each of them.
TEST(Prepared, ClosesTheVideosThatWereShown) {
    constexpr int shots = 7;
    Project project = shapes_project(0);
    for (int i = 0; i < shots; ++i) {
        const std::string id = "shot" + std::to_string(i);
        // All shots use one file under different ids, so each has its own entry in the video
        // cache.
        project.media.push_back({id, MediaKind::Video, "media/sea.mp4"});
        DocLayer layer = test_layer("on-" + id, layer_kind::Media{id});
        layer.range = {i * 0.1, (i + 1) * 0.1};
        add_layer(project, layer);
    }
    EngineCaches caches;
    auto document =
        prepare_engine_document(*check_engine_document(project, STAGE_SOURCE_DIR "/examples/film"), caches);
    ASSERT_TRUE(document) << fmt_engine_error(document.error());
    const auto is_open = [](const VideoReader& reader) { return reader.entry.decoder != nullptr; };
    for (int i = 0; i < shots; ++i) {
        // Each shot lasts 0.1 s, or three frames, and this is the middle one: shot 2 has frames 6
        // to 8 and is drawn at 7.
        const auto scene = build_frame_scene(*document, i * 3 + 1, 1);
        ASSERT_TRUE(scene) << fmt_engine_error(scene.error());
        EXPECT_EQ(scene->layers.size(), 1u) << i;
    }
    ptrdiff_t open = 0;
    for (const auto& [id, video] : document->caches.videos)
        open += std::ranges::count_if(video.readers, is_open);
    // Seven videos were shown, so at least one must have been closed.
    EXPECT_LE(open, 6);
    // Its decoder may be among the closed ones, and the frame must be drawn all the same.
    EXPECT_TRUE(build_frame_scene(*document, 1, 1));  // back to the first shot
}

}  // namespace
}  // namespace stage
