/*
 * Checks how text and bytes from ffmpeg are read, and how whole files are probed. The first tests
 * need no media: they pass hand-written packet lines, descriptions and HEVC units straight to the
 * parsers, so that each odd case can be spelled out. The MediaSource tests at the end create small
 * files with ffmpeg in a temporary folder and run probe_video on them, mostly to see that the
 * right error comes back.
 */
#include <gmock/gmock.h>
#include <sys/stat.h>

#include "stage-media/source.h"
#include "stage-media/test_media.h"
#include "stage-media/video/description.h"
#include "stage-media/video/hevc_alpha.h"
#include "stage-media/video/packets.h"
#include "stage-media/video/probe.h"

namespace stage {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;

// Passes the lines through add_line in the order in which ffmpeg prints them. The size is always
// valid, so the damaged lists below must fail for another reason.
PacketList list_packets(std::initializer_list<std::string_view> lines,
                        std::string_view tick = "#tb 0: 1/90000") {
    PacketList list;
    list.add_line(tick);
    list.add_line("#dimensions 0: 64x48");
    for (std::string_view line : lines) list.add_line(line);
    return list;
}

TEST(FrameIndex, OrdersPacketsByTime) {
    // In decoding order, with one discarded packet and one without flags, which is a keyframe.
    PacketList list =
        list_packets({"0,  -3000,   6000,  3000, 10, 0x1, S=1, 1", "0, 0, 12000, 3000, 10, 0x1, F=0x0",
                      "0, 3000, 9000, 3000, 10, 0x1, F=0x0", "0, 4000, 3000, 3000, 10, 0x1, F=0x4"});
    // build_frame_index takes its own copy, so the same list can grow further down.
    FrameIndex even = *build_frame_index(list);
    EXPECT_TRUE(even.times.empty());
    EXPECT_THAT(even.keyframes, ElementsAre(0));
    // The three remaining frames start at 6000, 9000 and 12000 and last 9000 ticks together, which
    // is a tenth of a second.
    EXPECT_EQ(even.rate_num, 30u);
    EXPECT_EQ(even.rate_den, 1u);
    EXPECT_DOUBLE_EQ(even.first_time, 6000 / 90000.);

    // This frame comes 6000 ticks after the one before but lasts 3000, so the film is uneven and
    // gets a list of times. Four frames in 15000 ticks make 24 per second.
    list.add_line("0, 9000, 18000, 3000, 10, 0x1");
    FrameIndex uneven = *build_frame_index(list);
    EXPECT_THAT(uneven.times, ElementsAre(0, 3000 / 90000., 6000 / 90000., 12000 / 90000.));
    EXPECT_THAT(uneven.keyframes, ElementsAre(0, 3));
    EXPECT_EQ(uneven.rate_num, 24u);

    // The file doesn't say how long the last picture lasts.
    const FrameIndex open_end =
        *build_frame_index(list_packets({"0, 0, 0, 6000, 10, 0x1", "0, 6000, 6000, 0, 10, 0x1"}));
    // The last picture takes over the gap of 6000 ticks before it: two frames in 12000 ticks.
    EXPECT_EQ(std::pair(open_end.rate_num, open_end.rate_den), std::pair(15u, 1u));
}

// One hour of uneven frames: the exact rate doesn't fit into 32 bits.
TEST(FrameIndex, LongUnevenFilmsHaveARate) {
    PacketList list = list_packets({});
    // Odd frames come one tick late, so the gaps are 3004 and 3002 ticks by turns.
    for (int64_t i = 0; i < 107999; ++i) list.packets.push_back({i * 3003 + i % 2, 3001, i % 30 == 0});
    FrameIndex index = *build_frame_index(list);
    // The last frame lasts 3001 ticks instead of 3003, which changes the average rate by about
    // 2e-7.
    EXPECT_NEAR(double(index.rate_num) / index.rate_den, 90000 / 3003., 1e-6);
}

TEST(FrameIndex, RefusesDamage) {
    std::string_view good = "0, 0, 0, 3000, 10, 0x1";
    // In this order: no packets, a tick divided by 0, two frames at the same time, a single frame
    // without a length, a time that isn't a number, and the lowest 64-bit number, which means that
    // the time is missing.
    PacketList damaged[] = {
        list_packets({}),
        list_packets({good}, "#tb 0: 1/0"),
        list_packets({good, good}),
        list_packets({"0, 0, 0, 0, 10, 0x1"}),
        list_packets({good, "0, 3000, NOPTS, 3000, 10, 0x1"}),
        list_packets({"0, 0, -9223372036854775808, 9223372036854775807, 1", "0,1,9223372036854775807,9,1"},
                     "#tb 0: 4294967295/1"),
    };
    for (const PacketList& list : damaged) {
        EXPECT_THAT(test::error_text(build_frame_index(list)),
                    HasSubstr("크기 또는 표시 시각을 확인할 수 없다"));
    }
}

// Surrounds the line under test with text that must not be mistaken for it: a file name that
// contains "Audio:", a cover picture as the first video stream, and the sound of the output. The
// line itself ends with a carriage return.
InputDescription describe(const std::string& stream_line, const std::string& below = "") {
    return *read_input_description(
        "Input #0, matroska,webm, from 'Audio: x':\n  Duration: 00:00:01.00, start: -0.007000, bitrate: 1 "
        "kb/s\n"
        "  Stream #0:0: Video: png, rgba(pc), 9x9 (attached pic)\n  Stream #0:1(und): Video: " +
        stream_line + "\r\n" + below + "Output #0, x\n  Stream #0:0: Audio: aac\n");
}

TEST(InputDescription, ReadsTheVideoLine) {
    InputDescription plain = describe("h264 (High) (avc1 / 0x31637661), yuv420p(progressive), 64x48");
    EXPECT_EQ(plain.format, "matroska,webm");
    EXPECT_EQ(plain.start, -0.007);
    EXPECT_EQ(plain.codec, "h264");
    EXPECT_EQ(plain.pixel_format, "yuv420p");
    // Neither the file name nor the output section may count as sound.
    EXPECT_FALSE(plain.has_alpha || plain.has_sound() || plain.color_matrix || plain.transfer ||
                 plain.color_range);

    // The brackets hold the range, then matrix, primaries and transfer, then the order of the
    // fields. "top first" means interlaced.
    InputDescription hdr = describe("hevc, yuv420p10le(tv, bt2020nc/bt2020/smpte2084, top first), 64x48");
    EXPECT_EQ(hdr.color_range, "tv");
    EXPECT_EQ(hdr.color_matrix, "bt2020nc");
    EXPECT_EQ(hdr.transfer, "smpte2084");
    EXPECT_FALSE(hdr.progressive);
    // Only the first of the three names is the colour matrix.
    EXPECT_EQ(describe("vp9, yuv420p(tv, unknown/bt709/bt709)").color_matrix, std::nullopt);

    for (std::string_view format : {"yuva420p", "rgba", "rgba64le", "ya8"}) {
        EXPECT_TRUE(describe(fill("x, {}(pc, gbr/unknown/unknown)", format)).has_alpha) << format;
    }
    // VP9 keeps its alpha apart from the main picture, so the pixel format doesn't show it and
    // only the tag does. A value of 0 means none.
    EXPECT_TRUE(describe("vp9, yuv420p", "    Metadata:\n      ALPHA_MODE      : 1\n").has_alpha);
    EXPECT_FALSE(describe("vp9, yuv420p", "    Metadata:\n      alpha_mode      : 0\n").has_alpha);

    // The sign is reversed: -90 in the text becomes a rotation of 90.
    EXPECT_EQ(describe("x, y", "      displaymatrix: rotation of -90.00 degrees\n").rotation, 90);
    EXPECT_EQ(describe("x, y", "      displaymatrix: rotation of 0.00 degrees\n").rotation, 0);
    auto askew =
        read_input_description("Stream #0:0: Video: x, y\n displaymatrix: rotation of 45.00 degrees");
    EXPECT_THAT(test::error_text(askew), HasSubstr("회전 45°"));
}

TEST(InputDescription, QuotesAndTraces) {
    // Keeps the last three lines and drops the line break at the end.
    EXPECT_EQ(last_error_lines("a\nb\nc\nd\n"), "b\nc\nd");
    EXPECT_EQ(last_error_lines("b\nc"), "b\nc");
    EXPECT_EQ(last_error_lines(""), "");
    // Value 1 yields no transfer, while 18 yields the name that ffmpeg uses for HLG.
    EXPECT_EQ(transfer_of_trace("x\n[t] 16   transfer_characteristics   00000001 = 1\n"), std::nullopt);
    EXPECT_EQ(transfer_of_trace("[t] 9   transfer_characteristics   00010010 = 18\n"), "arib-std-b67");
}

// The stream may arrive in pieces of any size. Checks which units are kept for the alpha.
TEST(NalUnits, BecomeTheStreamOfTheAlphaLayer) {
    // Holds six units. The headers 40 01, 42 01 and 26 01 belong to layer 0, 40 09 and 42 09 to
    // layer 1, and 26 11 to layer 2. Some start codes have an extra zero in front, and some units
    // have zeros behind them.
    std::vector<uint8_t> stream = {0, 0, 0, 1, 0x40, 1, 7, 0, 0, 0, 1, 0x42, 1,    8, 0, 0, 1, 0x40, 9, 5, 0,
                                   0, 0, 0, 1, 0x42, 9, 6, 0, 0, 0, 1, 0x26, 0x11, 3, 0, 0, 1, 0x26, 1, 2};
    // Left over are the video parameters of layer 0 and both units of layer 1, whose second header
    // byte changes from 9 to 1.
    std::vector<uint8_t> expected = {0, 0, 0, 1, 0x40, 1, 7, 0, 0, 0, 1, 0x40, 1, 5, 0, 0, 0, 1, 0x42, 1, 6};
    // Small pieces split start codes and headers between calls; 100 passes the whole stream at
    // once.
    for (size_t piece : {1u, 2u, 5u, 100u}) {
        std::vector<uint8_t> out;
        auto keep = [&](NalUnit unit) {
            std::vector<uint8_t> bytes = rewrite_alpha_unit(unit, 1);
            out.insert(out.end(), bytes.begin(), bytes.end());
            return true;
        };
        NalSplitter splitter;
        for (size_t at = 0; at < stream.size(); at += piece) {
            EXPECT_TRUE(
                splitter.feed(std::span(stream).subspan(at, std::min(piece, stream.size() - at)), keep));
        }
        EXPECT_TRUE(splitter.finish(keep));
        EXPECT_EQ(out, expected) << piece;
    }
    // The highest bit of the layer is the lowest bit of the first byte, so 27 must become 26.
    std::vector<uint8_t> high = {0x27, 1, 9};  // layer 32
    EXPECT_THAT(rewrite_alpha_unit({high}, 32), ElementsAre(0, 0, 0, 1, 0x26, 1, 9));
    // Without its trailing zeros, the unit is the single byte 40, too short for a header.
    std::vector<uint8_t> cut = {0, 0, 1, 0x40, 0, 0, 0, 1};
    EXPECT_FALSE(NalSplitter().feed(cut, [](NalUnit) { return true; }));
}

// No file may make ffmpeg open another one, not even while we find out what it is.
TEST(MediaSource, RefusesWhatNamesOtherFiles) {
    TempMediaDir folder = test::temp_dir();
    // The file that the lists name exists and can be played, so a refusal can't be due to a
    // missing file.
    test::make(folder, "secret.ts", "-f lavfi -i testsrc2=s=64x48:r=25:d=1 -c:v libx264 -c:a aac");
    const std::string playlist = "#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\nsecret.ts\n#EXT-X-ENDLIST\n";
    using namespace std::string_literals;
    // An HLS playlist, the same one behind an ID3 tag, a script for ffmpeg's concat format, and a
    // DASH manifest.
    const std::string lists[] = {
        playlist, "ID3\4\0\0\0\0\0\0"s + playlist, "ffconcat version 1.0\nfile 'secret.ts'\n",
        "<?xml version='1.0'?>\n<MPD profiles='urn:mpeg:dash:profile:isoff-live:2011'>"};
    // The name promises an MP4, so only the content can give the list away.
    const fs::path path = folder.path() / "film.mp4";
    for (const std::string& list : lists) {
        test::write(path, list);
        EXPECT_THAT(test::error_text(probe_video(test::ffmpeg(), path)),
                    HasSubstr("다른 파일을 가리키는 목록"));
    }
    test::make(folder, "a001.png", "-f lavfi -i color=s=64x48 -frames:v 1");
    // This file exists, but ffmpeg would take its name as a pattern and open a001.png instead.
    test::write(folder.path() / "a%03d.png", "x");
    EXPECT_THAT(test::error_text(probe_video(test::ffmpeg(), folder.path() / "a%03d.png")),
                HasSubstr("목록"));
    // A percent sign that isn't part of a number pattern must not be refused.
    test::make(folder, "50%discount.mp4", "-i " + (folder.path() / "secret.ts").native());
    EXPECT_TRUE(probe_video(test::ffmpeg(), folder.path() / "50%discount.mp4"));

    EXPECT_THAT(test::error_text(probe_video(test::ffmpeg(), folder.path() / "no")),
                HasSubstr("파일을 찾을 수 없다"));
    // Reading from a pipe that nobody writes to would wait forever.
    ASSERT_EQ(mkfifo((folder.path() / "pipe").c_str(), 0600), 0);
    EXPECT_THAT(test::error_text(probe_video(test::ffmpeg(), folder.path() / "pipe")),
                HasSubstr("파일을 찾을 수 없다"));
}

TEST(MediaSource, DamagedFilesSaySo) {
    TempMediaDir folder = test::temp_dir();
    std::string film = "-f lavfi -i testsrc2=s=64x48:r=25:d=2 -c:v libx264 -g 10 ";
    std::string whole = test::read(test::make(folder, "a.mp4", film));
    // ffmpeg normally writes the index of an MP4 at the end, so the first half lacks it.
    test::write(folder.path() / "cut.mp4", std::string_view(whole).substr(0, whole.size() / 2));
    EXPECT_THAT(test::error_text(probe_video(test::ffmpeg(), folder.path() / "cut.mp4")),
                HasSubstr("영상 트랙이 없거나 파일이 손상됐을 수 있다"));
    std::string stream = test::read(test::make(folder, "a.ts", film));
    // In the second copy the times start over, so decode times jump back in the middle of the
    // file.
    test::write(folder.path() / "spliced.ts", stream + stream);
    EXPECT_THAT(test::error_text(probe_video(test::ffmpeg(), folder.path() / "spliced.ts")),
                HasSubstr("TS 패킷"));
}

}  // namespace
}  // namespace stage
