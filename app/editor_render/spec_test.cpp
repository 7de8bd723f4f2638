/*
 * Checks what an export request turns into: the chosen frames, the first error, the arguments for
 * ffmpeg and the way its scene is painted. Each case starts from a valid request and changes a few
 * fields, so a failure points to these fields. The tests build command lines without running them,
 * but the checks of the output path do ask the real file system.
 */
#include "editor_render/spec.h"

#include <gmock/gmock.h>

#include "editor_render/arguments.h"
#include "editor_render/registry.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;
using testing::HasSubstr;

// The range starts at 0, so `frames` is also its length. The test of refusals relies on this
// request passing unchanged.
RenderSpec spec(uint32_t frames = 90) {
    RenderSpec spec;
    spec.output_path = "/out/My Film.mp4";
    spec.width = 1920, spec.height = 1080, spec.fps = 30, spec.to = frames, spec.quality = 100;
    return spec;
}
// Lists the scene frames in the order in which the film shows them.
std::vector<uint32_t> shown(double fps, std::optional<double> out_fps, uint32_t from, uint32_t to,
                            std::string format = {}) {
    RenderSpec asked = spec();
    asked.fps = fps, asked.out_fps = out_fps, asked.from = from, asked.to = to, asked.format = format;
    const FrameSelection frames = select_output_frames(asked);
    std::vector<uint32_t> list;
    for (uint32_t i = 0; i < frames.count; ++i) list.push_back(frames[i]);
    return list;
}

TEST(RenderSpec, ChoosesFrames) {
    // The steps are 2.5 frames long and are rounded down: 0, 2.5, 5 and 7.5.
    EXPECT_THAT(shown(60, 24, 0, 10), ElementsAre(0, 2, 5, 7));
    // A higher rate than the scene's is ignored, so the frames aren't repeated, and the list
    // starts at `from`.
    EXPECT_THAT(shown(30, 40, 5, 8), ElementsAre(5, 6, 7));
    // 5 frames at half the rate are 2.5, rounded up to 3.
    EXPECT_THAT(shown(59.94, 29.97, 0, 5), ElementsAre(0, 2, 4));
    EXPECT_EQ(shown(60, {}, 0, 60, "gif").size(), 50U);
    // At an unchanged rate, a count of over a million must come back exactly.
    EXPECT_EQ(shown(60, {}, 0, UINT32_MAX / 4096).size(), UINT32_MAX / 4096);
}

TEST(RenderSpec, RefusesInOrder) {
    const auto fault = [](auto&& change) {
        RenderSpec asked = spec();
        change(asked);
        const auto checked = check_render_spec(asked);
        return checked ? "" : checked.error();
    };
    EXPECT_EQ(fault([](RenderSpec&) {}), "");
    // This request breaks two rules, and only the earlier one may be reported. With `from` equal
    // to `to`, the range is empty.
    EXPECT_EQ(fault([](RenderSpec& asked) { asked.from = 90, asked.width = 1; }),
              "내보낼 구간이 비어 있어요");
    const std::string range = "해상도나 프레임 속도가 범위를 벗어났어요";
    EXPECT_EQ(fault([](RenderSpec& asked) { asked.width = 15; }), range);
    EXPECT_EQ(fault([](RenderSpec& asked) { asked.out_height = 8193; }), range);
    EXPECT_EQ(fault([](RenderSpec& asked) { asked.fps = 240.5; }), range);
    EXPECT_EQ(fault([](RenderSpec& asked) { asked.format = "MP4"; }), "모르는 형식이에요: MP4");
    // These are no path, a relative path, a folder, and a path that ends without a file name.
    for (const char* path : {"", "a.mp4", "/tmp", "/tmp/"}) {
        EXPECT_EQ(fault([&](RenderSpec& asked) { asked.output_path = path; }), "저장할 위치를 정해 주세요");
    }
    // The folder exists, but Linux refuses a name of 300 bytes, so the status query itself fails.
    EXPECT_EQ(fault([](RenderSpec& asked) { asked.output_path = "/tmp/" + std::string(300, 'a'); }),
              "File name too long (os error 36)");
}

// Ends each argument with a space, so an expected text such as "-g 60 " can't match a longer
// number.
std::string line(const ChildCommand& command) {
    std::string all;
    for (const std::string& argument : command.arguments) all += argument + " ";
    return all;
}

TEST(RenderArguments, FollowTheRequest) {
    RenderSpec asked = spec();
    // Captures the request by reference, so each call sees the changes made up to then.
    const auto video = [&] { return line(*encoder_video_args("ffmpeg", asked, {}, "/w", "/w/film.mp4")); };
    EXPECT_THAT(video(), HasSubstr("-s 1920x1080 -r 30 -i - -an -vf scale=trunc(iw/2)*2:trunc(ih/2)*2:"));
    EXPECT_THAT(video(), HasSubstr("-c:v libx264 -preset fast -crf 12 -video_track_timescale 30000 -g 60 "));
    asked.out_width = 1921, asked.out_height = 1080;  // the same size once rounded to even sides
    EXPECT_THAT(video(), HasSubstr("scale=trunc"));
    // The odd height 721 must become 720. Quality 0 and the other codec change the `-crf` value,
    // and the time scale follows the rate: 29.97 * 1000 = 29970.
    asked.out_width = 1280, asked.out_height = 721, asked.codec = "hevc", asked.quality = 0,
    asked.fps = 29.97;
    EXPECT_THAT(video(), HasSubstr("scale=1280:720:flags=lanczos+accurate_rnd+full_chroma_int:out_color"));
    EXPECT_THAT(video(), HasSubstr("libx265 -preset fast -crf 34 -tag:v hvc1 -video_track_timescale 29970"));
    EXPECT_THAT(
        line(gif_frames_args("ffmpeg", asked, "/w/f.mkv")),
        HasSubstr("-vf scale=1280:720:flags=lanczos+accurate_rnd+full_chroma_int,format=bgr0 -c:v ffv1"));
}

TEST(RenderWindow, PaintsFlatWhatIsFlat) {
    const auto painting = [](JsonValue::Object module) {
        return painting_for(JsonValue::Object{{"modules", JsonValue::Array{std::move(module)}}});
    };
    // The code of a 3D module may mention perspective and still be painted flat.
    EXPECT_EQ(painting({{"kind", "three-3d"}, {"code_js", "THREE.PerspectiveCamera"}}), Painting::Flat);
    // The mere presence of the property counts, even with the value `none`.
    EXPECT_EQ(painting({{"css", ".a { backdrop-filter: none }"}}), Painting::Layered);
    EXPECT_EQ(painting({{"html", "<b enter='flip 1s'>"}}), Painting::Layered);
    EXPECT_EQ(painting({{"kind", "camera"}, {"code_js", "return { ry: 4 }"}}), Painting::Layered);
}

}  // namespace
}  // namespace app
