/*
 * Checks where tools are searched, how a folder that can't be created is reported, and which lines
 * last_lines keeps. The fixture makes a temporary folder named after the process and puts HOME and
 * PATH back afterwards, since the whole process shares its environment.
 */
#include "system/tools.h"

#include <gmock/gmock.h>

#include <fstream>

#include "system/run_tool.h"

namespace app {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;

// Restores environment variables after a test.
class Tools : public testing::Test {
  protected:
    void SetUp() override {
        // getenv returns null for an unset variable, from which no std::string can be built.
        for (const char* name : {"HOME", "PATH"}) before_.emplace_back(name, std::getenv(name) ?: "");
        folder_ = fs::temp_directory_path() / ("tools-test-" + std::to_string(getpid()));
        fs::create_directories(folder_ / "a");
        // A folder with a tool's name, which the search must not return.
        fs::create_directories(folder_ / "b" / "tool");
    }
    void TearDown() override {
        for (const auto& [name, value] : before_) setenv(name.c_str(), value.c_str(), 1);
        fs::remove_all(folder_);
    }
    fs::path add(std::string_view name) {
        std::ofstream(folder_ / name) << "tool";
        return folder_ / name;
    }

    fs::path folder_;
    std::vector<std::pair<std::string, std::string>> before_;
};

TEST_F(Tools, SearchesTheUsersFoldersInOrder) {
    setenv("HOME", "/me", 1);
    setenv("PATH", "/x::/y:", 1);
    EXPECT_THAT(tool_search_dirs(),
                ElementsAre("/me/.local/bin", "/opt/homebrew/bin", "/usr/local/bin", "/usr/bin", "/x", "",
                            "/y", "", "/home/linuxbrew/.linuxbrew/bin"));
    // Each empty entry shows up as two colons in a row.
    EXPECT_EQ(
        new_tool_command("x").environment.front().value,
        "/me/.local/bin:/opt/homebrew/bin:/usr/local/bin:/usr/bin:/x::/y::/home/linuxbrew/.linuxbrew/bin");
    unsetenv("HOME");
    unsetenv("PATH");
    EXPECT_THAT(tool_search_dirs(), ElementsAre("/opt/homebrew/bin", "/usr/local/bin", "/usr/bin",
                                                "/home/linuxbrew/.linuxbrew/bin"));
    // The colon would split this folder into two entries, so no PATH is passed on.
    setenv("HOME", "/a:b", 1);
    EXPECT_TRUE(new_tool_command("x").environment.empty());
}

TEST_F(Tools, TheFirstFolderWinsOverTheFirstName) {
    // The fixed folders are searched before these two, hence the unlikely file names below.
    setenv("PATH", ((folder_ / "a").string() + ":" + (folder_ / "b").string()).c_str(), 1);
    const fs::path second = add("a/no-such-second");
    add("b/no-such-first");
    EXPECT_EQ(find_tool_in_search_path({"no-such-first", "no-such-second"}), second);
    EXPECT_EQ(find_tool_in_search_path({"tool"}), std::nullopt);  // a folder
}

TEST_F(Tools, AFolderThatCanNotBeMadeIsNamed) {
    // A plain file can't hold a folder, so mkdir fails below it.
    const fs::path folder = add("a/file") / "folder";
    EXPECT_THAT(make_private_folder(folder).error(), testing::HasSubstr(folder.string()));
}

TEST(LastLines, ArePassedOverWhenTheySayNothing) {
    const std::string text = "1\n2\n\n3\r\n4\n5\n6\n7\nframe=1\rframe=2\r8\n 9\n";
    // Blank lines don't count towards the eight, so only "1" is dropped. Of a line redrawn with
    // carriage returns, just the last state "8" remains, and the space before 9 is kept.
    EXPECT_EQ(last_lines(text, 8), "2\n3\n4\n5\n6\n7\n8\n 9");
    EXPECT_EQ(last_lines("\n \n", 8), "");
}

}  // namespace
}  // namespace app
