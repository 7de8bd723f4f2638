/*
 * Tests reading, writing and moving files against a real folder, and the SHA-256 digests. Each
 * file test starts with an empty folder, so counting its entries shows whether a temporary file
 * was left behind.
 */
#include "base/files.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "base/sha256.h"
#include "base/temp_name.h"

namespace stage {
namespace {

namespace fs = std::filesystem;

struct Files : testing::Test {
    // The process number keeps test programs that run at the same time apart.
    fs::path folder = testing::TempDir() + "stage_files_" + std::to_string(::getpid());
    void SetUp() override { fs::create_directories(folder); }
    void TearDown() override {
        // Builds the path anew, because a test may have pointed the folder at a subfolder.
        fs::remove_all(testing::TempDir() + "stage_files_" + std::to_string(::getpid()));
    }
    std::string path(const char* name) { return folder / name; }
    size_t entries() { return size_t(std::distance(fs::directory_iterator(folder), {})); }
};

TEST_F(Files, WritesAndReadsWholeFiles) {
    std::string large(3'000'000, 'x');
    // The empty text after a longer one shows that no old content remains.
    for (const std::string& content : {std::string("first"), std::string(), large}) {
        ASSERT_TRUE(write_file(path("a"), content));
        EXPECT_EQ(read_file(path("a")), content);
    }
    EXPECT_EQ(entries(), 1u);
    EXPECT_EQ(read_file(path("none")).error(), "No such file or directory");
    EXPECT_FALSE(read_file(folder));
    EXPECT_GT(read_file("/proc/self/maps")->size(), 0u);  // its reported size is 0
}

TEST_F(Files, OnlyRegularOnesOfABoundedSize) {
    // Nobody writes to this pipe, so an open that waits for a writer would hang the test.
    ASSERT_EQ(::mkfifo(path("pipe").c_str(), 0600), 0);
    fs::create_symlink("/dev/zero", path("device"));
    for (const char* name : {"pipe", "device"}) {
        EXPECT_EQ(read_file(path(name)).error(), "Not a regular file");
        EXPECT_EQ(write_file(path(name), "x").error(), "Not a regular file");
    }
    EXPECT_TRUE(fs::is_fifo(path("pipe")));
    ASSERT_TRUE(write_file(path("sparse"), ""));
    // Claims 2^40 bytes, above the default limit of 2^30, but takes up almost no disk space.
    fs::resize_file(path("sparse"), uint64_t(1) << 40);
    EXPECT_EQ(read_file(path("sparse")).error(), "File too large");
    // This file reports size 0, so the limit must also hold while reading.
    EXPECT_EQ(read_file("/proc/self/maps", 10).error(), "File too large");
}

TEST_F(Files, MovesWithoutReplacing) {
    ASSERT_TRUE(write_file(path("a"), "a"));
    ASSERT_TRUE(write_file(path("b"), "b"));
    // Leads nowhere, so a check that follows links would take the name for free.
    fs::create_symlink("nowhere", path("link"));
    for (const char* taken : {"b", "link"}) {
        EXPECT_EQ(move_file_no_replace(path("a"), path(taken)).error(), std::errc::file_exists);
    }
    EXPECT_TRUE(move_file_no_replace(path("a"), path("c")));
    EXPECT_EQ(read_file(path("c")), "a");
    EXPECT_EQ(read_file(path("b")), "b");
    EXPECT_FALSE(fs::exists(path("a")));
}

TEST_F(Files, KilledRunsLeaveNothingForLong) {
    folder /= "fresh";  // each folder is cleaned only once
    fs::create_directory(folder);
    pid_t killed = ::fork();
    if (killed == 0) {
        // The stream is a temporary, closed at the end of this statement, so the file is complete
        // before the child ends. _exit then keeps the child from running the rest of the tests.
        std::ofstream(folder / (make_temp_name() + ".tmp")) << "half";
        ::_exit(0);
    }
    ::waitpid(killed, nullptr, 0);
    std::ofstream(path(".stage-mine.tmp")) << "x";
    EXPECT_EQ(entries(), 2);
    ASSERT_TRUE(write_file(path("a"), "a"));
    EXPECT_TRUE(fs::exists(path(".stage-mine.tmp")));
    // Still two: the write removed the dead child's file and added its own.
    EXPECT_EQ(entries(), 2);
}

TEST_F(Files, KeepsLinksAndPermissions) {
    ASSERT_TRUE(write_file(path("real"), "old"));
    // Differs from the usual permissions of a new file, so keeping them can't be chance.
    fs::permissions(path("real"), fs::perms(0640));
    fs::create_symlink("real", path("link"));
    ASSERT_TRUE(write_file(path("link"), "new"));
    EXPECT_TRUE(fs::is_symlink(path("link")));
    EXPECT_EQ(read_file(path("real")), "new");
    EXPECT_EQ(fs::status(path("real")).permissions(), fs::perms(0640));
}

TEST_F(Files, LeavesNothingBehindAFailure) {
    // A folder that isn't empty can't be replaced by a file.
    fs::create_directories(folder / "taken" / "by a folder");
    EXPECT_FALSE(write_file(path("taken"), "x"));
    EXPECT_FALSE(write_file(path("no folder/a"), "x"));
    EXPECT_EQ(entries(), 1u);
}

TEST(Sha256, DigestsWholeAndInPieces) {
    // These 56 bytes leave no room for the padding and length in one block of 64, so finishing
    // needs a second.
    std::string text = "abcdbcdecdefdefgefghfghighijhijkijkljklmklmnlmnomnopnopq";
    Sha256 pieces;
    for (char c : text) pieces.add({&c, 1});
    EXPECT_EQ(digest_hex(pieces.finish()),
              "248d6a61d20638b8e5c026930c3e6039a33ce45964ff2167f6ecedd419db06c1");
    EXPECT_EQ(digest_hex(sha256("")), "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
}

}  // namespace
}  // namespace stage
