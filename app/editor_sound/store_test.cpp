#include "editor_sound/store.h"

#include <gmock/gmock.h>

#include <fstream>

#include "base/files.h"
#include "editor_sound/reuse.h"
#include "editor_sound/test_library.h"

namespace app {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

class SoundStore : public TestLibrary {
  protected:
    SoundEntry add(SoundEntry entry, std::string_view bytes = "sound") {
        auto file = begin_sound_file("mp3");
        EXPECT_TRUE(file && write_sound(*file, bytes));
        auto added = add_sound(std::move(entry), *std::move(file));
        EXPECT_TRUE(added) << added.error().text;
        return *added;
    }
    std::vector<std::string> files_of(const SoundEntry& entry) {
        std::vector<std::string> names;
        std::error_code error;
        for (const auto& file : fs::directory_iterator(fs::path(entry.path).parent_path(), error)) {
            names.push_back(file.path().filename());
        }
        std::ranges::sort(names);
        return names;
    }
};

TEST_F(SoundStore, KeepsWhatItIsGiven) {
    const SoundEntry rain = add({.key = "own:1",
                                 .kind = "sfx",
                                 .source = "own",
                                 .title = "비: 소리",
                                 .about = "\"비\"",
                                 .tags = {"비", "a\"b"},
                                 .seconds = 1.5,
                                 .hit = 0.25});
    EXPECT_EQ(fs::path(rain.path).filename(), "비  소리.mp3");
    EXPECT_EQ(stage::read_file(rain.path), "sound");

    auto database = *open_sound_db();
    const auto found = *get_sound_entry(database, "own:1");
    ASSERT_TRUE(found);
    EXPECT_THAT(found->tags, ElementsAre("비", "a\"b"));
    EXPECT_EQ(found->about, "\"비\"");
    EXPECT_EQ(found->hit, 0.25);
    EXPECT_GT(found->created_at, 1'500'000'000'000);

    ASSERT_TRUE(rename_sound("own:1", "  가랑비 "));
    EXPECT_EQ((*get_sound_entry(database, "own:1"))->title, "가랑비");
    EXPECT_EQ(rename_sound("own:1", " \n").error().text, "이름을 적어 주세요");

    // Without its file, the sound doesn't exist any more.
    fs::remove(rain.path);
    EXPECT_FALSE(*get_sound_entry(database, "own:1"));
    EXPECT_THAT(*list_sound_entries(database), IsEmpty());
}

TEST_F(SoundStore, NeverTouchesFilesThatProjectsUse) {
    const SoundEntry first = add({.key = "eleven:1", .kind = "sfx", .title = "휙"}, "one");
    add({.key = "eleven:1", .kind = "sfx", .title = "휙"}, "two");
    EXPECT_THAT(files_of(first), ElementsAre("휙.mp3"));
    EXPECT_EQ(stage::read_file(first.path), "two");

    use_in_project(first.path);
    const SoundEntry same = add({.key = "eleven:1", .kind = "sfx", .title = "휙"}, "two");
    EXPECT_EQ(same.path, first.path);
    const SoundEntry third = add({.key = "eleven:1", .kind = "sfx", .title = "휙"}, "three");
    EXPECT_THAT(files_of(first), ElementsAre("휙 2.mp3", "휙.mp3"));
    EXPECT_EQ(stage::read_file(third.path), "three");

    ASSERT_TRUE(remove_sound("eleven:1"));
    EXPECT_THAT(files_of(first), ElementsAre("휙.mp3"));
    auto database = *open_sound_db();
    EXPECT_FALSE(*get_sound_entry(database, "eleven:1"));

    // Nothing outside the library is deleted, whatever a row says.
    const fs::path outside = folder / "outside.mp3";
    ASSERT_TRUE(stage::write_file(outside, "mine"));
    ASSERT_TRUE(upsert_sound_entry(database, {.key = "own:2", .kind = "sfx", .path = outside}));
    ASSERT_TRUE(remove_sound("own:2"));
    EXPECT_TRUE(fs::exists(outside));
}

TEST_F(SoundStore, LeavesNothingOfAFileThatWasGivenUp) {
    { auto file = *begin_sound_file("wav"); }
    EXPECT_TRUE(fs::is_empty(folder / "sounds"));
}

TEST_F(SoundStore, FileNames) {
    const std::string hash = "2c70e12b7a0646f92279f427";  // the hash of "key"
    EXPECT_EQ(short_hash_hex({"key"}), hash);
    EXPECT_EQ(short_hash_hex({"a", "b"}), short_hash_hex({"a\x1f"
                                                          "b"}));
    EXPECT_EQ(optional_number_text(0.125), "0.12");
    const std::pair<std::string, std::string> names[] = {
        {"a/b:c", "a b c"},
        {". word", " word"},
        {"", "소리"},
        {"...", "소리"},
        {"\t\x7f", "소리"},
        {"../../x", " .. x"},
        {std::string(60, 'x'), std::string(48, 'x')},
    };
    for (const auto& [title, name] : names) {
        EXPECT_EQ(*sound_file_path("key", title, "wav"), folder / "sounds" / hash / (name + ".wav")) << title;
    }
}

TEST_F(SoundStore, ReusesWhatWasAskedForInNearlyTheSameWords) {
    const auto made = [&](const char* key, const char* kind, const char* about, double seconds) {
        add({.key = key,
             .kind = kind,
             .source = "elevenlabs",
             .title = key,
             .about = about,
             .seconds = seconds});
    };
    made("e:rain", "sfx", "Soft rain on a tin roof", 2);
    made("e:long", "bgm", "잔잔한 피아노", 60);
    made("e:voice", "voice", "안녕하세요 여러분", 3);
    auto database = *open_sound_db();
    const auto find = [&](CheckedAsk ask, const char* key = "none") {
        const auto found = *find_reusable_sound(database, key, ask);
        return found ? found->key : std::string();
    };
    EXPECT_EQ(find({.kind = "sfx", .text = "soft rain, on a tin roof!"}), "e:rain");
    EXPECT_EQ(find({.kind = "sfx", .text = "soft rain on a tin roof", .seconds = 2.5}), "e:rain");
    EXPECT_EQ(find({.kind = "sfx", .text = "soft rain on a tin roof", .seconds = 2.6}), "");
    EXPECT_EQ(find({.kind = "sfx", .text = "hard rain"}), "");
    EXPECT_EQ(find({.kind = "bgm", .text = "잔잔한 피아노", .seconds = 30}), "e:long");
    EXPECT_EQ(find({.kind = "bgm", .text = "잔잔한 피아노", .seconds = 61}), "");
    EXPECT_EQ(find({.kind = "bgm", .text = "잔잔한 피아노", .fresh = true}), "");
    EXPECT_EQ(find({.kind = "voice", .text = "안녕하세요 여러분"}), "");
    EXPECT_EQ(find({.kind = "voice", .text = "x"}, "e:voice"), "e:voice");
}

}  // namespace
}  // namespace app
