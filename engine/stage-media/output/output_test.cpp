/*
 * Encodes tiny films with the real ffmpeg and checks what arrives on the disk. The pictures have
 * colours that follow from their number and the sound has a single click, so a decoded file shows
 * whether frames, colours and timing survived. ffprobe describes the streams, and the engine's own
 * decoder reads the pixels and sound back. Other tests cover refused settings, broken outputs, the
 * GIF check on bytes written by hand, and the YUV conversion against ffmpeg's.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "stage-media/output/gif_check.h"
#include "stage-media/output/writer.h"
#include "stage-media/output/yuv_rows.h"
#include "stage-media/test_media.h"
#include "stage-media/video/entry.h"

namespace stage {
namespace {

namespace fs = std::filesystem;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

// At 15 frames per second, 15 frames last one second, as long as the click's sound. The sizes are
// even, which formats with halved colour planes need.
constexpr uint32_t width = 64, height = 48, frame_count = 15;

OutputSettings settings(VideoCodec codec, bool alpha = false, ColorMode color = ColorMode::SdrLimited,
                        Quality quality = {}) {
    return {codec, alpha, color, quality, {width, height}, *FpsParts::make(15, 1)};
}

// Frame n has the colour (200, 40, 10 n). With alpha, its right half is transparent.
OutputFrame frame(uint32_t number, bool alpha = false, uint8_t bits = 8) {
    Pixels pixels;
    for (uint32_t i = 0; i < width * height; ++i) {
        for (uint32_t value : {200u, 40u, 10 * number, alpha && i % width >= width / 2 ? 0u : 255u}) {
            // With 16 bits, the byte is written twice. 200 becomes 0xC8C8, which is 200 * 257 and
            // so exactly the same share of the full range, in either byte order.
            pixels.insert(pixels.end(), bits / 8u, uint8_t(value));
        }
    }
    auto kept = std::make_shared<const Pixels>(std::move(pixels));
    // The pointer refers to the bytes but shares ownership of the whole vector, so the pixels live
    // as long as any copy of the frame.
    return {width, height, bits, alpha, {{kept, kept->data()}, kept->size()}};
}

// One second of silence with a click in the middle.
fs::path make_click(const TempMediaDir& folder) {
    // The click lasts from 0.5 to 0.502 s, so its centre is at 0.501 s, which the tests look for.
    // The commas are escaped because a bare comma would separate two filters.
    return test::make(folder, "click.wav",
                      "-f lavfi -i aevalsrc=if(between(t\\,0.5\\,0.502)\\,0.9\\,0):s=48000:d=1:c=stereo");
}

// Plans the first second of a file's sound.
AudioMixPlan plan_second(const fs::path& path) {
    TimelineClip clip;
    clip.path = path;
    clip.source_out = 1;
    return *plan_audio_mix(test::ffmpeg(), {{{{clip}}}});
}

// Returns the time of the click in seconds, as the mean of all times weighted by the energy there.
// This still works after a lossy codec has blurred the click. Complete silence gives 0 / 0, which
// is NaN and fails EXPECT_NEAR.
double find_click(const fs::path& video) {
    AudioMixPlan plan = plan_second(video);
    // One second of 48000 frames with two channels.
    std::vector<float> frames(96000);
    EXPECT_TRUE(decode_audio_pcm(plan, 0, frames));
    double energy = 0, center = 0;
    for (size_t i = 0; i < frames.size(); ++i) {
        energy += frames[i] * frames[i];
        // Left and right samples alternate, so i / 2 is the frame for both: samples 48000 and
        // 48001 are at 0.5 s.
        center += frames[i] * frames[i] * double(i / 2) / sample_rate;
    }
    return center / energy;
}

// Returns lines such as "width=64" for each stream. The packets are really counted, so
// nb_read_packets doesn't depend on what the header claims. ffprobe has to be in the same folder
// as ffmpeg.
std::string describe(const fs::path& file) {
    ChildCommand command{test::ffmpeg().program.parent_path() / "ffprobe"};
    command.arguments =
        test::words("-v error -count_packets -of default=nw=1 -show_streams " + file.native());
    return run_child(command)->output;
}

TEST(VideoOutput, EachCodecWritesWhatWasAsked) {
    using enum VideoCodec;
    using enum ColorMode;
    struct Case {
        OutputSettings settings;
        std::string extension;
        std::vector<std::string> description;
        // The largest difference of a colour value from 0 to 255 after decoding. 0 is for lossless
        // codecs, and -1 skips the comparison of pixels.
        int tolerance;
    } cases[] = {
        {settings(H264, false, SdrLimited, Crf{12}),
         "mp4",
         {"codec_name=h264", "pix_fmt=yuv420p", "color_range=tv", "color_space=bt709", "codec_name=aac"},
         6},
        {settings(H264, false, SdrFull, Bitrate{500000}),
         "mp4",
         {"codec_name=h264", "color_range=pc", "profile=High"},
         8},
        {settings(Hevc, false, SdrLimited, Crf{12}),
         "mp4",
         {"codec_name=hevc", "codec_tag_string=hvc1", "pix_fmt=yuv420p"},
         8},
        {settings(Hevc, false, HdrPq),
         "mp4",
         {"profile=Main 10", "color_transfer=smpte2084", "color_space=bt2020nc"},
         -1},
        {settings(ProRes422),
         "mov",
         {"codec_name=prores", "profile=HQ", "pix_fmt=yuv422p10le", "color_primaries=bt709"},
         6},
        {settings(PngMov, true), "mov", {"codec_name=png", "pix_fmt=rgba"}, 0},
        {settings(ProRes4444, true), "mov", {"codec_name=prores", "pix_fmt=yuva444p12le"}, 6},
        {settings(Vp9, true, SdrLimited, Crf{10}),
         "webm",
         {"codec_name=vp9", "TAG:ALPHA_MODE=1", "codec_name=opus"},
         8},
        {settings(Av1, false, SdrLimited, Crf{20}), "webm", {"codec_name=av1", "pix_fmt=yuv420p"}, 10},
    };
    TempMediaDir folder = test::temp_dir();
    fs::path click = make_click(folder);
    test::each_at_once(cases, [&](const Case& c) {
        const auto& [s, extension, description, tolerance] = c;
        // The codec alone isn't enough for the name, since H264 and Hevc occur twice with
        // different colours.
        fs::path path = folder.path() / fill("{}-{}.{}", int(s.codec), int(s.color), extension);
        SCOPED_TRACE(path.filename());
        // Relies on the order of ColorMode, in which the modes with more than 8 bits start at
        // Sdr10.
        uint8_t bits = s.color >= Sdr10 ? 16 : 8;
        auto output = start_video_output(test::ffmpeg(), path, s, bits);
        ASSERT_TRUE(output) << test::error_text(output);
        for (uint32_t i = 0; i < frame_count; ++i)
            ASSERT_TRUE(write_video_frame(*output, frame(i, s.alpha, bits)));
        AudioMixPlan sound = plan_second(click);
        auto finished = finish_video_output(std::move(*output), &sound);
        ASSERT_TRUE(finished) << test::error_text(finished);
        EXPECT_EQ(*finished, path);

        std::string found = describe(path);
        // The newline makes sure that the value ends there. Otherwise "pix_fmt=yuv420p" would also
        // accept yuv420p10le.
        for (const std::string& line : description) EXPECT_THAT(found, HasSubstr(line + "\n"));
        EXPECT_THAT(found, HasSubstr("width=64\nheight=48\n"));
        EXPECT_THAT(found, HasSubstr("r_frame_rate=15/1\n"));
        EXPECT_THAT(found, HasSubstr("nb_read_packets=15\n"));
        // In WebM files, ffmpeg delays the picture by the 7 ms that the sound needs to start.
        EXPECT_NEAR(find_click(path), 0.501, extension == "webm" ? 0.008 : 0.002);
        if (tolerance < 0) return;
        auto entry = open_video(test::ffmpeg(), path);
        ASSERT_TRUE(entry) << test::error_text(entry);
        // Goes to the first and last frame and then back to the middle. Half a frame is added to
        // the time, so that rounding can't pick a neighbour: frame 7 is read at 7.5 / 15 = 0.5 s.
        for (uint32_t i : {0u, 14u, 7u}) {
            const Pixels& pixels = *start_video_decoder(*entry, (i + 0.5) / 15)->pixels;
            // Row 20, column 10 is in the left half, which is opaque in all cases. Column 50 below
            // is in the right half, which begins at 32 and is transparent with alpha.
            const uint8_t* p = &pixels[(20 * width + 10) * 4];
            EXPECT_NEAR(p[0], 200, tolerance);
            EXPECT_NEAR(p[1], 40, tolerance);
            EXPECT_NEAR(p[2], 10 * i, tolerance);
            EXPECT_NEAR(pixels[(20 * width + 50) * 4 + 3], s.alpha ? 0 : 255, 2);
        }
    });
    // Nine films and click.wav. A temporary file left by an output would raise the number.
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path()), {}), 10);  // and no other files
}

TEST(VideoOutput, GifAndPlainMp4) {
    TempMediaDir folder = test::temp_dir();
    fs::path gif = folder.path() / "a.gif", mp4 = folder.path() / "a.mp4";
    // The GIF gets transparency but no sound, so finish_video_output is called without a plan.
    VideoOutput output = *start_video_output(test::ffmpeg(), gif, settings(VideoCodec::Gif, true));
    for (uint32_t i = 0; i < 10; ++i)
        EXPECT_TRUE(write_video_frame(output, frame(i / 5, true)));  // some are equal to the one before
    auto finished = finish_video_output(std::move(output));
    ASSERT_TRUE(finished) << test::error_text(finished);
    // Equal frames must not be merged into one with a longer delay.
    EXPECT_THAT(describe(gif), HasSubstr("nb_read_packets=10\n"));

    AudioMixPlan sound = plan_second(make_click(folder));
    // The last argument is true here, where a sound is passed at the end, and false below, where
    // there is none.
    output = *start_mp4_output(test::ffmpeg(), mp4,
                               settings(VideoCodec::H264, false, ColorMode::SdrLimited, Crf{20}), true);
    for (uint32_t i = 0; i < frame_count; ++i) EXPECT_TRUE(write_mp4_frame(output, frame(i)));
    ASSERT_TRUE(finish_mp4_output(std::move(output), &sound));
    EXPECT_NEAR(find_click(mp4), 0.501, 0.002);

    // An existing file must stay, and the finished film must not be lost.
    output = *start_mp4_output(test::ffmpeg(), mp4,
                               settings(VideoCodec::H264, false, ColorMode::SdrLimited, Crf{20}), false);
    EXPECT_TRUE(write_mp4_frame(output, frame(0)));
    // a.mp4 exists since the first film, so encoding succeeds and only the last step, moving the
    // file there, fails.
    auto taken = finish_mp4_output(std::move(output));
    ASSERT_FALSE(taken);
    const auto* publish = std::get_if<MediaError::Publish>(&taken.error().kind);
    ASSERT_TRUE(publish) << test::error_text(taken);
    // The error has to name a file that really exists, since this is the user's only way to the
    // finished film.
    EXPECT_TRUE(fs::exists(publish->recovery));
    EXPECT_THAT(test::error_text(taken), HasSubstr("에 옮기지 못했다: File exists. 완성된 파일을 "));
}

TEST(VideoOutput, RefusesWhatACodecCantHold) {
    using enum VideoCodec;
    using enum ColorMode;
    std::string alpha = "이 코덱은 알파를 담지 못한다",
                mismatch = "코덱과 비트 수, 색 범위 또는 품질 설정이 맞지 않는다";
    // Changes only the width and the frame rate of otherwise valid settings, so that a refusal can
    // have no other reason.
    auto sized = [](VideoCodec codec, uint32_t w, FpsParts fps = {}) {
        OutputSettings s = settings(codec);
        s.size.width = w, s.fps = fps;
        return s;
    };
    // An empty text means that the settings are accepted. Several cases come in pairs around a
    // limit: CRF 52 is too much for H264 but not for Vp9, and an odd width is wrong for halved
    // colour planes but not for PNG. A GIF at 100 frames per second has the shortest delay of 0.01
    // s, while 200 would need 0.005 s.
    struct {
        OutputSettings settings;
        std::string text;
    } cases[] = {
        {settings(H264, true), alpha},
        {settings(ProRes422, false, SdrLimited, Crf{20}), mismatch},
        {settings(H264, false, HdrPq), mismatch},
        {settings(PngMov, false, SdrFull), mismatch},
        {sized(Hevc, 1921), "이 픽셀 형식에는 짝수 크기가 필요하다"},
        {sized(PngMov, 1921), ""},
        {settings(H264, false, SdrLimited, Crf{52}), "잘못된 CRF 또는 비트레이트"},
        {settings(Vp9, false, SdrLimited, Crf{52}), ""},
        {settings(Av1, false, SdrLimited, Bitrate{0}), "잘못된 CRF 또는 비트레이트"},
        {sized(Gif, 64, *FpsParts::make(100, 1)), ""},
        {sized(Gif, 64, *FpsParts::make(200, 1)), "GIF 한 장의 간격은 0.01~655.35초"},
    };
    for (const auto& [s, text] : cases) {
        ChildCommand command = make_ffmpeg_command(test::ffmpeg());
        auto added = add_video_encoder_args(command, s);
        // error_text returns "no error" for a success, so one comparison serves both kinds of
        // cases.
        EXPECT_THAT(test::error_text(added), HasSubstr(text.empty() ? "no error" : "영상 출력: " + text));
    }
    ChildCommand hlg = make_ffmpeg_command(test::ffmpeg());
    ASSERT_TRUE(add_video_encoder_args(hlg, settings(Hevc, false, HdrHlg)));
    // HLG needs 10 bits, so both the profile and the pixel format have to say so.
    EXPECT_THAT(hlg.arguments, Contains("main10"));
    EXPECT_THAT(hlg.arguments, Contains("+yuv420p10le"));

    // Simulates an ffmpeg with a different AV1 encoder.
    TempMediaDir folder = test::temp_dir();
    // The script prints this list whatever its arguments are, so libsvtav1 is the only encoder
    // that can be found.
    test::write(folder.path() / "ffmpeg", "#!/bin/sh\necho ' V..... libsvtav1'");
    fs::permissions(folder.path() / "ffmpeg", fs::perms::owner_all);
    ChildCommand av1 = make_ffmpeg_command({folder.path() / "ffmpeg"});
    ASSERT_TRUE(add_video_encoder_args(av1, settings(Av1)));
    EXPECT_THAT(av1.arguments, Contains("lp=4"));
    EXPECT_THAT(av1.arguments, Contains("libsvtav1"));
}

// Noise reveals every rounding difference.
TEST(YuvRows, AreWhatFfmpegMakes) {
    constexpr uint32_t w = 320, h = 64;
    // The planes have 320 * 64 bytes of brightness and two quarters of that for colour, 30720 in
    // all.
    Pixels rgba(w * h * 4), planes(yuv_bytes({w, h}));
    uint32_t random = 1;
    for (size_t i = 0; i < rgba.size(); ++i) {
        // A fixed start gives the same noise in each run. The overflow of the unsigned number is
        // intended, and the top byte is used because the low bits of such a sequence repeat
        // quickly.
        random = random * 1664525 + 1013904223;
        // Every fourth byte is alpha and stays opaque.
        rgba[i] = i % 4 == 3 ? 255 : uint8_t(random >> 24);
    }
    YuvRows rows({w, h}, planes.data());
    // Rows are passed one at a time from the top, each with 320 * 4 bytes.
    for (uint32_t y = 0; y < h; ++y) rows.add(rgba.data() + y * w * 4);

    ChildCommand command = make_ffmpeg_command(test::ffmpeg());
    // Raw video has no header, so format and size have to be given. The filter asks for the BT.709
    // matrix and turns full range into limited range.
    command.add({"-f", "rawvideo", "-pix_fmt", "rgba", "-s", "320x64", "-i", "pipe:0", "-vf",
                 "scale=in_range=pc:out_color_matrix=bt709:out_range=tv,format=yuv420p", "-f", "rawvideo",
                 "pipe:1"});
    command.input_text = std::string(rgba.begin(), rgba.end());
    const std::string wanted = run_child(command)->output;
    // Checked first, because the loop below reads both buffers at the same index.
    ASSERT_EQ(wanted.size(), planes.size());
    int differ = 0;
    for (size_t i = 0; i < planes.size(); ++i) {
        // char may be signed, so without the cast a byte such as 200 would be read as -56.
        const int by = std::abs(planes[i] - uint8_t(wanted[i]));
        ASSERT_LE(by, 1) << i;
        differ += by;
    }
    // No byte differs by more than 1, so the sum is also the number of bytes that differ: at most
    // 100 of 30720.
    EXPECT_LE(differ, 100);
}

// Frames may be drawn by the output's threads, and shown twice.
TEST(VideoOutput, FramesMayBeDrawnLater) {
    TempMediaDir folder = test::temp_dir();
    // One codec with YUV planes and one that keeps RGB.
    for (VideoCodec codec : {VideoCodec::H264, VideoCodec::PngMov}) {
        const fs::path path = folder.path() / (codec == VideoCodec::H264 ? "a.mp4" : "a.mov");
        auto output = start_video_output(test::ffmpeg(), path, settings(codec));
        ASSERT_TRUE(output) << test::error_text(output);
        for (uint32_t i = 0; i < 10; ++i) {
            const OutputFrame whole = frame(i);
            OutputFrame later{.width = width, .height = height, .pixels = {}};
            // Odd frames carry no pixels and only ask for the one before again, so 0, 2, 4, 6 and
            // 8 are the only ones drawn.
            later.again = i % 2 == 1;
            if (!later.again)
                later.rows = [whole](uint32_t begin, uint32_t end, uint8_t* to) {
                    std::copy_n(whole.pixels.data.get() + begin * width * 4, (end - begin) * width * 4, to);
                };
            ASSERT_TRUE(write_video_frame(*output, std::move(later)));
        }
        auto finished = finish_video_output(std::move(*output));
        ASSERT_TRUE(finished) << test::error_text(finished);
        auto entry = open_video(test::ffmpeg(), path);
        ASSERT_TRUE(entry) << test::error_text(entry);
        EXPECT_EQ(entry->probe.frame_count, 10);
        // The middle of frame 7, which repeats frame 6. Its blue is therefore 10 * 6 = 60. A frame
        // 7 of its own would have 70, which is outside the tolerance of 8.
        const auto shown = start_video_decoder(*entry, 7.5 / 15);
        ASSERT_TRUE(shown) << test::error_text(shown);
        EXPECT_NEAR(shown->pixels->at(0), 200, 6);
        EXPECT_NEAR(shown->pixels->at(2), 60, 8);
    }
}

TEST(VideoOutput, AWrongFrameEndsIt) {
    TempMediaDir folder = test::temp_dir();
    auto start = [&] {
        return *start_video_output(test::ffmpeg(), folder.path() / "a.mov", settings(VideoCodec::PngMov));
    };
    VideoOutput output = start();
    // The output was started without alpha, so this frame doesn't fit.
    EXPECT_THAT(test::error_text(write_video_frame(output, frame(0, true))),
                HasSubstr("영상 출력: 프레임 크기, 비트 수 또는 알파 불일치"));
    // After one wrong frame even a right one is refused, and so is finishing. A film with a gap
    // must not look complete.
    EXPECT_THAT(test::error_text(write_video_frame(output, frame(0))), HasSubstr("중단된 출력"));
    EXPECT_THAT(test::error_text(finish_video_output(std::move(output))), HasSubstr("중단된 출력"));
    // A new output that never got a frame is an error too, not an empty file.
    EXPECT_THAT(test::error_text(finish_video_output(start())), HasSubstr("빈 영상"));

    output = *start_mp4_output(test::ffmpeg(), folder.path() / "a.mp4",
                               settings(VideoCodec::H264, false, ColorMode::SdrLimited, Crf{20}), false);
    EXPECT_THAT(
        test::error_text(write_mp4_frame(output, frame(0, true))),
        HasSubstr("MP4에는 FrameSize { width: 64, height: 48 } 크기의 Opaque 프레임이 필요하다. 입력 "));
    EXPECT_THAT(test::error_text(write_mp4_frame(output, frame(0))), HasSubstr("중단된 MP4 출력"));

    // If an encoder dies, the error says why. A cancelled one ends at once.
    Ffmpeg stopping = test::ffmpeg();
    // The token has to be set before the output starts, since the output gets its own copy of
    // these settings.
    stopping.cancel = std::make_shared<CancelToken>();
    output = *start_video_output(stopping, folder.path() / "a.mov", settings(VideoCodec::PngMov));
    stopping.cancel->cancel();
    MediaResult<void> written;
    // Frames are written by other threads, so the first calls may still succeed after the encoder
    // was killed. The loop ends at the first error.
    for (int i = 0; i < 100 && written; ++i) written = write_video_frame(output, frame(0));
    EXPECT_THAT(test::error_text(written), HasSubstr("SIGKILL"));
    { VideoOutput dropped = std::move(output); }
    // None of the outputs above may leave a file behind, neither the refused ones nor the one that
    // was dropped unfinished.
    EXPECT_TRUE(fs::is_empty(folder.path()));
}

TEST(GifCheck, SeesWhatIsWrong) {
    using namespace std::string_literals;
    // A picture of 1 x 1 without colour tables. The control block has size 4, flags, the delay 7
    // in two bytes, a colour index and the closing 0. The picture has one piece of data with a
    // single byte. The suffix s keeps the zero bytes, at which a plain literal would be cut off.
    std::string head = "GIF89a\1\0\1\0\0\0\0"s, control = "\x21\xf9\4\0\7\0\0\0"s,
                picture = "\x2c\0\0\0\0\1\0\1\0\0\2\1x\0"s;
    struct {
        std::string file, text;
    } cases[] = {
        {head + control + picture + ";", "no error"},
        {head + control + picture, "GIF 블록"},
        {head + "x", "GIF 블록"},
        {head + picture + ";", "GIF 제어 블록"},
        {head + "\x21\xf9\3\0\7\0\0\0"s + picture + ";", "GIF 제어 블록"},
        {head + "\x21\xf9\4\0\0\0\0\0"s + picture + ";", "GIF 지연 시간"},
        {head + control + picture + control + picture + ";", "GIF 장 수 불일치"},
    };
    for (const auto& [file, text] : cases) {
        // One frame at 15 per second should last 100 / 15 = 6.67 hundredths, so the delay 7 is
        // within the allowed difference of 1. The last case has two pictures where one is
        // expected.
        EXPECT_THAT(test::error_text(check_gif(file, 1, *FpsParts::make(15, 1))), HasSubstr(text));
    }
}

TEST(VideoOutput, AnEncoderMustLeaveAFile) {
    TempMediaDir folder = test::temp_dir();
    const fs::path tool = folder.path() / "ffmpeg";
    // The script reads all frames and ends with success, but writes no file. Without cat it would
    // end at once, and writing the frame could fail first with a different error.
    test::write(tool, "#!/bin/sh\ncat >/dev/null\n");
    fs::permissions(tool, fs::perms::owner_all);
    auto output = start_video_output({tool}, folder.path() / "a.mov", settings(VideoCodec::PngMov));
    ASSERT_TRUE(output) << test::error_text(output);
    ASSERT_TRUE(write_video_frame(*output, frame(0)));
    // A successful exit alone isn't enough for finishing.
    EXPECT_THAT(test::error_text(finish_video_output(std::move(*output))), HasSubstr("파일을 남기지 않았다"));
}

}  // namespace
}  // namespace stage
