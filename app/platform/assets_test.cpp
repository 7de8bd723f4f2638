/*
 * Checks which file a path leads to, using the pages that were really built, and which scripts of
 * a page get a hash. The first test is skipped without those pages; the second needs no files.
 */
#include "platform/assets.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "base/files.h"

namespace app {
namespace {

TEST(Assets, PathsThatAreNoFileGetTheIndexPage) {
    const std::string folder = STAGE_SOURCE_DIR "/ui/build";
    if (!std::filesystem::exists(folder + "/index.html")) GTEST_SKIP() << "the pages aren't built";
    const auto index = stage::read_file(folder + "/index.html");
    // The last two try to climb out of the folder, once plainly and once with escaped dots.
    for (const char* path :
         {"", "/", "/window/menu", "/design/", "/../index.html", "/%2e%2e/%2e%2e/package.json"}) {
        const auto found = get_frontend_asset(path);
        ASSERT_TRUE(found) << path;
        EXPECT_EQ(found->key, "/index.html") << path;
        EXPECT_EQ(*found->bytes, *index);
    }
    // Looks up each entry by its file name alone, so this folder must not contain others.
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder + "/app")) {
        const auto found = get_frontend_asset("/app/" + entry.path().filename().string());
        EXPECT_EQ(*found->bytes, stage::read_file(entry.path()).value());
    }
    EXPECT_FALSE(asset_csp_hashes(*get_frontend_asset("/")).empty());
}

TEST(Assets, PoliciesListInlineScripts) {
    const auto hashes = inline_script_hashes(
        R"(<script>a()</script><script src="/b.js"></script><script type="x"></script>)");
    // The script with a `src` is left out. The empty one counts in spite of its type, which makes
    // two.
    EXPECT_THAT(hashes,
                testing::ElementsAre("'sha256-qVpDBgj7bpq5hMAcGp3AOc79J3Y1Z4HvySTwKrWDoy4='", testing::_));
}

}  // namespace
}  // namespace app
