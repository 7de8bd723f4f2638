/*
 * Tests names, access to the folder of films, lists, temporary files and the checks of asset
 * content against real files on the disk. Most tests fill a fresh `projects` folder, run a table
 * of cases and compare error codes, where an empty code means success. Links, hard links and
 * swapped folders are created for real, since the rules depend on what the system reports. The
 * content tests also run ffmpeg to make their samples, so it must be installed.
 */
#include "files/project_files.h"

#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>
#include <fstream>

#include "base/files.h"
#include "files/asset_probe.h"
#include "files/batch_files.h"
#include "files/folder_lists.h"
#include "files/test_folder.h"
#include "system/tools.h"

namespace app {
namespace {

using namespace stage;
namespace fs = std::filesystem;
using testing::HasSubstr;

class ProjectFiles : public InFolder {
  protected:
    // Members are initialised before this body runs, so `projects` is already set although it is
    // declared further down.
    ProjectFiles() { fs::create_directories(projects / "assets"); }

    // The stream is a temporary that closes at the end of the statement, so the file is complete
    // when this returns. The default text is one byte, which the sizes in AssetsAreListed rely on.
    void write(std::string_view name, std::string_view text = "x") { std::ofstream(projects / name) << text; }

    template <class T>
    static std::string code(const ToolResult<T>& result) {
        // Success gives an empty string, so one column of a table can hold both outcomes.
        return result ? "" : std::string(result.error().detail("code"));
    }

