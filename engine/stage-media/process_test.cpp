#include "stage-media/process.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>
#include <thread>

#include "stage-media/temp_dir.h"

namespace stage {
namespace {

namespace fs = std::filesystem;
using std::chrono::steady_clock;
using testing::HasSubstr;
using testing::StartsWith;

TempMediaDir temp() {
    return *make_system_temp_dir("test");
}

// A program in place of ffmpeg.
fs::path write_script(const fs::path& path, std::string_view text) {
    std::ofstream(path) << "#!/bin/sh\n" << text << "\n";
    fs::permissions(path, fs::perms::owner_all);
    return path;
}

FfmpegCommand script_command(const TempMediaDir& folder, std::string_view text) {
    return make_ffmpeg_command({write_script(folder.path() / "tool", text)});
}

TEST(LocateFfmpeg, TriesWhatWasNamedAndNothingElse) {
    TempMediaDir folder = temp();
    fs::path good = write_script(folder.path() / "ffmpeg", "echo ffmpeg version 5");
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
    auto empty = locate_ffmpeg("");
    EXPECT_EQ(fmt_media_error(empty.error()), "미디어 입출력 오류: cannot make an empty path absolute");

    setenv("STAGE_FFMPEG", good.c_str(), 1);
    EXPECT_EQ(*locate_ffmpeg(), good);
    setenv("STAGE_FFMPEG", "", 1);
    std::string before = getenv("PATH");
    setenv("PATH", ("/no:" + folder.path().native()).c_str(), 1);
    EXPECT_EQ(*locate_ffmpeg(), good);
    fs::remove(good);
    EXPECT_THAT(fmt_media_error(locate_ffmpeg().error()), HasSubstr("(STAGE_FFMPEG 미지정, PATH, ffmpeg)"));
    setenv("PATH", before.c_str(), 1);
}

TEST(Process, FailureQuotesTheLastWords) {
    TempMediaDir folder = temp();
    // 100,000 bytes of error output, whose end must arrive in order.
    FfmpegCommand command = script_command(
        folder, "i=0; while [ $i -lt 10000 ]; do printf '%09d ' $i >&2; i=$((i+1)); done; exit 3");
    auto done = finish_ffmpeg(*spawn_ffmpeg(command));
    ASSERT_FALSE(done);
    std::string text = std::get<MediaError::Process>(done.error().kind).text;
    EXPECT_THAT(text, StartsWith("exit status: 3: "));
    EXPECT_TRUE(text.ends_with("000009998 000009999"));
    EXPECT_EQ(text.size(), strlen("exit status: 3: ") + 16384 - 1);  // less the blank at the end
}

TEST(Process, CarriesDataThroughBothPipes) {
    TempMediaDir folder = temp();
    FfmpegCommand command = script_command(folder, "exec cat");
    command.input = command.output = true;
    FfmpegProcess process = *spawn_ffmpeg(command);
    std::vector<uint8_t> sent(3'000'000), got(3'000'001);
    for (size_t i = 0; i < sent.size(); ++i) sent[i] = uint8_t(i * 7 >> 3);
    std::thread writer([&] {
        EXPECT_TRUE(*process.write(sent));
        process.close_input();
    });
    EXPECT_EQ(*process.read_full(got), sent.size());
    writer.join();
    got.pop_back();
    EXPECT_EQ(got, sent);
    EXPECT_TRUE(finish_ffmpeg(std::move(process)));
}

TEST(Process, WritingToADeadChildIsNoSignal) {
    TempMediaDir folder = temp();
    FfmpegCommand command = script_command(folder, "echo broken >&2; exit 1");
    command.input = true;
    FfmpegProcess process = *spawn_ffmpeg(command);
    std::vector<uint8_t> frame(3'000'000);
    EXPECT_FALSE(*process.write(frame));
    EXPECT_THAT(fmt_media_error(finish_ffmpeg(std::move(process)).error()),
                HasSubstr("exit status: 1: broken"));
}

// The script waits for a grandchild: both have to go, or the error output would never end.
constexpr std::string_view sleeper = "echo $$ ; sleep 1000; echo never";

TEST(Process, EndsWithItsOwnerItsTokenOrItsPatience) {
    TempMediaDir folder = temp();
    FfmpegCommand command = script_command(folder, sleeper);
    command.output = true;
    auto begin = steady_clock::now();
    { FfmpegProcess dropped = *spawn_ffmpeg(command); }

    command.ffmpeg.cancel = std::make_shared<CancelToken>();
    FfmpegProcess cancelled = *spawn_ffmpeg(command);
    std::thread canceller([&] { command.ffmpeg.cancel->cancel(); });
    uint8_t bytes[100];
    while (*cancelled.read(bytes) > 0) {
    }
    canceller.join();
    EXPECT_THAT(fmt_media_error(finish_ffmpeg(std::move(cancelled)).error()),
                HasSubstr("signal: 9 (SIGKILL)"));
    EXPECT_THAT(fmt_media_error(spawn_ffmpeg(command).error()), StartsWith("미디어 입출력 오류"));

    command.ffmpeg.cancel = nullptr;
    command.output = false;
    command.patience = std::chrono::seconds(0);
    FfmpegProcess stuck = *spawn_ffmpeg(command);
    EXPECT_THAT(fmt_media_error(finish_ffmpeg(std::move(stuck)).error()), HasSubstr("SIGKILL"));
    EXPECT_LT(steady_clock::now() - begin, std::chrono::seconds(20));
}

// A program that crashes takes its children along, also when another thread started them.
TEST(Process, DiesWithThisProgram) {
    TempMediaDir folder = temp();
    FfmpegCommand command = script_command(folder, sleeper);
    command.output = true;
    int ids[2];
    ASSERT_EQ(pipe(ids), 0);
    pid_t parent = fork();
    if (parent == 0) {
        FfmpegProcess process = *spawn_ffmpeg(command);
        uint8_t line[32];
        size_t size = *process.read(line);
        (void)!write(ids[1], line, size);
        raise(SIGKILL);
    }
    char line[32] = {};
    ASSERT_GT(read(ids[0], line, sizeof line - 1), 0);
    close(ids[0]);
    close(ids[1]);
    waitpid(parent, nullptr, 0);
    pid_t child = atoi(line);
    for (int i = 0; i < 500 && kill(child, 0) == 0; ++i) usleep(10000);
    // Whoever adopts it may not have reaped it yet.
    std::string state;
    std::getline(std::ifstream("/proc/" + std::to_string(child) + "/stat"), state);
    EXPECT_TRUE(state.empty() || state.find(") Z") != state.npos) << state;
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
        EXPECT_TRUE(fs::exists(last));
    }
    EXPECT_FALSE(fs::exists(path));
}

TEST(TempMediaDir, LeftoversOfACrashGo) {
    TempMediaDir folder = temp();
    pid_t crashed = fork();
    if (crashed == 0) {
        TempMediaDir left = *make_temp_media_name(folder.path() / "a");
        left.keep();
        TempMediaDir second = *make_temp_media_name(folder.path() / "a");
        _exit(0);
    }
    waitpid(crashed, nullptr, 0);
    TempMediaDir used = *make_temp_media_name(folder.path() / "a");  // cleans first
    fs::create_directory(folder.path() / ".stage-other");
    remove_left_temp_dirs(folder.path());
    std::vector<std::string> names;
    for (const auto& entry : fs::directory_iterator(folder.path())) names.push_back(entry.path().filename());
    std::string own = used.path().filename();
    EXPECT_THAT(names, testing::UnorderedElementsAre(own, ".stage-other", StartsWith("stage-")));
}

}  // namespace
}  // namespace stage
