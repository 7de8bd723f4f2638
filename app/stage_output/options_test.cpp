/*
 * Checks the export options from JSON text to settings, and the progress in the status JSON. Most
 * cases go through a helper that reads and checks the options against a small film and returns the
 * error text, so a single table can cover refusals by the reader and by the later checks alike.
 */
#include "stage_output/options.h"

#include <gmock/gmock.h>

namespace app {
namespace {

using namespace stage;
using testing::HasSubstr;

// Returns a film of ten seconds with 30 frames per second.
Project film() {
    Project project;
    project.width = 1920, project.height = 1080;
    project.scenes = {{.id = "scene", .name = "", .range = {0, 10}, .artboard = "board"}};
    return project;
}

// The members are pasted behind base_revision and a comma, so they must be neither empty nor start
// with a comma. An empty result means that the options were accepted.
std::string refusal(const std::string& members, const Project& project = film()) {
    const auto options = read_render_options(*parse_json(R"({"base_revision":1,)" + members + "}"));
    if (!options) return options.error().text();
    const auto settings = check_render_options(*options, project);
    return settings ? "" : settings.error().text();
}

TEST(RenderOptions, WhatIsLeftOutComesFromTheFilm) {
    const auto options = read_render_options(*parse_json(R"({"base_revision":1,"name":"a.mp4","end":null})"));
    const auto settings = check_render_options(*options, film());
    ASSERT_TRUE(settings);
    EXPECT_EQ(settings->format, "mp4");
    EXPECT_EQ(std::get<Crf>(settings->quality).value, 18);
    EXPECT_EQ(settings->width, 1920);
    // Ten seconds at 30 fps: the end is exclusive, so the last frame written is 299.
    EXPECT_EQ(settings->end_frame, 300);
    EXPECT_TRUE(settings->audio);
}

TEST(RenderOptions, AListHasAllOfThem) {
    // Twelve elements, one per member in the order of the table; null stands for an option left
    // out.
    EXPECT_TRUE(
        read_render_options(*parse_json(R"([1,"a.mp4",0,null,null,null,null,null,null,null,null,null])")));
    EXPECT_FALSE(read_render_options(*parse_json(R"([1,"a.mp4"])")));
}

TEST(RenderOptions, RefusesWhatCantBeWritten) {
    // Pairs of members and a part of the expected error, empty where the options are fine. Several
    // sit right at a limit: 237 letters plus the extension make 241 bytes, one too many, and crf
    // 52 is one above the maximum.
    const std::pair<std::string, std::string> cases[] = {
        {R"("name":"clip.mp4","start":0.1,"end":8.3)", ""},
        {R"("name":"clip.mp4","crf":0)", ""},
        {R"("name":"clip.mp4","width":8192,"height":4096)", ""},
        {R"("name":"clip.MP4")", "name에 .mp4 확장자를 쓰세요."},
        {R"("name":".mp4")", "짧은 영상 이름을 지정하세요."},
        {R"("name":")" + std::string(237, 'a') + R"(.mp4")", "짧은 영상 이름을 지정하세요."},
        {R"("name":"../a.mp4")", "error"},
        {R"("name":"a.mp4","start":9.99)", "구간에 출력할 프레임이 없습니다."},
        {R"("name":"a.mp4","end":10.1)", "프로젝트 길이"},
        {R"("name":"a.gif","format":"gif","audio":true)", "GIF는 소리를"},
        {R"("name":"a.gif","format":"gif","soundtrack":"a.mp3")", "audio를 켜세요"},
        {R"("name":"a.mp4","bitrate":0)", "bitrate는"},
        {R"("name":"a.mp4","bitrate":8000000,"preset":"high")", "bitrate는"},
        {R"("name":"a.mov","format":"prores422","bitrate":8000000)", "bitrate는"},
        {R"("name":"a.mp4","crf":52)", "crf는 0~51입니다."},
        {R"("name":"a.mp4","preset":"best")", "preset을 확인하세요"},
        {R"("name":"a.mp4","width":1920)", "width와 height를 함께"},
        {R"("name":"a.mp4","width":8192,"height":4098)", "33,554,432"},
        {R"("name":"a.mp4","width":1921,"height":1080)", "짝수"},
        {R"("name":"a.mp4","fps":30)", "fps"},
        {R"("name":"a.mp4","start":null)", "null"},
    };
    for (const auto& [members, text] : cases) {
        // Acceptance needs its own comparison, because every string contains the empty one and
        // HasSubstr would pass on any error.
        if (text.empty()) {
            EXPECT_EQ(refusal(members), "") << members;
        } else {
            EXPECT_THAT(refusal(members), HasSubstr(text)) << members;
        }
    }
    Project slow = film();
    // One frame per 1000 seconds, well above the longest GIF delay of 655.35 seconds.
    slow.fps = *FpsParts::make(1, 1000);
    EXPECT_THAT(refusal(R"("name":"a.gif","format":"gif")", slow), HasSubstr("프레임 간격"));
}

TEST(OutputStatus, ProgressCountsPreparedComponents) {
    StageOutputStatus status;
    status.frames = 300, status.written = 150;
    const auto progress = [&] { return output_status_json(status).find("progress")->number(); };
    // Without html only the film counts: 150 of 300 frames.
    EXPECT_EQ(progress(), 0.5);
    status.written = 0;
    // The single component is half done and shares the whole with the film, which gives 0.5 / 2.
    // Both expected values are exact in binary, so EXPECT_EQ is precise enough.
    status.html = {.index = 1, .count = 1, .frame = 10, .frames = 20};
    EXPECT_EQ(progress(), 0.25);
}

}  // namespace
}  // namespace app
