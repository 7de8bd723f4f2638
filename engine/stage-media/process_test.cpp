/*
 * Tests how ffmpeg is found and how its failures are reported, with small shell scripts in its
 * place, and how temporary media folders are kept or removed. Each test works in a temporary
 * folder of its own. The search test changes environment variables, which belong to the whole
 * process, so its steps build on each other and must stay in this order.
 */
#include "stage-media/process.h"

#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>

#include "base/temp_name.h"
#include "stage-media/temp_dir.h"

namespace stage {
namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;
using testing::StartsWith;

TempMediaDir temp() {
    return *make_system_temp_dir("test");
}

// Writes a script that stands in for ffmpeg.
fs::path write_script(const fs::path& path, std::string_view text) {
    // The stream is closed at the end of this statement. The script must not be open for writing
    // when it is started, or Linux refuses to run it.
    std::ofstream(path) << "#!/bin/sh\n" << text << "\n";
    fs::permissions(path, fs::perms::owner_all);
    return path;
}

TEST(LocateFfmpeg, TriesWhatWasNamedAndNothingElse) {
    TempMediaDir folder = temp();
    fs::path good = write_script(folder.path() / "ffmpeg", "echo ffmpeg version 5");
    // This one prints the right words but fails, and the next succeeds with the wrong words: both
    // the output and the exit status must be right.
    fs::path liar = write_script(folder.path() / "liar", "echo ffmpeg version 5; exit 1");
    fs::path other = write_script(folder.path() / "other", "echo hello");
    EXPECT_EQ(*locate_ffmpeg(good), good);
    struct {
        fs::path path;
        std::string text;
    } refused[] = {
        {"/no/such", "지정 경로, ffmpeg /no/such (No such file or directory)"},
        {liar, "버전 확인 실패 exit status: 1"},
        {other, "버전 확인 실패 exit status: 0"},
    };
    for (const auto& [path, text] : refused) {
        auto found = locate_ffmpeg(path);
        ASSERT_FALSE(found) << path;
        EXPECT_TRUE(std::holds_alternative<MediaError::Unavailable>(found.error().kind));
        EXPECT_THAT(fmt_media_error(found.error()), HasSubstr(text));
    }
    // An empty path still counts as given, so it is an error and doesn't start a search.
    auto empty = locate_ffmpeg("");
    EXPECT_EQ(fmt_media_error(empty.error()), "미디어 입출력 오류: cannot make an empty path absolute");

    setenv("STAGE_FFMPEG", good.c_str(), 1);
    EXPECT_EQ(*locate_ffmpeg(), good);
    // An empty variable counts as unset, so the search goes on to PATH, where it must get past a
    // folder that doesn't exist.
    setenv("STAGE_FFMPEG", "", 1);
    std::string before = getenv("PATH");
    setenv("PATH", ("/no:" + folder.path().native()).c_str(), 1);
    EXPECT_EQ(*locate_ffmpeg(), good);
    fs::remove(good);
    EXPECT_THAT(fmt_media_error(locate_ffmpeg().error()), HasSubstr("(STAGE_FFMPEG 미지정, PATH, ffmpeg)"));
    setenv("PATH", before.c_str(), 1);
}

TEST(Ffmpeg, FailureQuotesTheLastWords) {
    TempMediaDir folder = temp();
    // The spaces around the word check that the quoted output is trimmed.
    fs::path tool = write_script(folder.path() / "tool", "echo ' broken ' >&2; exit 3");
    auto done = finish_ffmpeg(*start_child(make_ffmpeg_command({tool})));
    EXPECT_EQ(fmt_media_error(done.error()), "FFmpeg 처리 실패: exit status: 3: broken");
}

TEST(TempMediaDir, IsPrivateAndGone) {
    fs::path path;
    {
        TempMediaDir folder = temp(), second = temp();
        path = folder.path();
        EXPECT_NE(path, second.path());
        EXPECT_EQ(path.parent_path(), fs::temp_directory_path());
        EXPECT_EQ(fs::status(path).permissions(), fs::perms::owner_all);
        std::ofstream(path / "file") << "x";

        TempMediaDir kept = *make_temp_media_name(path / "video.mp4");
        EXPECT_EQ(kept.path().parent_path(), path);
        fs::path last = kept.keep();
        EXPECT_THAT(last.filename().native(), StartsWith("stage-"));
        { TempMediaDir gone = std::move(kept); }
        // After keep(), the folder stays even though the object that took it over has been
        // destroyed.
        EXPECT_TRUE(fs::exists(last));
    }
    // The outer folder goes with everything in it, including the file and the kept folder.
    EXPECT_FALSE(fs::exists(path));
}

TEST(TempMediaDir, LeftoversOfACrashGo) {
    TempMediaDir folder = temp();
    pid_t crashed = fork();
    if (crashed == 0) {
        TempMediaDir left = *make_temp_media_name(folder.path() / "a");
        left.keep();
        TempMediaDir second = *make_temp_media_name(folder.path() / "a");
        // Ends the child without running destructors, so `second` is left behind as after a crash,
        // while `left` was kept on purpose.
        _exit(0);
    }
    waitpid(crashed, nullptr, 0);
    TempMediaDir used = *make_temp_media_name(folder.path() / "a");  // deletes old folders first
    fs::create_directory(folder.path() / ".stage-other");
    remove_leftovers(folder.path());
    std::vector<std::string> names;
    for (const auto& entry : fs::directory_iterator(folder.path())) names.push_back(entry.path().filename());
    std::string own = used.path().filename();
    // Only the crashed child's second folder is gone. The one still in use, the kept one and the
    // one with a merely similar name must survive.
    EXPECT_THAT(names, testing::UnorderedElementsAre(own, ".stage-other", StartsWith("stage-")));
}

}  // namespace
}  // namespace stage
