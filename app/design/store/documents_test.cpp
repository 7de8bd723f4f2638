// Tests designs on disk: nothing may be lost, even if others write, rename or delete files at the same time.
#include "design/store/documents.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <fstream>
#include <thread>

#include "base/sha256.h"
#include "files/test_folder.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;
using testing::IsEmpty;
namespace fs = std::filesystem;

// The helpers return either the wanted value or the error code as one string, so a test can
// compare both outcomes with a single EXPECT_EQ. The root folder isn't made here: the first write
// creates it.
class Designs : public InFolder {
  protected:
    const fs::path root = folder / "designs";

    std::string write(const std::string& name, std::string_view text, std::optional<std::string> base = {}) {
        auto meta = write_design(root, name, base, text);
        return meta ? meta->hash : meta.error().code;
    }
    std::string text(const std::string& name) {
        auto design = read_design(root, name);
        return design ? design->bytes : design.error().code;
    }
    std::vector<std::string> names() {
        const auto designs = list_designs(root);
        std::vector<std::string> names;
        for (const auto& design : *designs) names.push_back(design.name);
        return names;
    }
    std::string png(char color) {
        // The length is given because the text contains null bytes: 8 for the signature, 4 for the
        // chunk length, 4 for "IHDR" and 4 each for a width and height of 1 make 24. The added
        // character makes pictures differ.
        return std::string("\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\0\1\0\0\0\1", 24) + color;
    }
};

TEST_F(Designs, AreNamedSoThatEveryMachineTakesThem) {
    const std::string syllable = "가";
    auto times = [](const std::string& text, int count) {
        std::string all;
        while (count--) all += text;
        return all;
    };
    // The longest names that pass are 100 letters or 60 syllables. A syllable takes 3 bytes, so
    // 180 bytes pass, while the 61 syllables below, 183 bytes, are refused although they are far
    // fewer than 100 characters.
    for (const std::string& name : {std::string("a.b"), std::string("COM10"), std::string("CONSOLE"),
                                    std::string(100, 'a'), times(syllable, 60)}) {
        EXPECT_TRUE(check_design_name(name)) << name;
    }
    // Device names count even with a superscript digit, and whatever follows the first dot or the
    // space before it is ignored. "COM10" and "CONSOLE" above only begin like one and pass.
    const std::pair<std::string, std::string_view> refused[] = {
        {"", "비어 있습니다"},
        {" a", "앞뒤에 공백이 있습니다"},
        {std::string(101, 'a'), "너무 깁니다(100자 이하)"},
        {times(syllable, 61), "너무 깁니다(100자 이하)"},
        {"..", "점으로 시작하거나 끝납니다"},
        {"a/b", "경로 구분자나 윈도우에서 쓸 수 없는 글자가 있습니다"},
        {"a\tb", "경로 구분자나 윈도우에서 쓸 수 없는 글자가 있습니다"},
        {"com¹.v2", "윈도우의 장치 이름입니다"},
        {"CON .txt", "윈도우의 장치 이름입니다"},
    };
    for (const auto& [name, reason] : refused) {
        const auto checked = check_design_name(name);
        ASSERT_FALSE(checked) << name;
        EXPECT_EQ(checked.error().message, "파일 이름을 쓸 수 없습니다: " + std::string(reason));
    }
}

