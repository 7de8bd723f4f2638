// Tests how the library uses outside programs, and how it reads their files.
#include <gmock/gmock.h>

#include "base/files.h"
#include "base/message.h"
#include "files/test_folder.h"
#include "system/run_tool.h"
#include "system/tools.h"
#include "video_tools/download.h"
#include "video_tools/pictures/scan_frames.h"
#include "video_tools/pictures/sheets.h"
#include "video_tools/site/channel_address.h"
#include "video_tools/split.h"
#include "video_tools/transcribe.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;
using testing::IsEmpty;
namespace fs = std::filesystem;

// Makes the input of the tests in their own folder: short films from ffmpeg's generators, small
// files, and shell scripts that stand in for the recogniser and the downloader.
struct VideoTools : InFolder {
    // Makes a film whose tone pauses from second 3 to 5.
    fs::path make_film(const std::string& name, const std::string& seconds) {
        // between() is 1 during the pause, which turns the tone's factor into 0. Its commas are
        // escaped because a plain comma would end the filter. A film of 3 seconds or less has no
        // real pause.
        ChildCommand command = new_tool_command("ffmpeg");
        command.add({"-v", "error", "-f", "lavfi", "-i", "testsrc=s=160x90:r=30", "-f", "lavfi", "-i",
                     "aevalsrc=0.5*sin(2*PI*440*t)*(1-between(t\\,3\\,5))", "-t", seconds, "-pix_fmt",
                     "yuv420p", (folder / name).native()});
        EXPECT_TRUE(run_tool_capture(std::move(command), "film"));
        return folder / name;
    }
    fs::path write(const std::string& name, std::string_view text) {
        EXPECT_TRUE(write_file(folder / name, text));
        return folder / name;
    }
    // Creates a program that runs a line of shell script.
    fs::path make_program(std::string_view line) {
        // The name is the same for each script, so a new one replaces the last. The shell can only
        // be started through the file once it is executable.
        const fs::path file = write("program", fill("#!/bin/sh\n{}\n", line));
        fs::permissions(file, fs::perms::owner_all);
        return file;
    }
};

// Six seconds give the stills 000001 to 000006, and second 5 is the last of them. If "frames"
// weren't emptied first, the old still would make it seven.
TEST_F(VideoTools, TakeAFilmApart) {
    const fs::path film = make_film("film.mp4", "6");
    fs::create_directory(folder / "frames");
    write("frames/000099.jpg", "of an earlier run");
    EXPECT_TRUE(split_audio_video(film, folder).value());
    EXPECT_EQ(extract_frames(film, folder).value(), 6u);
    EXPECT_TRUE(fs::exists(frame_file_path(folder / "frames", 5)));
    EXPECT_TRUE(fs::exists(folder / "video_only.mp4"));

    // If the film has no sound, that of an earlier film must be removed.
    fs::rename(folder / "video_only.mp4", folder / "silent.mp4");
    // The film has a new name by now, because the call writes "video_only.mp4" again and mustn't
    // read from the file that it replaces.
    EXPECT_FALSE(split_audio_video(folder / "silent.mp4", folder).value());
    EXPECT_FALSE(fs::exists(folder / "audio.wav"));
    // A playlist under a film's name can be copied into neither container. The text then has the
    // film's fault first and the failed command after it. The names of ffmpeg's libraries would
    // come from its banner, which film_command hides.
    EXPECT_THAT(
        split_audio_video(write("list.mp4", "#EXTM3U\n"), folder).error(),
        testing::AllOf(testing::HasSubstr("\n영상 분리 실패\n"), testing::Not(testing::HasSubstr("libav"))));
}

