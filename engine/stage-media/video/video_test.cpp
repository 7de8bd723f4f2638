/*
 * Makes small films with ffmpeg, in places patching their bytes by hand, opens them with
 * open_video and compares what start_video_decoder returns with pictures known beforehand. The
 * films carry their own answer: a grey that encodes the frame number, a half-transparent red, or a
 * test picture that ffmpeg's scaler converts as a reference. An opened entry holds the probe and
 * remembers where its decoder stands, so the order in which a test asks for times matters, and
 * several tests ask for an early time after a late one. Refusals are compared as text, so
 * rewording such a message breaks a test.
 */
#include <gmock/gmock.h>

#include <array>
#include <cmath>
#include <random>
#include <set>
#include <utility>

#include "stage-media/test_media.h"
#include "stage-media/video/convert.h"
#include "stage-media/video/decoder.h"
#include "stage-media/video/description.h"
#include "stage-media/video/entry.h"
#include "stage-media/video/nal.h"
#include "stage-media/video/packets.h"

namespace stage {
namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;
using testing::StartsWith;

// Each frame is a grey that shows its number: 30 + 5 n.
std::string numbered(const std::string& size, int frames, int rate = 25) {
    // The filter sets the brightness directly in limited range, where white is 235. Frame 39 gets
    // 225, and 41 would be the last number that fits. The blank at the end lets callers append
    // encoder options.
    return fill("-f lavfi -i color=s={}:r={},trim=end_frame={},format=yuv420p,geq=lum=30+5*N:cb=128:cr=128 ",
                size, rate, frames);
}

// Reads green at the centre pixel and undoes the expansion from limited to full range. Frame 10
// has brightness 80, which decodes to about 75; 16 + 75 * 219 / 255 is 80.4, and (80.4 - 30) / 5
// rounds to 10. Compression may shift the brightness by almost 2.5 before the number comes out
// wrong.
int number_of(const DecodedFrame& frame) {
    const uint8_t* p = frame.pixels->data() + (size_t(frame.height) / 2 * frame.width + frame.width / 2) * 4;
    double brightness = 16 + p[1] * 219 / 255.;
    return int(std::lround((brightness - 30) / 5));
}

// One film and what the probe must say about it. The sizes are those shown, not those stored, and
// an even film is one for which the probe lists no times.
struct Film {
    std::string name, arguments;
    uint32_t width = 64, height = 48;
    bool even = true;
    int drops = 0;  // if set, all frames whose number is a multiple of it are missing
};

// Asks for every frame of each film in several orders and checks the number twice: as the decoder
// reports it and as the picture shows it. A decoder that merely miscounts would pass the first
// check alone.
TEST(Video, GivesThePictureOfATime) {
    // Three B-frames in a row make the order of storage differ from the order of showing, and a
    // keyframe at least every 12 frames gives a film of 40 several places where decoding can
    // start.
    std::string x264 = "-c:v libx264 -g 12 -bf 3 -x264-params b-adapt=0 ";
    Film films[] = {
        {"b-frames.mp4", numbered("64x48", 40) + x264},
        {"open.mkv", numbered("64x48", 40) + x264 + "-x264-params open-gop=1"},
        {"late.mkv", numbered("64x48", 40) + x264 + "-output_ts_offset 10"},
        {"late.ts", numbered("64x48", 40) + x264 + "-output_ts_offset 3"},
        // These formats don't store when each frame is shown.
        {"old.avi", numbered("64x48", 40) + "-c:v mpeg4 -g 12 -bf 2 -q:v 1"},
        {"old.mpg", numbered("64x48", 40) + "-c:v mpeg2video -g 12 -bf 2 -q:v 1"},
        {"h264.avi", numbered("64x48", 40) + x264},
        {"odd.webm",
         numbered("64x48", 40) + "-vf scale=63:47 -c:v libvpx-vp9 -g 12 -cpu-used 8 -lag-in-frames 0", 63,
         47},
        {"camera.mov", numbered("64x48", 40) + x264 + "-vf setsar=4/3", 85},
        {"fields.mkv", numbered("64x48", 40) + x264 + "-flags +ildct+ilme -vf setfield=tff"},
        {"hevc.mov", numbered("64x64", 40) + "-c:v libx265 -x265-params log-level=none:keyint=12 -tag:v hvc1",
         64, 64},
        {"uneven.mp4", numbered("64x48", 40) + x264 + "-vf select=mod(n\\,3) -vsync vfr", 64, 48, false, 3},
        {"rate.mp4", numbered("64x48", 40, 24000) + x264 + "-vf setpts=N*1001/24000/TB -r 24000/1001", 64,
         48},
    };
    // All films are written to this one folder, so their names must differ.
    TempMediaDir folder = test::temp_dir();
    test::each_at_once(films, [&](const Film& film) {
        SCOPED_TRACE(film.name);
        auto entry = open_video(test::ffmpeg(), test::make(folder, film.name, film.arguments));
        ASSERT_TRUE(entry) << test::error_text(entry);
        const VideoProbe& probe = entry->probe;
        // For camera.mov the shown width differs from the stored one: 64 columns of 4:3 pixels are
        // 85.3 square pixels wide, hence 85.
        EXPECT_EQ(probe.width, film.width);
        EXPECT_EQ(probe.height, film.height);
        EXPECT_EQ(probe.times.empty(), film.even || film.name == "odd.webm");
        // Translates a position in the film into the number painted on the picture. With every
        // third frame missing, numbers 1, 2, 4, 5, 7, 8 remain, so position 5 gives 5 / 2 * 3 + 1
        // + 1 = 8.
        auto expected = [&](int n) { return film.drops ? n / 2 * 3 + 1 + n % 2 : n; };
        // For h264.avi the probe is expected to list at most one keyframe, yet the loop below
        // demands exact frames from that film too.
        EXPECT_EQ(probe.keyframes.size() > 1, film.name != "h264.avi");

        // The requests run forwards, then backwards, then in steps of six, then at random places.
        // The fixed seed repeats the same places on each run, so a failure can be reproduced.
        std::vector<int> wanted;
        int count = int(probe.frame_count);
        for (int n = 0; n < count; ++n) wanted.push_back(n);
        for (int n = count - 1; n >= 0; --n) wanted.push_back(n);
        for (int n = 0; n < count; n += 6) wanted.push_back(n);
        std::mt19937 random(1);
        for (int i = 0; i < 6; ++i) wanted.push_back(int(random() % unsigned(count)));
        for (int n : wanted) {
            double begin = probe.time_of(uint64_t(n)), end = probe.time_of(uint64_t(n) + 1);
            // Asks late within the frame's time, because a frame stays until the next one begins.
            // At 25 frames per second frame 10 lasts from 0.4 to 0.44; the request for 0.428 must
            // still give 10, where rounding to the nearest frame would give 11.
            auto frame = start_video_decoder(*entry, begin + (end - begin) * 0.7);
            ASSERT_TRUE(frame) << test::error_text(frame);
            ASSERT_EQ(frame->number, uint64_t(n));
            ASSERT_EQ(number_of(*frame), expected(n)) << n;
        }
        // Half a microsecond beyond either end is accepted as a rounding error and yields a frame.
        // A millisecond past the end, half a second before the start, and NaN are refused.
        EXPECT_TRUE(start_video_decoder(*entry, probe.duration + 5e-7));
        EXPECT_EQ(start_video_decoder(*entry, -5e-7)->number, 0u);
        EXPECT_THAT(test::error_text(start_video_decoder(*entry, -0.5)),
                    HasSubstr("영상 범위 밖의 시각 -0.5초"));
        EXPECT_FALSE(start_video_decoder(*entry, probe.duration + 0.001));
        EXPECT_FALSE(start_video_decoder(*entry, NAN));
    });
}

// Matroska stores times only to the millisecond.
TEST(Video, EachFrameOfAMatroskaFilmIsShown) {
    TempMediaDir folder = test::temp_dir();
    auto entry = open_video(test::ffmpeg(), test::make(folder, "a.mkv", numbered("64x48", 40, 30)));
    ASSERT_TRUE(entry) << test::error_text(entry);
    // Frame 2 begins at 66.67 ms but is stored as 67 ms. A plain comparison would find the request
    // slightly too early and return frame 1, so frame_at has to allow for the precision of the
    // stored times.
    for (int n = 0; n < 40; ++n) EXPECT_EQ(frame_at(entry->probe, n / 30.), uint64_t(n)) << n;

    // Other formats count whole frames and leave some out. No frame may be shown too early.
    VideoProbe coarse;
    // Here frame 1 covers two ticks, from 1/15 to 3/15. A request half a tick before a frame, at
    // 1/30 or 5/30, must still give the earlier one; only 2/30 and 6/30 reach the next.
    coarse.tick = 1. / 15;
    coarse.times = {0, 1. / 15, 3. / 15};
    for (const auto& [time, frame] : {std::pair(1. / 30, 0u), {2. / 30, 1u}, {5. / 30, 1u}, {6. / 30, 2u}})
        EXPECT_EQ(frame_at(coarse, time), frame) << time;
}

// Returns the largest difference between two pictures.
int difference(std::span<const uint8_t> a, std::string_view b) {
    // Pictures of different size can't be compared byte by byte. 999 is more than two bytes can
    // differ, so every limit used here fails.
    if (a.size() != b.size()) return 999;
    int largest = 0;
    // The second picture comes as char, which may be signed, so its bytes are cast before the
    // subtraction; otherwise 255 could count as -1.
    for (size_t i = 0; i < a.size(); ++i) largest = std::max(largest, std::abs(int(a[i]) - uint8_t(b[i])));
    return largest;
}

// Returns frame n as converted by ffmpeg's most accurate scaler.
std::string scaled_by_ffmpeg(const fs::path& path, std::string_view matrix, int frame) {
    // Output starts at the wanted frame and stops after one. Going through rgb24 drops any alpha,
    // so the final rgba is opaque.
    return test::run(
        fill("-i {} -vf trim=start_frame={},scale=in_color_matrix={}:out_range=pc:flags=bicubic+accurate_rnd+"
             "full_chroma_int,format=rgb24,format=rgba -frames:v 1 -f rawvideo pipe:1",
             path.native(), frame, matrix));
}

// Our own conversion must match ffmpeg's most accurate scaler.
TEST(Video, ConvertsPlainVideoAsTheScalerDoes) {
    struct Case {
        std::string name, arguments, matrix;
    } cases[] = {
        {"small.mkv", "-vf scale=322:240 -pix_fmt yuv420p", "bt601"},
        {"odd.mkv", "-vf scale=321:241,transpose -pix_fmt yuv420p", "bt601"},
        {"full.mkv", "-vf scale=out_range=pc -pix_fmt yuvj420p", "bt601"},
        {"wide.mkv", "-vf scale=1280:66,setsar=1 -pix_fmt yuv420p", "bt709"},
        {"tagged.mkv", "-pix_fmt yuv420p -colorspace bt2020nc -color_primaries bt2020 -color_trc bt709",
         "bt2020"},
        {"old.mkv", "-pix_fmt yuv420p -colorspace smpte240m", "smpte240m"},
    };
    TempMediaDir folder = test::temp_dir();
    test::each_at_once(cases, [&](const Case& c) {
        const auto& [name, arguments, matrix] = c;
        SCOPED_TRACE(name);
        fs::path path =
            test::make(folder, name, "-f lavfi -i testsrc2=s=320x240:r=5:d=1 -c:v ffv1 " + arguments);
        auto entry = open_video(test::ffmpeg(), path);
        ASSERT_TRUE(entry) << test::error_text(entry);
        // The first cases carry no matrix in their arguments, so the choice must follow from the
        // picture: bt601 for the small ones, bt709 for the one 1280 wide. The last two name their
        // matrix, and that must win.
        EXPECT_EQ(*choose_color_matrix(entry->probe), matrix);
        // Only the film with odd sides may be planned as Rgba8. The others must arrive in another
        // raw format, or the comparison below would not test our own conversion.
        EXPECT_EQ(plan_decoder(*entry, 0)->format == RawFormat::Rgba8, name == "odd.mkv");
        // At 5 frames per second 0.4 s is the start of frame 2, the one requested from ffmpeg
        // below. A difference of 1 is left for rounding.
        auto frame = start_video_decoder(*entry, 0.4);
        EXPECT_LE(difference(*frame->pixels, scaled_by_ffmpeg(path, matrix, 2)), 1);
    });
}

// Phones store how they were held as a matrix in the track's header.
std::string turned_track(std::string file, int angle) {
    // The header stores these factors as big-endian 16.16 fixed point: 1 becomes the bytes 00 01
    // 00 00, and -1 becomes ff ff 00 00.
    const auto number = [](int value) { return std::string{char(value >> 8), char(value), 0, 0}; };
    const int cosine = angle == 180 ? -1 : 0, sine = angle == 90 ? 1 : angle == 270 ? -1 : 0;
    const std::string none(4, '\0');
    // The matrix begins 44 bytes after the start of the box's type when the header uses 32-bit
    // times. The 20 bytes replaced are its first five numbers. The length stays the same, so all
    // sizes and offsets in the file remain valid.
    return file.replace(file.find("tkhd") + 44, 20,
                        number(cosine) + number(sine) + none + number(-sine) + number(cosine));
}

// Encodes one film and only edits its header for each angle, so all three contain the same coded
// pictures. ffmpeg turns its input by the same matrix before filtering, which makes its output an
// upright reference.
TEST(Video, TurnsPicturesUpright) {
    TempMediaDir folder = test::temp_dir();
    fs::path lying =
        test::make(folder, "lying.mp4", "-f lavfi -i testsrc2=s=128x64:r=5:d=1 -c:v libx264 -qp 5");
    test::each_at_once(std::array{90, 180, 270}, [&](int angle) {
        std::string name = fill("{}.mp4", angle);
        fs::path path = folder.path() / name;
        test::write(path, turned_track(test::read(lying), angle));
        auto entry = open_video(test::ffmpeg(), path);
        ASSERT_TRUE(entry) << test::error_text(entry);
        EXPECT_EQ(entry->probe.rotation, angle);
        EXPECT_EQ(entry->probe.width, angle == 180 ? 128 : 64);
        EXPECT_LE(difference(*start_video_decoder(*entry, 0)->pixels, scaled_by_ffmpeg(path, "bt601", 0)), 1);
    });
}

// The left half is half-transparent red, the right half is fully transparent. 8-bit straight RGBA.
const std::string alpha_source =
    "-f lavfi -i color=red@0.5:s=64x32:r=5:d=1,format=rgba,geq=r=255:g=0:b=0:a=if(lt(X\\,32)\\,128\\,0) ";

// Checks one pixel in row 10. A negative expected value means that the channel isn't checked.
void expect_pixel(const DecodedFrame& frame, size_t x, std::array<int, 4> expected, int tolerance) {
    for (size_t c = 0; c < 4; ++c) {
        if (expected[c] < 0) continue;
        EXPECT_NEAR((*frame.pixels)[(frame.width * 10 + x) * 4 + c], expected[c], tolerance) << x << " " << c;
    }
}

TEST(Video, KeepsTheAlpha) {
    TempMediaDir folder = test::temp_dir();
    // The first word is the file name; the rest, including its leading blank, is appended to the
    // arguments.
    const std::string encoders[] = {"vp9.webm -c:v libvpx-vp9 -pix_fmt yuva420p",
                                    "vp8.webm -c:v libvpx -auto-alt-ref 0 -pix_fmt yuva420p",
                                    "prores.mov -c:v prores_ks -profile:v 4 -pix_fmt yuva444p10le",
                                    "png.mov -c:v png"};
    test::each_at_once(encoders, [&](const std::string& encoder) {
        SCOPED_TRACE(encoder);
        size_t blank = encoder.find(' ');
        fs::path path = test::make(folder, encoder.substr(0, blank), alpha_source + encoder.substr(blank));
        auto entry = open_video(test::ffmpeg(), path);
        ASSERT_TRUE(entry) << test::error_text(entry);
        EXPECT_TRUE(entry->probe.has_alpha);
        auto frame = start_video_decoder(*entry, 0.5);
        ASSERT_TRUE(frame) << test::error_text(frame);
        // The colour must come out straight: red stays 255 beside an alpha of 128, while
        // premultiplied red would be 128.
        expect_pixel(*frame, 10, {255, 0, 0, 128}, 6);
        // Column 50 lies in the transparent right half, which begins at 32. Its colour is
        // invisible and therefore not checked.
        EXPECT_NEAR((*frame->pixels)[(64 * 10 + 50) * 4 + 3], 0, 3);
    });
}

// Puts the lowest byte first: 200000 is 0x30d40 and becomes 40 0d 03 00.
std::string little_endian(uint64_t value, int bytes = 4) {
    std::string out;
    for (int i = 0; i < bytes; ++i) out += char(value >> 8 * i);
    return out;
}
// RIFF chunks start at even offsets. Odd data gets a padding byte that the size doesn't count: 5
// bytes are written as size 5 followed by 6 bytes.
std::string chunk(std::string name, const std::string& data) {
    return name + little_endian(data.size()) + data + std::string(data.size() % 2, '\0');
}

// Makes the simplest file that contains complete packets.
std::string make_avi(const std::vector<std::string>& packets) {
    auto numbers = [](std::initializer_list<uint32_t> values) {
        std::string out;
        for (uint32_t value : values) out += little_endian(value);
        return out;
    };
    // Packs two 16-bit sides of 64 into one number, stored as 40 00 40 00.
    uint32_t count = uint32_t(packets.size()), side = 64 << 16 | 64;
    std::string movie;
    for (const std::string& packet : packets) movie += chunk("00dc", packet);
    // The interval of 200000 microseconds here and the rate of 5 in the stream's header both
    // describe 5 frames per second, the rate at which the layers are encoded. They must be changed
    // together.
    std::string head = chunk("avih", numbers({200000, 0, 0, 16, count, 0, 1, 0, 64, 64, 0, 0, 0, 0}));
    std::string stream =
        chunk("strh", "vidsHEVC" + numbers({0, 0, 0, 1, 5, 0, count, 100000, 0, 0, 0, side}));
    stream += chunk("strf", numbers({40, 64, 64, 24 << 16 | 1}) + "HEVC" + numbers({12288, 0, 0, 0, 0}));
    return chunk("RIFF", "AVI " + chunk("LIST", "hdrl" + head + chunk("LIST", "strl" + stream)) +
                             chunk("LIST", "movi" + movie));
}

// Makes an HEVC film with the alpha as a second layer, by interleaving two streams. In frame n, colour and
// alpha both have the brightness 30 + 10 n.
fs::path make_layered_hevc(const TempMediaDir& folder, uint8_t alpha_use) {
    std::string stream = test::run(
        "-f lavfi -i color=s=64x64:r=5:d=2,format=yuv420p,geq=lum=30+10*N:cb=128:cr=128 -f hevc -c:v libx265 "
        "-x265-params log-level=none:keyint=4:bframes=0:info=0 pipe:1");
    // The last packet is the one being filled. Each picture unit closes it and opens the next,
    // which relies on the encoder writing one unit per picture. The empty packet left after the
    // last picture is removed below.
    std::vector<std::string> packets(1);
    NalSplitter splitter;
    auto weave = [&](NalUnit unit) {
        std::string text("\0\0\0\1", 4);
        text.append(unit.bytes.begin(), unit.bytes.end());
        std::string alpha = text;
        // The layer's number begins in the upper five bits of the second header byte, after the
        // 4-byte start code. Setting bit 3 turns layer 0 into layer 1.
        alpha[5] = char(alpha[5] | 1 << 3);
        constexpr int video_parameters = 32;
        bool picture = unit.type() < video_parameters;
        // The unit that states how the alpha is used must precede the first picture and is written
        // once, while the first packet is still open.
        if (picture && packets.size() == 1) {
            packets[0] +=
                std::string("\0\0\0\1\x4e\1\xa5\4", 8) + char(alpha_use) + std::string("\0\x7f\x90\x80", 4);
        }
        // Both layers use the same parameter numbers here. The colour must use those that come last.
        if (picture) {
            packets.back() += text + alpha;
            packets.emplace_back();
        } else {
            packets.back() += unit.type() == video_parameters ? text : alpha + text;
        }
        return true;
    };
    EXPECT_TRUE(splitter.feed({reinterpret_cast<const uint8_t*>(stream.data()), stream.size()}, weave));
    // A unit ends where the next start code begins, so the last one is complete only once the
    // stream is known to end. This must happen before the surplus packet is removed.
    EXPECT_TRUE(splitter.finish(weave));
    packets.pop_back();
    test::write(folder.path() / "layered.avi", make_avi(packets));
    return test::make(folder, "layered.mov",
                      "-i " + (folder.path() / "layered.avi").native() + " -c copy -tag:v hvc1");
}

TEST(Video, MergesTheAlphaLayerOfHevc) {
    TempMediaDir folder = test::temp_dir();
    for (bool premultiplied : {false, true}) {
        auto entry = open_video(test::ffmpeg(), make_layered_hevc(folder, premultiplied ? 16 : 0));
        ASSERT_TRUE(entry) << test::error_text(entry);
        EXPECT_EQ(entry->probe.alpha_kind, premultiplied ? AlphaKind::Premultiplied : AlphaKind::Straight);
        std::set<int> alphas;
        // These times fall into frames 7, 0 and 4, so the decoder has to jump back and then ahead
        // with both layers in step.
        for (double time : {1.5, 0.1, 0.9}) {
            auto frame = start_video_decoder(*entry, time);
            ASSERT_TRUE(frame) << test::error_text(frame);
            // Alpha is taken over as stored, while colour is expanded from limited range. Frame 7
            // has brightness 100: alpha 100, colour 84 * 255 / 219 = 97. If that was
            // premultiplied, dividing by alpha gives 97 * 255 / 100 = 247. In frame 0 alpha is
            // only 30, so a rounding error grows 8.5 times, hence the wider tolerance.
            int alpha = frame->pixels->at(3), color = (alpha - 16) * 255 / 219;
            expect_pixel(*frame, 10, {premultiplied ? color * 255 / alpha : color, -1, -1, alpha},
                         premultiplied ? 8 : 2);
            alphas.insert(alpha);
        }
        EXPECT_EQ(alphas.size(), 3u);
    }
    auto refused = open_video(test::ffmpeg(), make_layered_hevc(folder, 3));
    EXPECT_THAT(test::error_text(refused), HasSubstr("지원하지 않는 HEVC 보조 레이어 또는 잘린 NAL"));
}

// Grey at 100 candela per square metre is 0.508 in the perceptual quantizer, and must become half brightness.
TEST(Video, TonesHdrDown) {
    TempMediaDir folder = test::temp_dir();
    // ffmpeg 5 uses the output's options, ffmpeg 7 the properties of the frames.
    auto open = [&](std::string name, std::string space) {
        const std::string source =
            "-f lavfi -i color=black:s=64x64:r=5:d=1,format=yuv420p10le,geq=lum=64+876*0.508:cb=512:cr=512,"
            "setparams=color_primaries=bt2020:color_trc=smpte2084:colorspace={} -c:v libx265 -x265-params "
            "log-level=none -color_primaries bt2020 -color_trc smpte2084 -colorspace {}";
        // The namespace is needed: with three strings as arguments, lookup would also consider
        // std::fill.
        return open_video(test::ffmpeg(), test::make(folder, name, stage::fill(source, space, space)));
    };
    auto entry = open("hdr.mp4", "bt2020nc");
    ASSERT_TRUE(entry) << test::error_text(entry);
    EXPECT_EQ(entry->probe.transfer, "smpte2084");
    // Half of the linear brightness is 0.735 in sRGB, which is 188 of 255.
    expect_pixel(*start_video_decoder(*entry, 0), 10, {188, 188, 188, 255}, 2);
    EXPECT_THAT(test::error_text(open("odd.mp4", "bt709")), HasSubstr("HDR은 불투명 BT.2020"));

    std::vector<uint8_t> white(8, 255), out(4);
    hdr_to_rgba(white, "arib-std-b67", out);  // ten times as bright
    // Both expected values fit x / (1 + x), with x in units of 100 candela: 1 gives 0.5, and 10
    // gives 0.909, which is 244 in sRGB.
    EXPECT_NEAR(out[0], 244, 1);
}

// A film whose file breaks off plays up to there, and then keeps its last picture.
TEST(Video, MayBreakOff) {
    const TempMediaDir folder = test::temp_dir();
    const std::string x264 = "-c:v libx264 -g 12 -bf 2 ";
    // MP4 and MOV normally end with their index, which the cut would remove. With faststart it
    // comes first and survives.
    const std::pair<std::string, std::string> films[] = {{"a.mkv", x264},
                                                         {"a.webm", "-c:v libvpx-vp9 -g 12 -cpu-used 8"},
                                                         {"a.avi", "-c:v mpeg4 -g 12"},
                                                         {"a.mp4", x264 + "-movflags +faststart"},
                                                         {"a.mov", "-c:v mjpeg -movflags +faststart"}};
    test::each_at_once(films, [&](const auto& film) {
        const std::string whole = test::read(
            test::make(folder, film.first, numbered("640x480", 40) + film.second + " -vf noise=alls=9"));
        for (const bool damaged : {false, true}) {
            SCOPED_TRACE(film.first + (damaged ? " damaged" : " cut off"));
            std::string bytes = damaged ? whole : whole.substr(0, whole.size() / 2);
            // Overwrites a twentieth of the file from its middle on with a fixed pattern, so the
            // container's start and end stay intact and each run damages the same bytes.
            if (damaged)
                for (size_t i = 0; i < bytes.size() / 20; ++i)
                    bytes[bytes.size() / 2 + i] = char(i * 7919 >> 3);
            const fs::path file = folder.path() / ((damaged ? "damaged-" : "half-") + film.first);
            test::write(file, bytes);
            auto video = open_video(test::ffmpeg(), file);
            ASSERT_TRUE(video) << test::error_text(video);
            for (const double time : {0.0, 0.4, 0.8, 1.2, 1.5, 1.58, 0.1}) {
                // A broken film may be probed as shorter than 1.6 s, and times past its duration
                // are refused, so the request is limited to it. Only the presence of a picture is
                // checked, not which one.
                const auto frame = start_video_decoder(*video, std::min(time, video->probe.duration));
                ASSERT_TRUE(frame) << time << test::error_text(frame);
            }
        }
    });
}

// If two layers show different times of one video, they must not take the decoder from each other.
TEST(Video, IsReadAtSeveralPlaces) {
    TempMediaDir folder = test::temp_dir();
    auto first = open_video(test::ffmpeg(), test::make(folder, "film.mp4", numbered("64x48", 40)), 0);
    ASSERT_TRUE(first) << test::error_text(first);
    // The second entry shows the same film but has a decoder of its own. Nothing runs there yet,
    // so no distance to a frame is known, and start_ahead reports false until its frame is ready.
    MediaEntry second = open_again(*first);
    EXPECT_EQ(frames_until(second, 1), std::nullopt);
    EXPECT_FALSE(start_ahead(second, 1));
    while (!start_ahead(second, 1)) std::this_thread::yield();
    for (int n = 0; n < 5; ++n) {
        auto early = start_video_decoder(*first, n / 25.), late = start_video_decoder(second, 1 + n / 25.);
        ASSERT_TRUE(early && late) << test::error_text(early) << test::error_text(late);
        EXPECT_EQ(number_of(*early), n);
        EXPECT_EQ(number_of(*late), 25 + n);
        // Counts from the frame delivered last: after frame n, the next is 1 away and frame n + 3
        // is 3 away. A time that lies behind, as below, has no distance.
        EXPECT_EQ(frames_until(*first, (n + 1) / 25.), 1u);
        EXPECT_EQ(frames_until(*first, (n + 3) / 25.), 3u);
    }
    EXPECT_EQ(frames_until(*first, 0), std::nullopt);
    // Frames before the wanted one are skipped in advance, not only when it is requested.
    while (!start_ahead(*first, 12 / 25.)) std::this_thread::yield();
    // The last frame delivered was 4, so 12 would be 8 away. It is 1 away because start_ahead has
    // already passed over those between.
    EXPECT_EQ(frames_until(*first, 12 / 25.), 1u);
    EXPECT_EQ(number_of(*start_video_decoder(*first, 12 / 25.)), 12);
}

}  // namespace
}  // namespace stage
