#include <fstream>

#include "base/process/process.h"
#include "stage_bridge/test_stage.h"
#include "stage_bridge/thread.h"
#include "stage_studio/commands.h"
#include "system/tools.h"

namespace app {
namespace {

using stage::fill;
using testing::HasSubstr;
using testing::StartsWith;

// A film of one second with a clip of two seconds: one second of picture and two of sound.
class Media : public testing::Test {
  protected:
    static void make(const std::filesystem::path& file, const std::vector<std::string>& arguments) {
        stage::ChildCommand command{find_ffmpeg()->string()};
        command.add({"-v", "error", "-f", "lavfi"});
        command.arguments.insert(command.arguments.end(), arguments.begin(), arguments.end());
        command.add({file.native()});
        ASSERT_TRUE(stage::run_child(std::move(command))->exit.succeeded());
    }
    void SetUp() override {
        set_app_data_dir(stage.folder / "data");
        make(stage.folder / "clip.mp4",
             {"-i", "color=red:s=320x180:r=30:d=1", "-f", "lavfi", "-i", "sine=d=2"});
        make(stage.folder / "photo.png", {"-i", "color=blue:s=400x200", "-frames:v", "1"});
        stage.add_scene(1);
        stage.edit(R"({"op":"add_media","id":"clip","kind":"video","path":"clip.mp4"},)"
                   R"({"op":"add_media","id":"photo","kind":"image","path":"photo.png"},)"
                   R"({"op":"add_layer","id":"film","artboard":"main","name":"","range":{"start":0,"end":1},)"
                   R"("kind":{"type":"media","media":"clip"}})");
    }
    void TearDown() override { set_app_data_dir({}); }

    std::string call(std::span<const CommandRow> commands, std::string_view name,
                     const std::string& members) {
        stage.commands = commands;
        return stage.call(name, "{" + members + "}");
    }
    std::string at_revision(std::string_view more) {
        return fill(R"("revision":{},{})", stage.session->snapshot()->revision, more);
    }
    TestStage stage;
};

TEST_F(Media, Sounds) {
    const auto sound = [&](std::string_view more) {
        return call(stage_sound_commands, "stage_audio", at_revision(more));
    };
    const std::string chunk = sound(R"("start":0)");
    ASSERT_EQ(chunk.size(), 192000);
    const auto loudest = [](const std::string& bytes) {
        const auto* samples = reinterpret_cast<const float*>(bytes.data());
        return *std::max_element(samples, samples + bytes.size() / sizeof(float));
    };
    EXPECT_GT(loudest(chunk), 0.05f);
    EXPECT_EQ(sound(R"("start":24000,"solo":"film")").size(), 192000);
    EXPECT_THAT(sound(R"("start":0,"solo":"other")"), HasSubstr("솔로 미리듣기 클립이 없습니다"));
    EXPECT_THAT(call(stage_sound_commands, "stage_audio", R"("revision":0,"start":0)"),
                HasSubstr("stale_revision"));

    const std::string whole = call(stage_sound_commands, "stage_waveform", at_revision(R"("layer":null)"));
    EXPECT_EQ(whole.size(), 200);
    EXPECT_GT(uint8_t(whole[100]), 10);
    EXPECT_EQ(call(stage_sound_commands, "stage_waveform", at_revision(R"("layer":"film")")).size(), 200);

    stage.edit(R"({"op":"set_layer","layer":"film","name":"other"})");
    EXPECT_EQ(sound(R"("start":0)"), chunk);
    stage.set("film", "audio.volume", "0.5");
    EXPECT_NEAR(loudest(sound(R"("start":0)")), loudest(chunk) / 2, 0.001);
    stage.edit(R"({"op":"remove_layer","layer":"film"})");
    EXPECT_EQ(sound(R"("start":0)"), "");
}

TEST_F(Media, HaveFactsAndPictures) {
    const auto info = [&](const char* id) {
        return call(stage_media_commands, "stage_media_info", fill(R"("media":"{}")", id));
    };
    EXPECT_THAT(info("clip"),
                StartsWith(R"({"duration":2.0,"fps":30.0,"has_audio":true,"height":180,"stamp":")"));
    EXPECT_THAT(info("photo"), HasSubstr(R"("width":400)"));
    EXPECT_THAT(info("none"), HasSubstr("등록된 미디어가 없습니다"));

    const auto picture = [&](const char* id, int tile) {
        return call(stage_media_commands, "stage_media_thumbnail",
                    fill(R"("media":"{}","tile":{})", id, tile));
    };
    EXPECT_THAT(picture("clip", 59), StartsWith("\x89PNG"));
    EXPECT_THAT(picture("photo", 0), StartsWith("\x89PNG"));
    EXPECT_THAT(picture("photo", 1), HasSubstr("잘못된 미리보기 위치입니다"));
    EXPECT_THAT(picture("clip", 60), HasSubstr("잘못된 미리보기 위치입니다"));
}

TEST_F(Media, OfARecordingThatBrokeOffShowItsBeginning) {
    const std::filesystem::path file = stage.folder / "cut.mkv";
    make(file, {"-i", "testsrc=s=320x180:r=10:d=6", "-f", "lavfi", "-i", "sine=d=6", "-pix_fmt", "yuv420p",
                "-c:a", "aac"});
    std::filesystem::resize_file(file, std::filesystem::file_size(file) / 2);
    stage.edit(R"({"op":"add_media","id":"cut","kind":"video","path":"cut.mkv"})");
    EXPECT_THAT(call(stage_media_commands, "stage_media_thumbnail", R"("media":"cut","tile":0)"),
                StartsWith("\x89PNG"));
}

TEST_F(Media, FramesHaveThumbnailsAndHistograms) {
    stage.add_solid("black", "#000000");
    EXPECT_THAT(call(stage_picture_commands, "stage_scene_thumbnail", at_revision(R"("frame":3)")),
                StartsWith("\x89PNG"));
    const std::string wide =
        call(stage_picture_commands, "stage_scene_thumbnail", at_revision(R"("frame":3,"side":480)"));
    EXPECT_EQ(wide.substr(16, 4), std::string_view("\0\0\1\xe0", 4));  // the width in the PNG's header
    EXPECT_THAT(call(stage_picture_commands, "stage_rgb_histogram", at_revision(R"("frame":3)")),
                StartsWith("[[2073600,0,0,"));
    EXPECT_THAT(call(stage_picture_commands, "stage_scene_thumbnail", R"("revision":1,"frame":3)"),
                HasSubstr("stale_revision"));
}

}  // namespace
}  // namespace app