TEST_F(VideoTools, HearWhatWasSaidAndNothingElse) {
    ASSERT_TRUE(split_audio_video(make_film("film.mp4", "30"), folder));
    // The script copies the prepared answer at the moment it runs. Writing "transcript.json"
    // directly wouldn't work, since transcribe_audio removes that file before it starts the
    // program.
    const auto hear = [&](std::string_view entries) {
        const auto json = fill(R"({"transcription": [{}]})", entries);
        write("heard.json", json);
        return transcribe_audio(
            make_program(fill("cp '{}/heard.json' '{}/transcript.json'", folder.native(), folder.native())),
            "model", folder);
    };
    // The tab stands raw within the JSON string, as the recogniser would write it, and must become
    // a space. The second entry has no offsets and must vanish.
    const std::string said = R"({"offsets": {"from": 500, "to": 2500}, "text": " a)"
                             "\t"
                             R"(b "}, {"text": "no time"})";
    EXPECT_THAT(hear(said).value(), ElementsAre(TranscriptLine{"a b", 0.5, 2.5}));
    // Nobody speaks from second 3 to 5, so these polite words were invented.
    EXPECT_THAT(hear(R"({"offsets": {"from": 3200, "to": 4800}, "text": "감사합니다"})").value(), IsEmpty());
    // This line lasts from 6 to 26, outside the pause, so drop_silent_lines keeps it. It is the
    // check of the whole transcript that has to clear it.
    EXPECT_THAT(
        hear(R"({"offsets": {"from": 6000, "to": 26000}, "text": "Thank you for watching!"})").value(),
        IsEmpty());
    // The program reports success but writes nothing. The old transcript must not be used.
    testing::internal::CaptureStderr();
    EXPECT_EQ(
        transcribe_audio(make_program("echo 'error: unknown argument: -nth' >&2"), "model", folder).error(),
        "음성 인식 결과를 읽지 못했어요");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "whisper-cli: error: unknown argument: -nth\n");
}

TEST_F(VideoTools, DownloadTellsHowFarItIsAndWhatWentWrong) {
    std::vector<double> told;
    // The default address belongs to no particular site. Progress is cleared before each run, so
    // that `told` holds only what the latest one reported.
    const auto download = [&](std::string_view line, const std::string& address = "https://a/b") {
        told.clear();
        return download_video({make_program(line), "ffmpeg", "", folder, address},
                              [&](double part) { told.push_back(part); });
    };
    write("video.f0.mp4", "left by a broken run");
    // Only the line with a percentage may be reported, as 0.453. The leftover "video.f0.mp4" must
    // not be taken for the result, and the info is an empty object since the script writes none.
    const auto got = download(
        fill("echo '[download] Destination: x'; echo '[download]  45.3% of ~ 1MiB'; echo '[download]'; "
             "echo > '{}/video.webm'",
             folder.native()));
    EXPECT_THAT(told, ElementsAre(testing::DoubleEq(0.453)));
    EXPECT_EQ((*got)->file, folder / "video.webm");
    EXPECT_EQ((*got)->info, JsonValue(JsonValue::Object()));

    remove_unfinished_downloads(folder);
    EXPECT_FALSE(fs::exists(folder / "video.f0.mp4"));
    // With the film of the first run still there, the next program would seem to have succeeded.
    fs::remove(folder / "video.webm");
    EXPECT_EQ(download("exit 0").error(), "내려받은 영상 파일을 찾지 못했어요");
    EXPECT_EQ(download("echo 'ERROR: gone' >&2; exit 1").error(), "영상을 내려받지 못했어요\nERROR: gone");
    // The program says nothing here, so the hint about the browser's login can only come from the
    // address.
    EXPECT_THAT(download("exit 1", "https://www.instagram.com/reel/x").error(),
                testing::HasSubstr("브라우저 로그인 세션"));
    EXPECT_THAT(
        download("echo 'WARNING: Your yt-dlp version (2023.03.04) is older than 90 days!' >&2; exit 1")
            .error(),
        testing::HasSubstr("brew upgrade yt-dlp"));
    // The script itself starts and only its exec fails. The shell's failure must still be told as
    // a program that couldn't be run.
    EXPECT_EQ(download("exec /no/python3").error(),
              "yt-dlp를 실행하지 못했어요: No such file or directory");  // no interpreter
}

