// Tests films made of pushed pictures: a film only takes its place once it is complete.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>

#include "base/files.h"
#include "design/film/pushed_film.h"
#include "files/test_folder.h"
#include "system/tools.h"

namespace app {
namespace {

using namespace stage;
using testing::Contains;
using testing::IsSupersetOf;
using testing::StartsWith;
namespace fs = std::filesystem;

// FFmpeg both draws the picture that is pushed and examines the finished film, so these tests need
// the binary that find_ffmpeg() looks for.
class PushedFilms : public InFolder {
  protected:
    PushedFilms() {
        const ChildCommand command = {.program = find_ffmpeg()->string(),
                                      .arguments = {"-v", "error", "-f", "lavfi", "-i",
                                                    "testsrc=s=322x240:d=1:r=1", "-f", "mjpeg", "-"},
                                      .output = true};
        picture = run_child(command)->output;
    }

    // With a null output, FFmpeg decodes the film and describes its streams and length on the
    // error stream, so that text is what gets compared.
    std::string probed(const fs::path& film) {
        return run_child({.program = find_ffmpeg()->string(),
                          .arguments = {"-i", film.string(), "-f", "null", "-"}})
            ->exit.error_text;
    }
    // Counts whatever is in the folder, so a temporary file left beside the film would raise the
    // count above 1.
    size_t files() { return size_t(std::distance(fs::directory_iterator(folder), {})); }

    std::string picture;
};

TEST_F(PushedFilms, ReplaceTheOldOneWhenTheyAreWhole) {
    std::ofstream(folder / "a.mp4") << "old";
    // Width 323 loses its lowest bit and becomes 322, and height 10 is raised to 320. Three pushes
    // of ten pictures at 30 a second last one second.
    auto film = PushedFilm::begin({folder / "a.mp4", 30, 323, 10, {}});
    ASSERT_TRUE(film);
    for (int i = 0; i < 3; ++i) ASSERT_TRUE((*film)->push(std::vector(10, picture)));
    EXPECT_EQ(*read_file(folder / "a.mp4"), "old");
    ASSERT_TRUE((*film)->finish());
    const std::string told = probed(folder / "a.mp4");
    EXPECT_THAT(told, testing::HasSubstr("yuv420p(tv, bt709, progressive), 322x320"));
    EXPECT_THAT(told, testing::HasSubstr("00:00:01.00"));
    EXPECT_EQ(files(), 1);
}

TEST_F(PushedFilms, LeaveNothingWhenTheyFail) {
    std::ofstream(folder / "a.mp4") << "old";
    for (bool is_cancelled : {false, true}) {
        auto film = PushedFilm::begin({folder / "a.mp4", 30, 320, 320, {}});
        ASSERT_TRUE(film);
        if (is_cancelled)
            (*film)->cancel();
        else
            (void)(*film)->push({"no picture"});
        // The result of push() says little here, because bytes can enter the pipe before FFmpeg
        // rejects them. The exit that finish() waits for tells of both a bad picture and a kill.
        const auto finished = (*film)->finish();
        ASSERT_FALSE(finished);
        EXPECT_THAT(finished.error(), StartsWith("MP4 인코딩 실패:\n"));
    }
    EXPECT_EQ(*read_file(folder / "a.mp4"), "old");
    EXPECT_EQ(files(), 1);
}

TEST(PushedFilmArguments, StayWithinWhatPlayersTake) {
    // Width 0 becomes 320, height 1081 becomes 1080, and 0 pictures a second become 12.
    EXPECT_THAT(pushed_film_arguments({"", 0, 0, 1081, {}}, "x"),
                testing::AllOf(IsSupersetOf({"12", "-an", "x"}), Contains(StartsWith("scale=320:1080:"))));
    EXPECT_THAT(pushed_film_arguments({"", 240, 0, 0, "a.wav"}, "x"),
                IsSupersetOf({"120", "a.wav", "apad", "aac"}));
}

}  // namespace
}  // namespace app