TEST_F(Designs, AreOverwrittenOnlyInTheVersionThatWasRead) {
    EXPECT_THAT(names(), IsEmpty());
    // `other` is a well-formed hash that belongs to no version, so it gets past the format check
    // and reaches the comparison.
    const std::string first = write("poster", "{}"), other = digest_hex(sha256("x"));
    EXPECT_EQ(write("poster", "[]"), "exists");
    EXPECT_EQ(write("poster", "[]", other), "conflict");
    // One digit short, so it is refused before the disk is looked at.
    EXPECT_EQ(write("poster", "[]", first.substr(1)), "bad_args");
    EXPECT_EQ(write("gone", "[]", first), "missing");
    // The hash is right here, so only the second JSON value can be the reason.
    EXPECT_EQ(write("poster", "{} {}", first), "invalid_json");
    EXPECT_EQ(text("poster"), "{}");
    const std::string second = write("poster", "[1]", first);
    EXPECT_EQ(text("poster"), "[1]");

    // Writing the same bytes doesn't touch the file.
    const fs::path file = root / "poster.design.json";
    // Set back an hour, because a rewrite within the same clock tick would otherwise go unnoticed.
    const auto before = fs::last_write_time(file) - std::chrono::hours(1);
    fs::last_write_time(file, before);
    EXPECT_EQ(write("poster", "[1]", second), second);
    EXPECT_EQ(fs::last_write_time(file), before);
    EXPECT_EQ(fs::status(file).permissions(), fs::perms::owner_read | fs::perms::owner_write);
}

TEST_F(Designs, HaveOneWinnerAmongWritersOfOneVersion) {
    const std::string base = write("poster", "0");
    std::atomic<int> written = 0, refused = 0;
    {
        // The threads are joined at the end of this block, so both counters are final when they
        // are compared.
        std::vector<std::jthread> writers;
        for (int i = 1; i <= 8; ++i) {
            writers.emplace_back([&, i] {
                const std::string code = write("poster", std::to_string(i), base);
                // Any other error would count as written, so the exact numbers below also rule
                // those out. The first writer finds the hash of "0", the other seven find a newer
                // one.
                ++(code == "conflict" ? refused : written);
            });
        }
    }
    EXPECT_EQ(written, 1);
    EXPECT_EQ(refused, 7);
}

TEST_F(Designs, StayAsTheyWereWhenTheDiskIsFull) {
    const std::string base = write("poster", "1");
    // Writing past the limit raises SIGXFSZ, which would end the test program. Once it is ignored,
    // the write fails with an error that is reported as "io".
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit before;
    ::getrlimit(RLIMIT_FSIZE, &before);
    // Only the soft limit is lowered, so it can be raised again afterwards. The texts have 5002
    // bytes, well over 1000.
    const rlimit small = {1000, before.rlim_max};
    ::setrlimit(RLIMIT_FSIZE, &small);
    EXPECT_EQ(write("poster", "[" + std::string(5000, ' ') + "]", base), "io");
    EXPECT_EQ(write("new", "[" + std::string(5000, ' ') + "]"), "io");
    ::setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_EQ(text("poster"), "1");
    // Just the file of "poster": neither failed write may leave a temporary file behind.
    EXPECT_EQ(std::distance(fs::directory_iterator(root), {}), 1);
}

TEST_F(Designs, TakeTheirThumbnailsAlong) {
    write("a", "1");
    write("b", "2");
    EXPECT_TRUE(write_thumbnail(root, "a", png('a')));
    // A taken name must be refused before the design or its picture moves.
    EXPECT_EQ(rename_design(root, "a", "b").error().code, "exists");
    EXPECT_EQ(text("a") + text("b"), "12");
    // On a disk that ignores case, "A" already exists as the file of "a", yet the rename must
    // work.
    EXPECT_TRUE(rename_design(root, "a", "A")->has_thumbnail);
    EXPECT_TRUE(duplicate_design(root, "A", "c")->has_thumbnail);
    EXPECT_EQ(read_thumbnail(root, "c"), png('a'));
    EXPECT_EQ(read_thumbnail(root, "b"), "");
    EXPECT_EQ(duplicate_design(root, "A", "b").error().code, "exists");
    EXPECT_EQ(write_thumbnail(root, "A", "\xff\xd8\xff").error().code, "invalid_image");
    EXPECT_EQ(write_thumbnail(root, "none", png('a')).error().code, "not_found");
    EXPECT_THAT(names(), ElementsAre("A", "b", "c"));
}