// The script never ends by itself, so the test only finishes if the download is stopped.
// `others_wait` answers false at first and true from then on, and with no patience the download
// has to give way once somebody waits.
TEST_F(VideoTools, DownloadThatBringsNothingMakesRoomOnlyForOthers) {
    bool others_wait = false;
    const auto download = [&](std::string_view line) {
        return download_video({.program = make_program(line),
                               .ffmpeg = "ffmpeg",
                               .cookies_browser = "",
                               .folder = folder,
                               .address = "https://a/b",
                               .others_wait = [&] { return std::exchange(others_wait, true); },
                               .patience = std::chrono::seconds(0)},
                              [](double) {});
    };
    const auto slow =
        download(fill("echo > '{}/video.mp4.part'; while :; do echo; sleep 0.1; done", folder.native()));
    ASSERT_TRUE(slow) << slow.error();
    // Giving way isn't an error: the outer result is good, and the inner one is empty.
    EXPECT_FALSE(*slow);
    EXPECT_TRUE(fs::exists(folder / "video.mp4.part"));  // to be continued
}

// ---- Pictures

TEST(ScanStretch, LiesWithinTheFilm) {
    const auto plan = [](double duration, double fps, std::optional<double> start = {},
                         std::optional<double> end = {}) {
        // The three numbers are the start, the end and the length of the stretch.
        const ScanStretch stretch = plan_scan_stretch(duration, {fps, start, end});
        return fill("{} {} {}", fixed_number(stretch.start, 3), fixed_number(stretch.end, 3),
                    fixed_number(stretch.length, 3));
    };
    // With neither a rate nor an end, the stretch is 4 seconds long.
    EXPECT_EQ(plan(60, 0), "0.000 4.000 4.000");
    EXPECT_EQ(plan(60, 0, 12), "12.000 16.000 4.000");
    // A start after the film's end moves back to leave 0.2 seconds: 50 - 0.2 = 49.8. An end before
    // the start also gives 0.2 seconds, as the last case shows. An unknown duration gives one
    // second from 0.
    EXPECT_EQ(plan(50, 2, 100), "49.800 50.000 0.200");
    EXPECT_EQ(plan(NAN, 2, -5), "0.000 1.000 1.000");
    EXPECT_EQ(plan(60, 2, 10, 3), "10.000 10.200 0.200");
}

TEST_F(VideoTools, StillsKeepTheirSecondsAndOldPicturesStayUntilNewOnesAreThere) {
    fs::create_directory(folder / "frames");
    for (const char* name : {"000017.jpg", "000003.jpg", "000004.JPG", "x.txt"})
        write(std::string("frames/") + name, "");
    // The stills come sorted, whatever order the folder lists them in, and "000003.jpg" belongs to
    // second 2. Names with another extension, even ".JPG", are passed over.
    const auto stills = extract_scan_frames(folder, 20);
    EXPECT_THAT(stills->frames, ElementsAre(ScanFrame{2, 3, folder / "frames/000003.jpg"},
                                            ScanFrame{16, 17, folder / "frames/000017.jpg"}));

    make_film("video.mp4", "2");
    // Four pictures a second for two seconds make 8. Without keep_new they would go when the
    // result is destroyed.
    extract_scan_frames(folder, 2, {.fps = 4})->renewed->keep_new();
    EXPECT_EQ(count_dir_entries(folder / "scan_frames"), 8u);
    {
        // A rate of 0 takes every frame: one second at 30 a second gives 30, and the fourth lies
        // at 1 + 3 / 30 = 1.1. The block ends the life of this result without keep_new, so the 8
        // earlier pictures must be there again after it.
        const auto every = extract_scan_frames(folder, 2, {.fps = 0, .start = 1});
        EXPECT_EQ(every->frames.size(), 30u);
        EXPECT_EQ(every->label, "원본 매 1프레임 (1.0s ~ 2.0s)");
        EXPECT_DOUBLE_EQ(every->frames[3].time_sec, 1.1);
    }
    EXPECT_EQ(count_dir_entries(folder / "scan_frames"), 8u);  // the others weren't kept
    fs::remove(folder / "video.mp4");
    EXPECT_THAT(extract_scan_frames(folder, 2, {.fps = 4}).error(),
                testing::StartsWith("원본 영상 파일이 정리되어"));
    EXPECT_FALSE(extract_scan_frames("", 2));
}

