#include "base/files.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>

#include "base/sha256.h"

namespace stage {
namespace {

namespace fs = std::filesystem;

struct Files : testing::Test {
    fs::path folder = testing::TempDir() + "stage_files_" + std::to_string(::getpid());
    void SetUp() override { fs::create_directories(folder); }
    void TearDown() override { fs::remove_all(folder); }
    std::string path(const char* name) { return folder / name; }
    size_t entries() { return size_t(std::distance(fs::directory_iterator(folder), {})); }
};

TEST_F(Files, WritesAndReadsWholeFiles) {
    std::string large(3'000'000, 'x');
    for (const std::string& content : {std::string("first"), std::string(), large}) {
        ASSERT_TRUE(write_file(path("a"), content));
        EXPECT_EQ(read_file(path("a")), content);
    }
    EXPECT_EQ(entries(), 1u);
    EXPECT_EQ(read_file(path("none")).error(), "No such file or directory");
    EXPECT_FALSE(read_file(folder));
    EXPECT_GT(read_file("/proc/self/maps")->size(), 0u);  // says that it has no size
}

TEST_F(Files, KeepsLinksAndPermissions) {
    ASSERT_TRUE(write_file(path("real"), "old"));
    fs::permissions(path("real"), fs::perms(0640));
    fs::create_symlink("real", path("link"));
    ASSERT_TRUE(write_file(path("link"), "new"));
    EXPECT_TRUE(fs::is_symlink(path("link")));
    EXPECT_EQ(read_file(path("real")), "new");
    EXPECT_EQ(fs::status(path("real")).permissions(), fs::perms(0640));
}

TEST_F(Files, LeavesNothingBehindAFailure) {
    fs::create_directories(folder / "taken" / "by a folder");
    EXPECT_FALSE(write_file(path("taken"), "x"));
    EXPECT_FALSE(write_file(path("no folder/a"), "x"));
    EXPECT_EQ(entries(), 1u);
}

TEST(Sha256, DigestsWholeAndInPieces) {
    std::string text = "abcdbcdecdefdefgefghfghighijhijkijkljklmklmnlmnomnopnopq";
    Sha256 pieces;
    for (char c : text) pieces.add({&c, 1});
    EXPECT_EQ(digest_hex(pieces.finish()),
              "248d6a61d20638b8e5c026930c3e6039a33ce45964ff2167f6ecedd419db06c1");
    EXPECT_EQ(digest_hex(sha256("")), "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
}

}  // namespace
}  // namespace stage