TEST_F(Designs, FindFreeNamesForCopies) {
    write("보고서", "1");
    EXPECT_EQ(duplicate_design(root, "보고서", {})->name, "보고서 사본");
    EXPECT_EQ(duplicate_design(root, "보고서", {})->name, "보고서 사본 2");
    std::string longest;
    for (int i = 0; i < 60; ++i) longest += "가";
    write(longest, "1");
    // 57 syllables and " 사본" take 171 + 7 = 178 bytes, and " 2" brings them to 180. With 58
    // syllables the numbered name would have 183 bytes, which is too long.
    EXPECT_EQ(duplicate_design(root, longest, {})->name, longest.substr(0, 57 * 3) + " 사본");
    EXPECT_EQ(duplicate_design(root, longest, {})->name, longest.substr(0, 57 * 3) + " 사본 2");
}

TEST_F(Designs, ComeBackFromTheTrash) {
    // The trash must work before its folder exists.
    EXPECT_THAT(*list_trash(root), IsEmpty());
    EXPECT_EQ(empty_trash(root), 0);
    write("poster", "1");
    write_thumbnail(root, "poster", png('1'));
    const auto first = delete_design(root, "poster");
    write("poster", "22");
    const auto second = delete_design(root, "poster");
    ASSERT_TRUE(first && second);
    // The id begins with the time, so two deletions of one name need different times, however
    // quickly they follow each other.
    EXPECT_LT(first->deleted_ms, second->deleted_ms);
    EXPECT_EQ(second->size, 2);
    EXPECT_THAT(names(), IsEmpty());
    EXPECT_EQ(read_thumbnail(root, "poster"), "");

    write("poster", "3");
    // A name that the caller asks for is never swapped for another, unlike the old name in the
    // next call.
    EXPECT_EQ(restore_design(root, first->id, "poster").error().code, "exists");
    const auto restored = restore_design(root, first->id, {});
    ASSERT_TRUE(restored);
    EXPECT_EQ(restored->name, "poster 2");
    EXPECT_TRUE(restored->has_thumbnail);
    EXPECT_EQ(text("poster 2"), "1");
    // An id must not lead out of the trash folder.
    EXPECT_EQ(restore_design(root, "1~../a", {}).error().code, "not_found");

    // None of these is "TIME~NAME" with a usable time: no ending, no digits, an empty time, and a
    // number too large for 64 bits.
    for (const char* name :
         {"notes.txt", "x~a.design.json", "~a.design.json", "99999999999999999999~a.design.json"}) {
        std::ofstream(root / "trash" / name) << "somebody else's";
    }
    // Only the second deletion is left, as the first was restored. The four foreign files are
    // neither counted nor removed.
    ASSERT_EQ(list_trash(root)->size(), 1);
    EXPECT_EQ(empty_trash(root), 1);
    EXPECT_EQ(std::distance(fs::directory_iterator(root / "trash"), {}), 4);
}

TEST_F(Designs, DontFollowLinks) {
    const fs::path secret = folder / "secret";
    std::ofstream(secret) << "1";
    write("a", "1");
    fs::create_symlink(secret, root / "link.design.json");
    // Both names now have a link count of 2, so "a" is refused as well and the list is empty until
    // the twin is removed.
    fs::create_hard_link(root / "a.design.json", root / "twin.design.json");
    EXPECT_THAT(names(), IsEmpty());
    for (const char* name : {"link", "twin"}) {
        EXPECT_EQ(text(name), "unsafe_path");
        EXPECT_EQ(write(name, "2"), "unsafe_path");
        EXPECT_EQ(delete_design(root, name).error().code, "unsafe_path");
    }
    fs::remove(root / "twin.design.json");
    // With the trash leading elsewhere, the deletion must fail before the design is moved.
    fs::create_directory_symlink(folder, root / "trash");
    EXPECT_EQ(delete_design(root, "a").error().code, "unsafe_path");
    EXPECT_EQ(text("a"), "1");
}

}  // namespace
}  // namespace app