TEST(MotionSheets, AreSpreadOverTheFilm) {
    const auto starts = [](const SheetKind& kind, double duration) {
        std::string text;
        for (const auto& [start, end] : plan_sheets(kind, duration))
            text += fill("{}-{} ", fixed_number(start, 2), fixed_number(end, 2));
        return text;
    };
    // The first sheet starts at 0, the last ends with the film, and the others lie evenly between.
    // For 10 seconds, five sheets of 1.2 seconds start (10 - 1.2) / 4 = 2.2 apart.
    EXPECT_EQ(starts(cine_sheets, NAN), "0.00-1.20 0.30-1.50 ");
    EXPECT_EQ(starts(cine_sheets, 4), "0.00-1.20 1.40-2.60 2.80-4.00 ");
    EXPECT_EQ(starts(cine_sheets, 10), "0.00-1.20 2.20-3.40 4.40-5.60 6.60-7.80 8.80-10.00 ");
    EXPECT_EQ(starts(motion_strips, 10), "0.00-0.68 3.11-3.79 6.21-6.89 9.32-10.00 ");
}

TEST_F(VideoTools, SheetsOfAnEarlierRunServeOnceTheFilmIsGone) {
    make_film("video.mp4", "3");
    // The second strip ends with the film, so it starts at 3 - 0.68 = 2.32.
    EXPECT_EQ(build_sheets(motion_strips, folder, 3)[1].label,
              "구간 #2 (2.32s ~ 3.00s · 12fps 4x2 연속 8프레임)");
    // After the film's end there is nothing to show, and the old picture isn't from there.
    EXPECT_EQ(build_sheets(motion_strips, folder, 60).size(), 1u);
    // Only the second picture is left then. It must keep its own number and not become the first.
    fs::remove(folder / "video.mp4");
    fs::remove(folder / "motion_strips/strip_01.jpg");
    EXPECT_THAT(
        build_sheets(motion_strips, folder, 3),
        ElementsAre(MotionSheet{"보존된 12fps 모션 스트립 #2", 1, 2, folder / "motion_strips/strip_02.jpg"}));
}

// ---- Addresses

TEST(ChannelAddress, HasOneFormForEachChannel) {
    const std::string site = "https://www.youtube.com", instagram = "https://www.instagram.com";
    // Each input stands beside its expected form. Other hosts of a site, capitals in the host,
    // pages below the channel and queries all lead to one address. A name within an address is
    // percent-encoded as UTF-8, while a bare "@이름" stays as typed.
    const std::pair<std::string, std::string> inputs[] = {
        {" @이름// ", site + "/@이름"},
        {"@", ""},
        {"https://m.youtube.com/@a/videos?x#y", site + "/@a"},
        {"HTTPS://www.YouTube.com/channel/UC1/shorts", site + "/channel/UC1"},
        {"https://youtube.com/@이", site + "/@%EC%9D%B4"},
        {"https://youtube.com/channel", ""},
        {"https://youtube.com/C/x", ""},
        {"https://youtube.com/watch?v=aaaaaaaaaaa", ""},
        {"youtube.com/@a", ""},
        {"https://example.com/@a", ""},
        {"https://instagram.com/A.b_1/reels/", instagram + "/A.b_1"},
        {"https://Www.M.YouTube.com/@a/videos", site + "/@a"},
        {"https://instagram.com/Reels", ""},
        {"https://instagram.com/a/b", ""},
        {"https://instagram.com/a-b", ""},
    };
    for (const auto& [input, channel] : inputs) {
        EXPECT_EQ(parse_channel_input(input).value_or(""), channel) << input;
    }
}

}  // namespace
}  // namespace app
