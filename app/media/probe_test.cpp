/*
 * Checks file kinds, the parser of ffmpeg's reports, the sizes of drawings and the reading of byte
 * ranges. The inputs are literal names and texts, so no media file is needed. Where many variants
 * matter, a table pairs each input with its expected result, and the input is printed on failure.
 */
#include "media/probe.h"

#include <gmock/gmock.h>

#include "base/message.h"
#include "media/byte_range.h"
#include "media/kinds.h"

namespace app {
namespace {

using stage::fill;

// Upper and lower case are equal. A name that is nothing but an ending has no kind, nor does an
// ending that isn't valid UTF-8.
TEST(Kinds, ComeFromTheEndOfTheName) {
    EXPECT_EQ(media_kind("/a/clip.MP4"), "video");
    EXPECT_EQ(media_kind("/a/photo.JPeG"), "image");
    for (const char* name : {"/a/.mp4", "/a/video", "/a/notes.txt", "/a/x.\xff"})
        EXPECT_EQ(media_kind(name), std::nullopt);
    EXPECT_EQ(media_mime_type("a.m4a"), "audio/mp4");
    EXPECT_EQ(media_mime_type("a"), "application/octet-stream");
}

// The report holds several traps: a cover picture with its own rotation before the film, a line
// that ends in "\r\n", and a second sound stream that is stereo and rotated.
TEST(Probe, ReadsWhatFfmpegReports) {
    const MediaProbe probe = parse_ffmpeg_probe_output(
        "Input #0, mov,mp4,m4a,3gp,3g2,mj2, from 'a.mp4':\n"
        "  Duration: 00:01:02.50, start: 0.000000, bitrate: 2000 kb/s\r\n"
        "  Stream #0:0: Video: png, rgba, 64x64, attached pic, 90k tbr\n"
        "      rotation of 90.00 degrees\n"
        "  Stream #0:1(und): Video: h264 (High) (avc1 / 0x31637661), yuv420p(tv, bt470bg/bt470bg/smpte170m, "
        "progressive), 1920x1080 [SAR 1:1 DAR 16:9], 1800 kb/s, 29.97 fps, 30k tbn (default)\n"
        "    Side data:\n"
        "      displaymatrix: rotation of -90.00 degrees\n"
        "  Stream #0:2: Audio: aac, 44100 Hz, mono, fltp, 69 kb/s\n"
        "  Stream #0:3: Audio: aac, 44100 Hz, stereo\n"
        "      displaymatrix: rotation of -90.00 degrees\n");
    EXPECT_EQ(probe.duration, 62.5);
    EXPECT_EQ(probe.fps, 29.97);
    // The film's 1920x1080 is swapped once. If the rotation below the last sound stream counted
    // too, the sides would be swapped back.
    EXPECT_EQ(probe.width, 1080u);
    EXPECT_EQ(probe.height, 1920u);
    EXPECT_TRUE(probe.has_video && probe.has_audio && probe.mono);
    // Three formats share the height of 1080 but differ in matrix: named, RGB, and guessed. The
    // last falls below the limit of 720 lines.
    const std::tuple<const char*, const char*, const char*> formats[] = {
        {"yuv420p10le(tv, bt2020nc/bt2020/arib-std-b67)", "1920x1080", "bt2020"},
        {"gbrp", "1920x1080", "bt601"},
        {"yuv420p", "1920x1080", "bt709"},
        {"yuv420p", "854x480", "bt601"}};
    for (const auto& [format, size, matrix] : formats) {
        EXPECT_EQ(parse_ffmpeg_probe_output(fill("Stream #0:0: Video: h264, {}, {}", format, size)).matrix,
                  matrix);
    }
    EXPECT_EQ(parse_clock_seconds(" 00:00:10.00 "), 10);
    EXPECT_EQ(parse_clock_seconds("N/A"), std::nullopt);
}

TEST(Drawings, HaveTheSizeThatBrowsersGiveThem) {
    // 100mm is 377.95 pixels, and half of that is 188.98, hence 378 by 189. 75pt is 100 pixels. A
    // width of 0 counts as missing and becomes 300.
    const std::tuple<const char*, uint32_t, uint32_t> cases[] = {
        {"<svg width='100mm' viewBox='0 0 200 100'>", 378, 189},
        {"<?xml version='1.0'?><!-- <svg width='9'> --><s:svg viewBox = \"0,0,64,32\">", 64, 32},
        {"<svg width='50%'>", 300, 150},
        {"<svg width='0' height='75pt' data-text='a>b'>", 300, 100},
        {"<svg height='+10' viewBox='0 0 20 5'>", 40, 10},
        {"<svgs width='1'><svg stroke-width='4' width='7' height='8'/>", 7, 8}};
    for (const auto& [text, width, height] : cases) {
        const auto size = svg_intrinsic_size(text);
        ASSERT_TRUE(size) << text;
        EXPECT_EQ(std::pair(size->width, size->height), std::pair(width, height)) << text;
    }
    for (const char* text : {"", "<svg", "<svg a='", "<html>", "<!--<svg>", "<!-- <svg> -->"}) {
        // An unclosed comment is not removed, so its tag is still found. It is the one text here
        // that has a size.
        const bool is_open_comment = std::string_view(text) == "<!--<svg>";
        EXPECT_EQ(svg_intrinsic_size(text).has_value(), is_open_comment) << text;
    }
}

TEST(Ranges, AreReadAsPlayersWriteThem) {
    // The file has 1000 bytes, and the end of a ByteRange is exclusive: "0-99" gives 0 to 100. An
    // unreadable start counts as 0, an unreadable end as the end of the file, and only the first
    // of several ranges is used. An unknown unit gives the whole file, not as a part.
    const std::tuple<const char*, std::optional<ByteRange>> cases[] = {
        {"bytes=0-99", ByteRange{0, 100, true}},
        {"bytes=900-", ByteRange{900, 1000, true}},
        {"bytes=-100", ByteRange{900, 1000, true}},
        {"bytes=-2000", ByteRange{0, 1000, true}},
        {"bytes=500-20000", ByteRange{500, 1000, true}},
        {"bytes=0-10,20-30", ByteRange{0, 11, true}},
        {"bytes=abc-10", ByteRange{0, 11, true}},
        {"bytes=10-abc", ByteRange{10, 1000, true}},
        {"bytes=0-18446744073709551615", ByteRange{0, 1000, true}},
        {"bytes=99999999999999999999-5", ByteRange{0, 6, true}},
        {"lines=0-10", ByteRange{0, 1000, false}},
        {"bytes=1000-", std::nullopt},
        {"bytes=18446744073709551615-", std::nullopt},
        {"bytes=7-6", std::nullopt},
        {"bytes=-0", std::nullopt},
        {"bytes=", std::nullopt}};
    for (const auto& [header, range] : cases) EXPECT_TRUE(find_byte_range(header, 1000) == range) << header;
    EXPECT_TRUE(find_byte_range(std::nullopt, 7) == (ByteRange{0, 7}));
}

}  // namespace
}  // namespace app