    const fs::path projects = folder / "stage-projects";
};

// `part` is the expected answer for a single file or folder name and `film` the one for a film's
// own file. A name that is good for a film is also good as a part in this table, but not the other
// way round: "a.json" lacks the film ending and " a.stage.json" has a space in front.
TEST(Names, FollowTheirRules) {
    const struct {
        std::string_view name;
        bool part, film;
    } cases[] = {
        {"intro.stage.json", true, true},
        {"My Scene 2.stage.json", true, true},
        {"한글_이름.stage.json", true, true},
        {"COM10.stage.json", true, true},
        {"CONSOLE.stage.json", true, true},
        {".stage.json", false, false},
        {" a.stage.json", true, false},
        {"a/b.stage.json", false, false},
        {"a.b.stage.json", true, false},
        {"a.json", true, false},
        {"con.stage.json", false, false},
        {"Lpt3.stage.json", false, false},
        {"COM¹.stage.json", false, false},
        {"", false, false},
        {"..", false, false},
        {"a.", false, false},
        {"a ", false, false},
        {"a\x01.png", false, false},
        {"D:\\x.png", false, false},
        {"CON.png", false, false},
        {"aux .wav", false, false},
        {"conout$", false, false},
        {"COM10.png", true, false},
        {"COM", true, false},
        {"\xff.png", false, false},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(check_project_relative_path(c.name).has_value(), c.part) << c.name;
        EXPECT_EQ(stage_project_name_check(c.name).has_value(), c.film) << c.name;
    }
    EXPECT_EQ(asset_kind_for_extension("Logo.PNG"), AssetKind::Image);
    // A font file can still have no kind here, and a bare "png" without a dot has no extension.
    EXPECT_EQ(asset_kind_for_extension("a.woff"), std::nullopt);
    EXPECT_EQ(asset_kind_for_extension("png"), std::nullopt);
}

TEST_F(ProjectFiles, AssetsAreReachedWithoutLinks) {
    write("assets/a.png");
    write("assets/twice.png");
    write("assets/notes.txt");
    // Both names now have a link count of 2, so "twice.png" is refused even though it was there
    // first.
    fs::create_hard_link(projects / "assets/twice.png", projects / "assets/again.png");
    fs::create_symlink(projects / "assets/a.png", projects / "assets/link.png");
    fs::create_symlink(projects / "assets", projects / "linked");
    // The name has the right extension, so only the look at the file type can refuse it.
    fs::create_directory(projects / "assets/folder.png");
    // "shape" means that the extension doesn't fit the kind, "file" that a system call failed and
    // "unsafe_path" that a rule was broken. "linked/a.png" leads to a good file inside the same
    // folder and is refused all the same, because links aren't followed wherever they point.
    const struct {
        std::string_view path, code;
        AssetKind kind = AssetKind::Image;
    } cases[] = {
        {"assets/a.png", ""},
        {"assets/a.png", "shape", AssetKind::Audio},
        {"assets/notes.txt", "shape"},
        {"assets/gone.png", "file"},
        {"gone/a.png", "file"},
        {"assets/link.png", "unsafe_path"},
        {"assets/twice.png", "unsafe_path"},
        {"assets/folder.png", "unsafe_path"},
        {"linked/a.png", "unsafe_path"},
        {"assets/../assets/a.png", "unsafe_path"},
        {"assets//a.png", "unsafe_path"},
        {"/assets/a.png", "unsafe_path"},
        {"assets/a.png/", "unsafe_path"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(code(resolve_project_asset_path(projects, c.path, c.kind)), c.code) << c.path;
    }
    auto missing = resolve_project_asset_path(projects, "assets/gone.png", AssetKind::Image);
    EXPECT_EQ(missing.error().detail("message"), "No such file or directory (os error 2)");
}

// An open handle belongs to the folder itself and not to its name. After the swap, the handle must
// still reach our file, while a new lookup by name must meet the link and refuse it.
TEST_F(ProjectFiles, AnOpenFolderStaysItselfWhenItIsSwapped) {
    write("assets/a.png", "ours");
    // Must be opened before the rename below, since the test is about a handle that is older than
    // the swap.
    auto folder = resolve_project_folder(projects, "assets");
    ASSERT_TRUE(folder);
    const fs::path outside = projects.parent_path() / "outside";
    fs::create_directory(outside);
    std::ofstream(outside / "a.png") << "foreign";
    fs::rename(projects / "assets", projects / "old");
    fs::create_directory_symlink(outside, projects / "assets");

    auto file = open_project_file_nofollow("a.png", folder->handle);
    ASSERT_TRUE(file && *file);
    std::string text;
    ASSERT_TRUE(read_pieces(**file, [&](std::string_view piece) { text += piece; }));
    EXPECT_EQ(text, "ours");
    EXPECT_EQ(code(resolve_project_folder(projects, "assets")), "unsafe_path");
    // mkdirat finds the name taken, which is allowed, and opening it without following links then
    // fails.
    EXPECT_EQ(code(stage_project_write_path(projects, "assets")), "unsafe_path");
}

TEST_F(ProjectFiles, FilmsAreFoundReadAndListed) {
    write("b.stage.json", "{}");
    // This byte can't occur in UTF-8, so reading the film fails, yet the lists below still contain
    // it: they don't depend on the content.
    write("a.stage.json", "\xff");
    write("notes.txt");
    fs::create_symlink(projects / "b.stage.json", projects / "link.stage.json");
    fs::create_directory(projects / "folder.stage.json");

    EXPECT_EQ(*project_file_path(projects, "new.stage.json"), projects / "new.stage.json");
    auto link = project_file_path(projects, "link.stage.json");
    EXPECT_THAT(link.error().detail("message"), HasSubstr("바로 아래 일반 파일만"));
    EXPECT_EQ(**read_project_file_text(projects / "b.stage.json"), "{}");
    // The outer result is a success and the inner value is empty, so a missing film isn't an
    // error.
    EXPECT_EQ(*read_project_file_text(projects / "gone.stage.json"), std::nullopt);
    EXPECT_EQ(read_project_file_text(projects / "a.stage.json").error().detail("message"),
              "stream did not contain valid UTF-8");
    // Grows the file to 1 GiB, twice the limit of 512 MiB. The message about the size shows that
    // it is refused before the text is read and found invalid.
    fs::resize_file(projects / "a.stage.json", 1 << 30);
    EXPECT_THAT(read_project_file_text(projects / "a.stage.json").error().detail("message"),
                HasSubstr("too large"));

    // Two films count, as the text file, the link and the folder are left out. With offset 0 and
    // limit 1 the page has "a" and continues at 1. With offset 1 the page reaches the end, so
    // `next` is null. Offset 9 is past the end and gives an empty page, but the total remains 2.
    const struct {
        uint64_t offset, limit;
        std::string names;
        JsonValue next;
    } pages[] = {{0, 100, "a b ", {}}, {0, 1, "a ", 1}, {1, 1, "b ", {}}, {9, 100, "", {}}};
    for (const auto& page : pages) {
        const JsonValue list = *list_project_files(projects, page.offset, page.limit);
        std::string names;
        for (const JsonValue& file : *list.find("files")->get<JsonValue::Array>()) {
            names += file.find("name")->get<std::string>()->substr(0, 1) + " ";
        }
        EXPECT_EQ(names, page.names);
        EXPECT_EQ(*list.find("total"), JsonValue(2));
        EXPECT_EQ(*list.find("next_offset"), page.next);
    }
    // A folder that doesn't exist gives an empty list instead of an error.
    EXPECT_EQ(json_text(*list_project_files(projects / "none", 0, 100)),
              R"({"files":[],"next_offset":null,"total":0})");
}

// Expects three entries: hidden names, links, files with a second hard link and files of no known
// kind are left out. "B.MP4" comes before "b.png" because capitals have lower codes, and "icons"
// has neither kind nor size as it is a folder.
TEST_F(ProjectFiles, AssetsAreListed) {
    for (std::string_view name : {"assets/b.png", "assets/B.MP4", "assets/notes.txt", "assets/.hidden.png"})
        write(name);
    write("assets/twice.png");
    fs::create_hard_link(projects / "assets/twice.png", projects / "assets/again.png");
    fs::create_symlink(projects / "assets/b.png", projects / "assets/link.png");
    fs::create_directories(projects / "assets/icons");
    fs::create_directories(projects / "assets/.cache");
    auto assets = list_project_assets(projects, "assets");
    ASSERT_TRUE(assets);
    EXPECT_THAT(*assets,
                testing::ElementsAre(ListedAsset{"B.MP4", AssetKind::Video, 1},
                                     ListedAsset{"b.png", AssetKind::Image, 1}, ListedAsset{"icons"}));
    // The missing folder of films counts as empty, but a missing folder named below it is an
    // error.
    EXPECT_TRUE(list_project_assets(projects / "none", "")->empty());
    EXPECT_EQ(code(list_project_assets(projects / "none", "assets")), "file");
}

// Each block ends the life of its temporary file, so the destructor has run before the next step.
// The first file is moved to its place, the second finds that place taken and the third can't be
// written completely.
TEST_F(ProjectFiles, ANewFileIsCompleteOrGone) {
    const fs::path target = projects / "a.stage.json";
    {
        auto file = TemporaryFile::create(projects);
        ASSERT_TRUE(file && file->write("new"));
        ASSERT_TRUE(file->move_to(target));
    }
    {
        auto second = TemporaryFile::create(projects);
        ASSERT_TRUE(second && second->write("other"));
        // `replace` isn't set, so the first film must survive. Its text is compared further down.
        EXPECT_EQ(second->move_to(target).error(), std::errc::file_exists);
    }
    // Simulates a full disk.
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit before;
    ::getrlimit(RLIMIT_FSIZE, &before);
    // Only the soft limit is lowered. The hard one stays, so that the old value can be set again
    // afterwards.
    const rlimit small = {1000, before.rlim_max};
    ::setrlimit(RLIMIT_FSIZE, &small);
    {
        auto third = TemporaryFile::create(projects);
        // The first write can take 1000 of the 5000 bytes and the next one fails, so this also
        // covers the loop for partial writes.
        EXPECT_EQ(third->write(std::string(5000, 'x')).error(), std::errc::file_too_large);
    }
    ::setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_EQ(**read_project_file_text(target), "new");
    // Looks like a file left by a killed run. It lies in a subfolder, so the clean-up must search
    // below the top folder too.
    write("assets/.tmpaB3xYz.png");
    remove_left_over_files(projects);
    EXPECT_TRUE(fs::is_empty(projects / "assets"));
    size_t files = 0;
    for (const auto& entry : fs::directory_iterator(projects)) files += entry.is_regular_file();
    // Only the finished film is left.
    EXPECT_EQ(files, 1u);
}

// The first duration is 1 hour, 2 minutes and 3.5 seconds: 3600 + 120 + 3.5 = 3723.5. In the
// second case the duration is "N/A", and the value in a later line must not be taken in its place.
// The third has lines with other indents and a stream of another input, and none of it may count.
TEST(Probe, ReadsWhatFfmpegSays) {
    const struct {
        std::string_view output;
        std::optional<double> duration;
        bool video, audio;
    } cases[] = {
        {"Input #0\n  Duration: 01:02:03.50, start: 0\r\n  Stream #0:0(und): Video: h264\r\n", 3723.5, true,
         false},
        {"  Duration: N/A, start\n    Stream #0:1: Audio: mp3\n  Duration: 00:00:01.00\n", {}, false, true},
        {"    Duration: 00:00:01.00\nStream #1:0: Video: x\n", {}, false, false},
        {"  Duration: 00:01\n", {}, false, false},
        {"", {}, false, false},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(probed_duration(c.output), c.duration) << c.output;
        EXPECT_EQ(has_probed_stream(c.output, AssetKind::Video), c.video) << c.output;
        EXPECT_EQ(has_probed_stream(c.output, AssetKind::Audio), c.audio) << c.output;
    }
}

TEST_F(ProjectFiles, ContentMustBeWhatTheNameSays) {
    const std::optional<fs::path> ffmpeg = find_ffmpeg();
    ASSERT_TRUE(ffmpeg);
    // A failed assertion in here leaves only the lambda and not the test, so later cases would
    // then fail as well.
    auto make = [&](std::string_view name, std::initializer_list<std::string_view> arguments) {
        ChildCommand command{*ffmpeg};
        command.add({"-v", "error", "-f", "lavfi", "-i"}).add(arguments).add({(projects / name).native()});
        ASSERT_TRUE(run_child(std::move(command)));
    };
    make("a.jpg", {"color=s=16x16", "-frames:v", "1"});
    make("a.png", {"color=s=16x16", "-frames:v", "1"});
    make("a.wav", {"sine=d=1.5"});
    // The content is sound while the name suggests video: it must pass as audio and fail as video.
    // The PNG renamed to .jpg passes, since both are images.
    fs::copy_file(projects / "a.wav", projects / "sound.mp4");
    fs::copy_file(projects / "a.png", projects / "renamed.jpg");
    // A playlist that names another file isn't a video itself and must be refused for every kind
    // tried below.
    write("list.mp4", "#EXTM3U\n#EXTINF:1,\n/etc/passwd\n");
    // The length is given because the text contains zero bytes, at the first of which it would
    // otherwise end.
    write("a.ttf", std::string_view("\0\1\0\0rest", 8));
    write("short.ttf", "abc");
    write("woff.ttf", "wOFF");

    const struct {
        std::string_view name;
        AssetKind kind;
        std::string_view code;
        std::optional<double> duration = {};
    } cases[] = {
        {"a.jpg", AssetKind::Image, ""},
        {"a.png", AssetKind::Image, ""},
        {"renamed.jpg", AssetKind::Image, ""},
        {"a.wav", AssetKind::Audio, "", 1.5},
        {"a.wav", AssetKind::Audio, "", 1.5},
        {"sound.mp4", AssetKind::Audio, "", 1.5},
        {"sound.mp4", AssetKind::Video, "invalid_asset"},
        {"list.mp4", AssetKind::Video, "invalid_asset"},
        {"list.mp4", AssetKind::Image, "invalid_asset"},
        {"gone.mp4", AssetKind::Video, "invalid_asset"},
        {"a.ttf", AssetKind::Font, ""},
        {"short.ttf", AssetKind::Font, "file"},
        {"woff.ttf", AssetKind::Font, "invalid_asset"},
    };
    for (const auto& c : cases) {
        auto checked = verify_asset_content(projects / c.name, c.kind);
        EXPECT_EQ(code(checked), c.code) << c.name;
        // On an error, value_or returns the expected duration itself, so this line compares only
        // the successful cases.
        EXPECT_EQ(checked.value_or(c.duration), c.duration) << c.name;
    }
}

TEST_F(ProjectFiles, BatchFilesAreNamedAndLookedInto) {
    // The kind follows from the extension and not from the top folder, so an image below "fonts"
    // is fine. The top folder is needed and its case matters. A path may have eight parts, as in
    // the first .wav case. The second has nine and is refused.
    const struct {
        std::string_view path, result;  // the kind, or the error's code
    } names[] = {
        {"assets/logo.PNG", "image"},
        {"fonts/cover.png", "image"},
        {"assets/readme", "shape"},
        {"logo.png", "unsafe_path"},
        {"Assets/x.png", "unsafe_path"},
        {"assets/../x.png", "unsafe_path"},
        {"assets//x.png", "unsafe_path"},
        {"assets/1/2/3/4/5/6/x.wav", "audio"},
        {"assets/1/2/3/4/5/6/7/x.wav", "unsafe_path"},
    };
    for (const auto& c : names) {
        auto kind = check_batch_file_path(c.path);
        EXPECT_EQ(kind ? asset_kind_names[size_t(*kind)] : code(kind), c.result) << c.path;
    }

    // The sample is twice as wide as it is high, so swapped sides would be noticed.
    for (std::string_view name : {"a.png", "a.jpg", "a.webp", "a.bmp"}) {
        ChildCommand command{*find_ffmpeg()};
        command.add({"-v", "error", "-f", "lavfi", "-i", "testsrc=s=20x10", "-frames:v", "1"});
        ASSERT_TRUE(run_child(command.add({(projects / name).native()})));
        auto info = inspect_batch_asset(name, AssetKind::Image, *read_file(projects / name));
        ASSERT_TRUE(info) << name;
        EXPECT_EQ(*info->get("width"), JsonValue(20)) << name;
        EXPECT_EQ(*info->get("height"), JsonValue(10)) << name;
    }
    // Returns the message instead of the code, since these refusals differ in their wording. Each
    // message starts with the given name, here "x".
    auto reason = [](AssetKind kind, std::string_view bytes) {
        auto info = inspect_batch_asset("x", kind, bytes);
        return info ? "" : std::string(info.error().detail("message"));
    };
    EXPECT_EQ(reason(AssetKind::Image, "GIF89a"), "x: 그림 형식을 알 수 없습니다.");
    // The signature alone is enough to recognise a PNG, but the header with its size is missing.
    EXPECT_EQ(reason(AssetKind::Image, "\x89PNG\r\n\x1a\n"), "x: 그림 머리를 읽지 못했습니다.");
    // Two bytes are enough to pass as this format, even though no size can be read from them.
    EXPECT_EQ(reason(AssetKind::Image, "BM"), "");
    EXPECT_THAT(reason(AssetKind::Font, "wOFF"), testing::StartsWith("x: "));

    // The folders are created, but the file is not.
    EXPECT_EQ(*ensure_batch_folder(projects, "assets/a/b/x.png"), projects / "assets/a/b");
    // The link stays within the folder of films and is refused nevertheless.
    fs::create_directory_symlink(projects / "assets/a", projects / "fonts");
    EXPECT_EQ(code(ensure_batch_folder(projects, "fonts/x.ttf")), "unsafe_path");
}

}  // namespace
}  // namespace app
