/*
 * Runs the viewer's test pattern and the lab commands through a TestStage, as the page would. The
 * pattern tests read pixels back from delivered frames to find out which frame and quality was
 * drawn. The lab test redirects the app's data folder to the stage's own folder first, and then
 * checks the files that the commands leave there.
 */
#include <fstream>

#include "base/files.h"
#include "stage_bridge/pattern.h"
#include "stage_bridge/test_stage.h"
#include "system/tools.h"

namespace app {
namespace {

using testing::HasSubstr;

// Packs a pixel as 0xRRGGBB, without its alpha, to compare it with ordinary color numbers.
uint32_t color_at(const PageBytes& frame, uint32_t x, uint32_t y) {
    const uint8_t* pixel = frame.pixels.get() + (size_t(y) * frame.width + x) * 4;
    return uint32_t(pixel[0]) << 16 | uint32_t(pixel[1]) << 8 | pixel[2];
}

TEST(TestPattern, TellsItsFrameAndQuality) {
    TestStage stage;
    EXPECT_THAT(stage.call("stage_configure", R"({"config":{"source":"pattern","transport":"channel"}})"),
                HasSubstr(R"("frameCount":300,"revision":null,"grid":[16,9])"));
    // Has to come before the first `next_frame`: with the channel transport, nothing is delivered
    // until a channel for frames is attached.
    stage.call("stage_attach", R"({"events":{"channel":1},"frames":{"channel":2}})");
    const auto whole = stage.next_frame();
    ASSERT_TRUE(whole);
    EXPECT_EQ(std::pair(whole->width, whole->height), std::pair(1920u, 1080u));
    EXPECT_NE(color_at(*whole, 1910, 5), 0xff8000u);

    // At 30 frames per second, 0.17 s is 5.1 frames, so frame 5 is shown. Scrubbing asks for a
    // draft, which has half the width and height and an orange corner.
    stage.call("stage_seek", R"({"seconds":0.17,"scrubbing":true,"seq":1})");
    const auto draft = stage.next_frame();
    ASSERT_TRUE(draft);
    EXPECT_EQ(std::pair(draft->width, draft->height), std::pair(960u, 540u));
    EXPECT_EQ(color_at(*draft, 955, 2), 0xff8000u);
    uint32_t number = 0;
    // The frame number is drawn as 16 cells, 13 pixels apart, with the highest bit first. Each is
    // sampled inside the cell, and any color but black is a 1. For frame 5, only cells 13 and 15
    // are lit.
    for (uint32_t bit = 0; bit < 16; ++bit)
        number = number << 1 | (color_at(*draft, 6 + 13 * bit + 6, 12) != 0);
    EXPECT_EQ(number, 5u);
    // 960 pixels in 2 s are 480 per second, and 480 × 5/30 = 80.
    EXPECT_EQ(color_at(*draft, 80, 300), 0xffffffu);  // the bar after 5/30 s; it crosses the picture in 2 s
}

TEST(TestPattern, HasDraftsWithEvenSides) {
    const auto size = [](stage::FrameSize full, float scale) {
        const stage::FrameSize draft = pattern_draft_size(full, scale);
        return std::pair(draft.width, draft.height);
    };
    // The scale is raised to 0.1 here, as 0.05 would give 96 × 54.
    EXPECT_EQ(size({1920, 1080}, 0.05f), std::pair(192u, 108u));
    EXPECT_EQ(size({16, 16}, 0.0003f), std::pair(2u, 2u));
    // A scale above 1 doesn't enlarge the picture, and the odd 101 is reduced to 100.
    EXPECT_EQ(size({101, 101}, 7), std::pair(100u, 100u));
}

TEST(Lab, PutsItsFilmWhereItOpens) {
    TestStage stage;
    stage.commands = stage_lab_commands;
    set_app_data_dir(stage.folder);
    const std::filesystem::path projects = stage.folder / "stage-projects";
    EXPECT_EQ(stage.call("stage_lab_demo"), R"("stage2-lab-demo.stage.json")");
    // A copy that was changed is replaced, even if its size is the same.
    const std::filesystem::path copy = projects / "stage2-lab-assets/lake.webp";
    const std::string bytes = stage::read_file(copy).value();
    // The temporary stream is closed at the end of this line, so the whole file is written before
    // the command reads it.
    std::ofstream(copy) << std::string(bytes.size(), 'x');
    stage.call("stage_lab_demo");
    EXPECT_TRUE(stage::read_file(copy) == bytes);
    EXPECT_THAT(stage::read_file(projects / "stage2-lab-demo.stage.json").value(),
                HasSubstr(R"("path": "stage2-lab-assets/lake.webp")"));
    const std::string first = stage.call("stage_lab_report", R"({"report":"a"})"),
                      second = stage.call("stage_lab_report", R"({"report":"a"})");
    EXPECT_NE(first, second);
    // The answer is a JSON string, so the quotes at both ends are removed to get the path.
    EXPECT_EQ(stage::read_file(first.substr(1, first.size() - 2)), R"("a")");
}

}  // namespace
}  // namespace app
