// Imports files as phones, cameras, browsers and other programs make them. Each must have the right length
// and shape, and show the right picture at each time, both in single pictures and in what the web view plays.
#include <gmock/gmock.h>

#include <array>
#include <fstream>
#include <iterator>
#include <sstream>
#include <thread>

#include "base/files.h"
#include "base/message.h"
#include "base/process/process.h"
#include "base/text/base64.h"
#include "files/asset_probe.h"
#include "files/asset_use.h"
#include "files/file_kinds.h"
#include "files/wav.h"
#include "media/derived.h"
#include "media/frames.h"
#include "media/library.h"
#include "media/playing.h"
#include "media/stills.h"
#include "media/test_folder.h"
#include "stage-media/still/still.h"

namespace app {
namespace {

namespace fs = std::filesystem;
using stage::fill;
using namespace std::string_literals;

App& app = *new App;  // never destroyed, since work that an import started may still be running

// The arguments are split at white space and no shell is involved, so none of them may contain a
// space. The single quotes in the filters reach ffmpeg, which reads them itself. A failed
// assertion leaves only this function, not the test that called it.
void run_ffmpeg(const fs::path& folder, const std::string& arguments) {
    std::istringstream words("-v error -y " + arguments);
    stage::ChildCommand command{
        find_ffmpeg()->string(),
        {std::istream_iterator<std::string>(words), std::istream_iterator<std::string>()}};
    // Lets the arguments use bare file names, both for input and output.
    command.folder = folder;
    const auto run = stage::run_child(command);
    ASSERT_TRUE(run && run->exit.succeeded()) << arguments << "\n" << run->exit.error_text;
}

// Forty pictures in two seconds. The left half shows the number of the picture as its brightness, the right
// half is red. In transparent films the lower half is missing.
constexpr std::string_view pictures =
    "-f lavfi -i color=red:s=64x64:r=20:d=2,format=gbrp,geq=r='if(lt(X,32),20+5*N,200)':"
    "g='if(lt(X,32),20+5*N,60)':b='if(lt(X,32),20+5*N,40)'";
// The same pictures with an alpha channel, which is 255 in the upper 32 rows and 0 below.
constexpr std::string_view clear_pictures =
    "-f lavfi -i color=red:s=64x64:r=20:d=2,format=gbrap,geq=r='if(lt(X,32),20+5*N,200)':"
    "g='if(lt(X,32),20+5*N,60)':b='if(lt(X,32),20+5*N,40)':a='if(lt(Y,32),255,0)'";

// The defaults are what `look` returns for something it can't decode. No picture has the number
// -1, so a comparison of numbers then fails instead of reading missing pixels.
struct Shown {
    int number = -1;
    std::array<int, 3> color = {};  // of the right half
    bool is_clear = false;          // whether the lower half is transparent
};
Shown look(std::string_view picture) {
    const auto still =
        picture.starts_with("\x89PNG") ? stage::decode_png(picture) : stage::decode_jpeg(picture);
    if (!still) return {};
    // Takes positions as fractions of the size, so the same points work for 64 x 64, 128 x 128 or
    // a picture that was made smaller. Quarter points lie far from the edges between the halves,
    // where coding blurs colours.
    const auto pixel = [&](double x, double y) {
        return &still->pixels[(size_t(y * still->size.height) * still->size.width +
                               size_t(x * still->size.width)) *
                              4];
    };
    const uint8_t* right = pixel(0.75, 0.25);
    // Reverses the brightness 20 + 5 * N: a value of 85 gives (85 - 20) / 5 = 13. Rounding absorbs
    // errors of up to two levels from lossy coding. Mirrored films give a number too, that of the
    // red half.
    return {int(std::round((pixel(0.25, 0.25)[0] - 20) / 5.0)),
            {right[0], right[1], right[2]},
            pixel(0.75, 0.75)[3] == 0};
}

struct Case {
    const char* name;
    std::string arguments;  // after the input
    double shape = 1;       // width divided by height
    bool plays_itself = false, is_clear = false;
};

TEST(Formats, ShowTheRightPictureAtEachTime) {
    const fs::path& folder = media_test_folder();
    // Neighbouring pictures differ by only five levels of brightness, so the files are coded with
    // high quality or without loss. The cases cover, among others, times that start at 4 s, films
    // in fragments, pixels that aren't square, interlaced pictures, and several ways to store
    // transparency. Pixels of 4:3 turn the 64 x 64 pictures of the camera file into a shape of
    // 4:3.
    const Case cases[] = {
        {"plain.mp4", "-f lavfi -i sine=d=2 -pix_fmt yuv420p -qp 4", 1, true},
        {"large.mp4",
         "-vf scale=768:768:flags=neighbor:out_color_matrix=bt709:out_range=tv,format=yuv420p -qp 4 "
         "-colorspace bt709",
         1, true},
        {"full.mp4", "-vf scale=out_color_matrix=bt601:out_range=pc,format=yuv420p -qp 4 -color_range pc"},
        {"recorded.webm", "-pix_fmt yuv420p -c:v libvpx -b:v 4M -live 1"},
        {"new.mp4", "-pix_fmt yuv420p -c:v libsvtav1 -crf 10"},
        {"piece.mkv", "-pix_fmt yuv420p -qp 4 -output_ts_offset 4"},
        {"pieces.mp4", "-pix_fmt yuv420p -qp 4 -bf 0 -g 10 -movflags frag_keyframe+empty_moov"},
        {"camera.mov", "-pix_fmt yuv420p -qp 4 -vf setsar=4/3", 4.0 / 3, true},
        {"fields.mkv", "-pix_fmt yuv420p -qp 4 -flags +ildct+ilme -vf setfield=tff"},
        {"clear.webm", "-pix_fmt yuva420p -c:v libvpx-vp9 -lossless 1 -deadline realtime", 1, false, true},
        {"marked.webm", "-pix_fmt yuva420p -c:v libvpx -b:v 4M -auto-alt-ref 0 -metadata:s:v alpha_mode=1", 1,
         false, true},
        {"clear.mov", "-pix_fmt yuva444p10le -c:v prores_ks -profile:v 4444", 1, true, true},
        {"moving.gif", "-vf split[a][b];[a]palettegen[p];[b][p]paletteuse=dither=none", 1, false, true},
        {"moving.png", "-f apng -pix_fmt rgba", 1, false, true},
        {"moving.webp", "-c:v libwebp_anim -lossless 1 -pix_fmt bgra", 1, false, true},
    };
    std::vector<std::jthread> made;
    for (const Case& each : cases) {
        // `each` refers to an element of `cases`, which outlives the threads, so they may go on
        // using it after the loop has moved on.
        made.emplace_back([&] {
            const auto source = each.is_clear ? clear_pictures : pictures;
            run_ffmpeg(folder, fill("{} {} {}", source, each.arguments, each.name));
        });
    }
    // Destroying the threads waits for them. Without this line, the loop below could import files
    // that ffmpeg is still writing.
    made.clear();
    for (size_t i = 0; i < std::size(cases); ++i) {
        const Case& each = cases[i];
        SCOPED_TRACE(each.name);
        const auto entry =
            import_editor_media_file(app, "formats", fill("f{}", i), each.name, folder / each.name);
        ASSERT_TRUE(entry) << entry.error();
        EXPECT_EQ(entry->kind, "video");
        // A picture lasts 0.05 s at this rate, so the length may be off by one picture.
        EXPECT_NEAR(entry->duration, 2, 0.051);
        EXPECT_NEAR(double(entry->width) / entry->height, each.shape, 0.02);
        EXPECT_EQ(!entry->play_url.empty(), each.plays_itself);

        const MediaJobPtr job = lookup_media_cache_job(entry->id);
        const auto check = [&](const MediaJob& film, double time) {
            // If no picture comes back, `look` gets an empty text and returns black, which fails
            // the comparison of colours below.
            const FramePicture picture = editor_frame_at_time(film, {.time = time, .fps = 20});
            const Shown shown = look(picture ? *picture : "");
            EXPECT_EQ(shown.is_clear, each.is_clear);
            // Coding and the conversion between colour spaces shift the values a little. A mix-up
            // of matrix or range would shift them by more than 6.
            for (int i = 0; i < 3; ++i)
                EXPECT_NEAR(shown.color[size_t(i)], (std::array{200, 60, 40}[size_t(i)]), 6);
        };
        // Goes back after the first time and then jumps to 1.95 s, where the last picture, number
        // 39, begins. So the result must not depend on reading forwards.
        for (double time : {1.5, 0.0, 1.95}) check(*job, time);
        // Clips that start somewhere in the film and may play faster.
        for (const auto& [start, speed, frame, number] :
             {std::tuple(0.5, 1.0, 3u, 13), {0.65, 1.0, 0u, 13}, {0.2, 1.5, 10u, 19}, {0.5, 1.5, 6u, 19}}) {
            // The time in the film is start + frame * speed / fps. For the first case that is 0.5
            // + 3 / 20 = 0.65 s, and 0.65 * 20 gives picture 13. For the third it is 0.2 + 10 *
            // 1.5 / 20 = 0.95 s, picture 19. These times fall exactly where a picture begins, so
            // an error in rounding would show its neighbour.
            const FramePicture picture = editor_frame_by_index(
                *job, {.source_start = start, .fps = 20, .speed = speed, .frame = frame});
            EXPECT_EQ(look(picture ? *picture : "").number, number) << start;
        }
        // What follows is only about films that need a converted copy.
        if (each.plays_itself) continue;
        ASSERT_TRUE(make_stand_in(*job));
        // Treats the converted copy as a film of its own. It has its own key, so nothing stored
        // for it can be mistaken for a file made from the original.
        const MediaJob stand_in(new_cache_job(fill("s{}", i), *find_stand_in(*job)), 2);
        // Transparent films are exempt from this check, but their copy must still show the right
        // colours and stay transparent.
        EXPECT_TRUE(each.is_clear || plays_by_itself(stand_in.probe()));
        for (double time : {1.5, 0.0, 1.95}) check(stand_in, time);
    }
    clear_frame_streams();
}

// Happens in calls with a bad connection, and in recordings of a window that is resized.
TEST(Formats, MayChangeTheirSize) {
    const fs::path& folder = media_test_folder();
    // Two films of two seconds each, the first with 64 x 64 pixels and the second with 128 x 128.
    // They are joined with `-c copy`, which doesn't code them anew, so the size really changes in
    // the middle of the stream.
    run_ffmpeg(folder, fill("{} -pix_fmt yuv420p -c:v libvpx -b:v 4M part1.webm", pictures));
    run_ffmpeg(folder,
               fill("{} -pix_fmt yuv420p -c:v libvpx -b:v 4M -vf scale=128:128 part2.webm", pictures));
    std::ofstream(folder / "parts.txt") << "file part1.webm\nfile part2.webm\n";
    run_ffmpeg(folder, "-f concat -i parts.txt -c copy parts.webm");
    const MediaJobPtr job = register_media_job("parts", folder / "parts.webm", 4);
    // Each part has 40 pictures and starts counting at 0. Frame 38 is thus still in the first
    // part, while 41 is picture 1 and 60 is picture 20 of the second. Frame 41 comes right after
    // the change of size, where a decoder that is set up for the old size would fail.
    for (const auto& [frame, number] : {std::pair(38u, 38), {41u, 1}, {60u, 20}}) {
        const FramePicture picture = editor_frame_by_index(*job, {.fps = 20, .frame = frame});
        EXPECT_EQ(look(picture ? *picture : "").number, number);
    }
}

// The playing film must have the same colours as its single pictures.
TEST(Formats, HdrLooksTheSameWhileItPlays) {
    const fs::path& folder = media_test_folder();
    // One flat colour in 10 bits, marked as BT.2020 with the HLG curve. Neutral would be 512 for
    // both colour channels, so cb=460 and cr=620 give a reddish tone.
    run_ffmpeg(
        folder,
        "-f lavfi -i color=black:s=64x64:r=10:d=1,format=yuv420p10le,geq=lum=600:cb=460:cr=620,"
        "setparams=colorspace=bt2020nc:color_primaries=bt2020:color_trc=arib-std-b67 -c:v libx265 "
        "-x265-params log-level=none -color_primaries bt2020 -color_trc arib-std-b67 -colorspace bt2020nc "
        "hdr.mp4");
    const MediaJobPtr job = register_media_job("hdr", folder / "hdr.mp4", 1);
    // The film must need a copy, or there would be nothing to compare it with.
    ASSERT_FALSE(plays_by_itself(job->probe()));
    ASSERT_TRUE(make_stand_in(*job));
    const MediaJob stand_in(new_cache_job("hdr2", *find_stand_in(*job)), 1);
    const auto color = [](const MediaJob& film) {
        const FramePicture picture = editor_frame_at_time(film, {.time = 0.5});
        return look(picture ? *picture : "").color;
    };
    const auto still = color(*job), playing = color(stand_in);
    // Without this, the comparison below would also pass if both pictures were black or grey.
    EXPECT_GT(still[0], still[1] + 30);
    for (size_t i = 0; i < 3; ++i) EXPECT_NEAR(playing[i], still[i], 6);
}

TEST(Formats, MirroredFilmsArePlayedByAStandIn) {
    const fs::path file = media_test_folder() / "mirrored.mp4";
    run_ffmpeg(media_test_folder(), fill("{} -pix_fmt yuv420p -qp 4 mirrored.mp4", pictures));
    std::string bytes = *stage::read_file(file, 1 << 20);
    // The transformation matrix begins 44 bytes after the start of the name "tkhd" in a header of
    // version 0. It has nine numbers of 4 bytes. The first scales x, and the seventh, at byte 24,
    // moves the picture sideways.
    const size_t matrix = bytes.find("tkhd") + 44;
    // Both are fixed-point numbers with 16 bits after the point: -1 as the scale and 64 as the
    // shift. So x becomes 64 - x, which mirrors the picture within its own width. The suffix `s`
    // matters, since a plain literal would end at its first zero byte.
    bytes.replace(matrix, 4, "\xff\xff\0\0"s);     // to the left instead of the right
    bytes.replace(matrix + 24, 4, "\0\x40\0\0"s);  // from the other side
    std::ofstream(file, std::ios::binary) << bytes;
    const MediaJobPtr job = register_media_job("mirrored", file, 2);
    EXPECT_FALSE(plays_by_itself(job->probe()));
    ASSERT_TRUE(make_stand_in(*job));
    const MediaJob stand_in(new_cache_job("mirrored2", *find_stand_in(*job)), 2);
    for (const MediaJob* film : {job.get(), &stand_in}) {
        const FramePicture picture = editor_frame_at_time(*film, {.time = 1});
        // `look` reads the brightness at the left, where the mirrored film has red with the value
        // 200, and (200 - 20) / 5 = 36. Unmirrored, the film would give 20 at this time, which is
        // the number of its picture.
        EXPECT_EQ(look(picture ? *picture : "").number, 36);  // the red half is on the left
    }
}

// The headers of these files contain no length, or only that of the first of several pieces.
TEST(Formats, SoundsHaveTheirWholeLength) {
    const fs::path& folder = media_test_folder();
    // Mostly silent, so a length estimated from the first few seconds would be far off.
    const std::string speech = "-f lavfi -i aevalsrc='if(lt(mod(t,12),2),random(0)-0.5,0)':d=12:s=44100 ";
    run_ffmpeg(folder, speech + "-c:a aac -b:a 64k speech.aac");
    run_ffmpeg(folder, speech + "-c:a libmp3lame -q:a 5 -write_xing 0 speech.mp3");
    for (const char* name : {"speech.aac", "speech.mp3"}) {
        // Both files use the same id, so the second import must not return the length of the
        // first.
        const auto entry = import_editor_media_file(app, "formats", "sound", name, folder / name);
        ASSERT_TRUE(entry) << entry.error();
        EXPECT_NEAR(entry->duration, 12, 0.1) << name;
    }
    // If the sound starts a second after the picture, so must its outline.
    run_ffmpeg(
        folder,
        "-f lavfi -i color=red:s=64x64:r=10:d=2 -itsoffset 1 -f lavfi -i sine=d=1 -pix_fmt yuv420p late.mp4");
    const MediaJobPtr job = register_media_job("late", folder / "late.mp4", 2);
    // An error becomes an empty text, which the next line reports before the single values are
    // read.
    const std::string peaks = media_peaks_cached(*job, *editor_cache_dir()).value_or("");
    ASSERT_GT(peaks.size(), 150u);
    // Each byte stands for 10 ms, so these are the values at 0.9 s, before the sound starts, and
    // at 1.1 s, after it has started.
    EXPECT_EQ(peaks[90], 0);
    EXPECT_NE(peaks[110], 0);
}

// A red photo, as phones take them.
constexpr std::string_view photo =
    "AAAAHGZ0eXBoZWljAAAAAG1pZjFoZWljbWlhZgAAAUJtZXRhAAAAAAAAACFoZGxyAAAAAAAAAABwaWN0AAAAAAAAAAAA"
    "AAAAAAAAAA5waXRtAAAAAAABAAAAImlsb2MAAAAAREAAAQABAAAAAAFmAAEAAAAAAAAAHgAAACNpaW5mAAAAAAABAAAA"
    "FWluZmUCAAAAAAEAAGh2YzEAAAAAwmlwcnAAAACkaXBjbwAAAHhodmNDAQNwAAAAAAAAAAAAHvAA/P34+AAADwMgAAEA"
    "GEABDAH//wNwAAADAJAAAAMAAAMAHroCQCEAAQArQgEBA3AAAAMAkAAAAwAAAwAeoCCBBZbqSSmubgQEDAgAAAMACAAA"
    "AwAIQCIAAQAHRAHBcrAiQAAAABRpc3BlAAAAAAAAAEAAAABAAAAAEHBpeGkAAAAAAwgICAAAABZpcG1hAAAAAAAAAAEA"
    "AQOBAoMAAAAmbWRhdAAAABooAa8E+EEyadv/mV///+4BvZf0aNJPRxg2/A==";
// A picture for printing. Its profile makes it white, although browsers show it as black.
constexpr std::string_view print =
    "/9j/7gAOQWRvYmUAZAAAAAAA/+IBUElDQ19QUk9GSUxFAAEBAAABQGxjbXMCEAAAcHJ0ckNNWUtMYWIgB+sAAQACAAAA"
    "LwAmYWNzcEFQUEwAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAPbWAAEAAAAA0y1sY21zAAAAAAAAAAAAAAAAAAAAAAAA"
    "AAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAABQTJCMAAAAJAAAACwbWZ0MgAAAAAEAwIAAAEAAAAAAAAAAAAAAAAA"
    "AAABAAAAAAAAAAAAAAAAAAAAAQAAAAIAAgAA//8AAP//AAD//wAA//8AAICAgID//4CAgIAAAICAgID//4CAgIAAAICA"
    "gID//4CAgIAAAICAgID//4CAgIAAAICAgID//4CAgIAAAICAgID//4CAgIAAAICAgID//4CAgIAAAICAgID//4CAgIAA"
    "AP//AAD//wAA////2wBDAAEBAQEBAQEBAQEBAQEBAQIBAQEBAQIBAQECAgICAgICAgIDAwQDAwMDAwICAwQDAwQEBAQE"
    "AgMFBQQEBQQEBAT/wAAUCABAAEAEQxEATREAWREASxEA/8QAHwAAAQUBAQEBAQEAAAAAAAAAAAECAwQFBgcICQoL/8QA"
    "tRAAAgEDAwIEAwUFBAQAAAF9AQIDAAQRBRIhMUEGE1FhByJxFDKBkaEII0KxwRVS0fAkM2JyggkKFhcYGRolJicoKSo0"
    "NTY3ODk6Q0RFRkdISUpTVFVWV1hZWmNkZWZnaGlqc3R1dnd4eXqDhIWGh4iJipKTlJWWl5iZmqKjpKWmp6ipqrKztLW2"
    "t7i5usLDxMXGx8jJytLT1NXW19jZ2uHi4+Tl5ufo6erx8vP09fb3+Pn6/9oADgRDAE0AWQBLAAA/AP7+K/v4r+/iv8/+"
    "iiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiii"
    "iiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiii"
    "iiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiiv//Z";

TEST(Formats, PhotosAreShownInTheirColors) {
    const fs::path& folder = media_test_folder();
    const std::tuple<const char*, std::string_view, std::array<int, 3>> cases[] = {
        {"photo.heic", photo, {200, 60, 40}}, {"print.jpg", print, {255, 255, 255}}};
    for (const auto& [name, text, color] : cases) {
        SCOPED_TRACE(name);
        const std::string bytes = *stage::base64_bytes(text);
        // The stream is a temporary object, so the file is written and closed at the end of this
        // statement, before the import reads it.
        std::ofstream(folder / name, std::ios::binary) << bytes;
        const auto entry = import_editor_media_file(app, "formats", "photo", name, folder / name);
        ASSERT_TRUE(entry) << entry.error();
        EXPECT_EQ(std::tuple(entry->kind, entry->width, entry->height), std::tuple("image", 64u, 64u));
        // Web views can't be relied on to show these files, so the picture checked below has to be
        // a converted one.
        EXPECT_FALSE(is_shown_by_itself(folder / name));
        const auto picture = shown_still_cached(*lookup_media_cache_job("photo"), *editor_cache_dir());
        const Shown shown = look(picture.value_or(""));
        for (size_t i = 0; i < 3; ++i) EXPECT_NEAR(shown.color[i], color[i], 6);

        // Half of the file must be refused.
        std::ofstream(folder / name, std::ios::binary) << bytes.substr(0, bytes.size() / 2);
        // Uses an id of its own, so the refused file doesn't touch the item that was imported
        // before. The message must name the file.
        EXPECT_EQ(import_editor_media_file(app, "formats", "half", name, folder / name).error(),
                  std::string("읽을 수 없는 파일이에요: ") + name);
    }
}

// Makes a picture, or a second of film or sound.
void make_file(const fs::path& folder, const std::string& name, const FileKind& kind) {
    // The film is 64 x 64 with 25 pictures in its one second, the sound a plain tone. AllComeIn
    // expects this size and length, so they must change together.
    const std::string moving = "-f lavfi -i testsrc=s=64x64:r=25:d=1 ", sound = "-f lavfi -i sine=d=1 ";
    if (kind.extension == "svg") {
        std::ofstream(folder / name) << "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 64 64'/>";
    } else if (kind.extension == "heic") {
        // Written from the bytes above, as the svg is written by hand, rather than made with
        // ffmpeg like the other kinds.
        std::ofstream(folder / name, std::ios::binary) << *stage::base64_bytes(photo);
    } else if (kind.kind == AssetKind::Image) {
        run_ffmpeg(folder, moving + "-frames:v 1 " + name);
    } else if (kind.kind == AssetKind::Audio) {
        run_ffmpeg(folder, sound + name);
    } else {
        // ffmpeg chooses the container by the extension. For m4v it is told to write mp4 instead.
        // Films get sound as well, because AllComeIn also asks for their outline.
        run_ffmpeg(folder, moving + sound + (kind.extension == "m4v" ? "-f mp4 " : "") + name);
    }
}

// Whatever dialogs offer can be used.
TEST(Formats, AllComeIn) {
    const fs::path &folder = media_test_folder(), cache = *editor_cache_dir();
    // Goes through the table itself, so a kind that is added there is tested without a change
    // here. If its extension needs special arguments, make_file has to learn them.
    for (const FileKind& kind : file_kinds) {
        if (kind.kind == AssetKind::Font) continue;
        const std::string name = fill("every.{}", kind.extension);
        SCOPED_TRACE(name);
        make_file(folder, name, kind);
        const auto entry = import_editor_media_file(app, "formats", name, name, folder / name);
        ASSERT_TRUE(entry) << entry.error();
        // The kind serves as an index, so `asset_kind_names` must have the same order as the
        // values of AssetKind.
        EXPECT_EQ(entry->kind, asset_kind_names[size_t(kind.kind)]);
        EXPECT_EQ(entry->width, kind.kind == AssetKind::Audio ? 0 : 64);
        // Pictures have no length. For films and sounds the tolerance is wide, since coders work
        // in whole blocks and may pad the end.
        EXPECT_NEAR(entry->duration, kind.kind == AssetKind::Image ? 0 : 1, 0.15);
        const MediaJobPtr job = lookup_media_cache_job(name);
        if (kind.kind == AssetKind::Image) {
            // A picture may be shown as it is or through a converted copy, but one of the two must
            // work.
            EXPECT_TRUE(is_shown_by_itself(folder / name) || shown_still_cached(*job, cache));
        } else {
            EXPECT_TRUE(media_peaks_cached(*job, cache));
        }
        if (kind.kind == AssetKind::Video) {
            EXPECT_TRUE(editor_frame_at_time(*job, {.time = 0.5}));
        }
        // These kinds can also be used outside the media library, where two further checks decide
        // about the file. Both must accept what the import accepts.
        if (kind.is_layered) {
            EXPECT_TRUE(verify_asset_content(folder / name, kind.kind));
            EXPECT_TRUE(check_asset_use(folder / name, kind.kind));
        }
    }
}

// Their left half is red and the right one green. The web view ignores that they are turned, and the swapped
// colours of the last one.
constexpr std::string_view turned_png =
    "iVBORw0KGgoAAAANSUhEUgAAAEAAAAAgCAIAAAAt/+nTAAAAO0lEQVR42u3PQREAAAQAMHGEEFYcsWTw8NvdCiym8lV2vQoB"
    "AQEBAQEBAQEBAQEBAQEBAQEBAQEBgasFeY7AebspudgAAAAaZVhJZk1NACoAAAAIAAEBEgADAAAAAQAGAAAAAAAA1mdLaQAA"
    "AABJRU5ErkJggg==";
constexpr std::string_view turned_webp =
    "UklGRl4AAABXRUJQVlA4WAoAAAAIAAAAPwAAHwAAVlA4TB4AAAAvP8AHAA9wHrKDIZ8CZf7DA2LBZP7SIfRG9D+g6htFWElG"
    "GgAAAE1NACoAAAAIAAEBEgADAAAAAQAGAAAAAAAA";
constexpr std::string_view turned_avif =
    "AAAAHGZ0eXBhdmlmAAAAAGF2aWZtaWYxbWlhZgAAAPRtZXRhAAAAAAAAACFoZGxyAAAAAAAAAABwaWN0AAAAAAAAAAAAAAAA"
    "AAAAAA5waXRtAAAAAAABAAAAImlsb2MAAAAAREAAAQABAAAAAAEYAAEAAAAAAAAAKAAAACNpaW5mAAAAAAABAAAAFWluZmUC"
    "AAAAAAEAAGF2MDEAAAAAdGlwcnAAAABUaXBjbwAAABNjb2xybmNseAACAAIABoAAAAAMYXYxQ4EADAAAAAAJaXJvdAMAAAAU"
    "aXNwZQAAAAAAAAAgAAAAQAAAABBwaXhpAAAAAAMICAgAAAAYaXBtYQAAAAAAAAABAAEFgYIDBIUAAAAwbWRhdBIACgkYFT/7"
    "BAgIGhAyGRTABBBBBACy0TRMXG63wK3PhkCqZLpreH4=";
constexpr std::string_view swapped_webp =
    "UklGRnwCAABXRUJQVlA4WAoAAAAgAAAAPwAAHwAASUNDUDgCAAAAAAI4bGNtcwRAAABtbnRyUkdCIFhZWiAH6wABAAIADAA1"
    "AAVhY3NwQVBQTAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA9tYAAQAAAADTLWxjbXMAAAAAAAAAAAAAAAAAAAAAAAAAAAAA"
    "AAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAtkZXNjAAABCAAAADRjcHJ0AAABPAAAAEx3dHB0AAABiAAAABRjaGFkAAABnAAA"
    "ACxyWFlaAAAByAAAABRiWFlaAAAB3AAAABRnWFlaAAAB8AAAABRyVFJDAAACBAAAABBnVFJDAAACBAAAABBiVFJDAAACBAAA"
    "ABBjaHJtAAACFAAAACRtbHVjAAAAAAAAAAEAAAAMZW5VUwAAABgAAAAcAFIARwBCACAAYgB1AGkAbAB0AC0AaQBubWx1YwAA"
    "AAAAAAABAAAADGVuVVMAAAAwAAAAHABOAG8AIABjAG8AcAB5AHIAaQBnAGgAdAAsACAAdQBzAGUAIABmAHIAZQBlAGwAeVhZ"
    "WiAAAAAAAAD21gABAAAAANMtc2YzMgAAAAAAAQxKAAAF4///8yoAAAebAAD9h///+6L///2jAAAD2AAAwJRYWVogAAAAAAAA"
    "YqUAALeQAAAY3lhZWiAAAAAAAAAknQAAD4MAALa+WFlaIAAAAAAAAG+UAAA47gAAA5BwYXJhAAAAAAAAAAAAAjMzY2hybQAA"
    "AAAAAwAAAABMzQAAmZoAAKPXAABUewAAJmYAAA9cVlA4TB4AAAAvP8AHAA9wHrKDIZ8CZf7DA2LBZP7SIfRG9D+g6hs=";

TEST(Formats, PicturesAreShownUpright) {
    const fs::path& folder = media_test_folder();
    // The sizes are those after turning: the three turned files must come out as 32 x 64, while
    // the last one keeps its 64 x 32 and only its colours change.
    const std::tuple<const char*, std::string_view, std::pair<uint32_t, uint32_t>> cases[] = {
        {"turned.png", turned_png, {32, 64}},
        {"turned.webp", turned_webp, {32, 64}},
        {"turned.avif", turned_avif, {32, 64}},
        {"swapped.webp", swapped_webp, {64, 32}}};
    for (const auto& [name, text, size] : cases) {
        SCOPED_TRACE(name);
        std::ofstream(folder / name, std::ios::binary) << *stage::base64_bytes(text);
        const auto entry = import_editor_media_file(app, "formats", name, name, folder / name);
        ASSERT_TRUE(entry) << entry.error();
        EXPECT_EQ(std::pair(entry->width, entry->height), size);
        EXPECT_FALSE(is_shown_by_itself(folder / name));
        const auto picture = shown_still_cached(*lookup_media_cache_job(name), *editor_cache_dir());
        const Shown shown = look(picture.value_or(""));
        // Once a picture is turned, its red half lies on top. In the last file the swapped colours
        // make the right half red. So one point, at the upper right, must be red in every case,
        // and it would be green if the marks in the file were ignored.
        EXPECT_GT(shown.color[0], 150);  // upper right
        EXPECT_LT(shown.color[1], 80);
        const auto same = shown_picture(*stage::base64_bytes(text));  // as designs show it
        // For PNG and WebP, shown_picture must return exactly the bytes that were stored for the
        // library. For AVIF it returns no picture, which `value_or` turns into an empty text.
        EXPECT_EQ(same.value_or(""), std::string_view(name).ends_with("avif") ? "" : *picture);
    }
    run_ffmpeg(folder, "-f lavfi -i color=red:s=64x64 -frames:v 1 plain.png");
    run_ffmpeg(folder, "-f lavfi -i color=red:s=64x64 -frames:v 1 plain.webp");
    // The counterpart to the loop: without turning or a colour profile, the same formats need no
    // copy. This fails if is_shown_by_itself refuses whole formats.
    EXPECT_TRUE(is_shown_by_itself(folder / "plain.png") && is_shown_by_itself(folder / "plain.webp"));
}

TEST(Formats, LargePhotosComeSmaller) {
    const fs::path& folder = media_test_folder();
    run_ffmpeg(folder, "-f lavfi -i color=red:s=20000x16 -frames:v 1 panorama.jpg");
    const auto entry =
        import_editor_media_file(app, "formats", "panorama", "panorama.jpg", folder / "panorama.jpg");
    ASSERT_TRUE(entry) << entry.error();
    // Half of the original 20000 x 16. The entry must give the size of the smaller picture, and
    // the file itself must not be shown directly.
    EXPECT_EQ(std::pair(entry->width, entry->height), std::pair(10000u, 8u));
    EXPECT_FALSE(is_shown_by_itself(folder / "panorama.jpg"));
    std::ofstream(folder / "nothing.png").flush();
    EXPECT_EQ(
        import_editor_media_file(app, "formats", "nothing", "nothing.png", folder / "nothing.png").error(),
        "읽을 수 없는 파일이에요: nothing.png");
    // The same size as the panorama, but as a PNG. This one is refused, with a message that says
    // the picture is too large rather than unreadable.
    run_ffmpeg(folder, "-f lavfi -i color=red:s=20000x16 -frames:v 1 wide.png");
    EXPECT_EQ(import_editor_media_file(app, "formats", "wide", "wide.png", folder / "wide.png").error(),
              fill("wide.png: {}", too_large_picture));
    // One sample a second would become gigabytes of sound.
    std::ofstream(folder / "slow.wav") << wav_head(1, 1, 20000) << std::string(20000, 'x');
    EXPECT_EQ(import_editor_media_file(app, "formats", "slow", "slow.wav", folder / "slow.wav").error(),
              "읽을 수 없는 파일이에요: slow.wav");
}

TEST(Formats, FaultsAreToldInASentence) {
    const fs::path& folder = media_test_folder();
    run_ffmpeg(folder, "-f lavfi -i testsrc2=s=64x64:d=1 -f lavfi -i sine=d=1 -pix_fmt yuv420p whole.mp4");
    // Leaves out the picture, so the file is a valid mp4 that has only sound.
    run_ffmpeg(folder, "-i whole.mp4 -vn song.mp4");
    fs::copy_file(folder / "whole.mp4", folder / "cut.mp4");
    // By default ffmpeg writes the index of an mp4 at its end, so half of the file has lost it.
    fs::resize_file(folder / "cut.mp4", fs::file_size(folder / "cut.mp4") / 2);
    std::ofstream(folder / "text.mp4") << "Dear all,\n";
    std::ofstream(folder / "empty.mp4").flush();
    const std::pair<const char*, const char*> cases[] = {
        {"song.mp4", "소리만 있고 그림이 없는 파일이에요."},
        {"cut.mp4", "끝까지 저장되지 않은 영상이에요. 녹화나 내려받기가 중간에 끊겼어요."},
        {"text.mp4", "영상 파일이 아니거나 손상됐어요."},
        {"empty.mp4", "빈 파일이에요."}};
    // Each broken file must get a sentence of its own, since the user can do something different
    // about each: a film without pictures, one that was cut off, one that is no film, and an empty
    // one.
    for (const auto& [name, fault] : cases) EXPECT_EQ(film_fault(folder / name), fault) << name;

    // Layered films play an incomplete download up to its end if its index is there.
    run_ffmpeg(folder, "-i whole.mp4 -c copy -movflags faststart download.mp4");
    // The complete file is checked first, so that a refusal after the cut could only be due to the
    // missing part.
    EXPECT_TRUE(check_asset_use(folder / "download.mp4", AssetKind::Video));
    // `faststart` moved the index to the front, so the first three quarters still contain it. In
    // cut.mp4 it is gone, and that file must be refused.
    fs::resize_file(folder / "download.mp4", fs::file_size(folder / "download.mp4") * 3 / 4);
    EXPECT_TRUE(check_asset_use(folder / "download.mp4", AssetKind::Video));
    EXPECT_FALSE(check_asset_use(folder / "cut.mp4", AssetKind::Video));
}

}  // namespace
}  // namespace app
