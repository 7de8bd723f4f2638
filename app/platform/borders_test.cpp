// Only the folder gtk/ may use the desktop's libraries.
#include <gmock/gmock.h>

#include <filesystem>
#include <regex>

#include "base/files.h"

namespace {

TEST(Borders, OnlyOneFolderIncludesTheDesktopsLibraries) {
    // The character after the name keeps out longer names: "<gio/" and "<glib-" match, "<gtkfoo/"
    // doesn't.
    const std::regex desktop(R"(#include <(gtk|gdk|gio|glib|webkit|jsc|libsoup|libsecret|adwaita)[/.\-])");
    const std::filesystem::path root = STAGE_SOURCE_DIR;
    size_t inside = 0;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(root / "app")) {
        if (entry.path().extension() != ".h" && entry.path().extension() != ".cpp") continue;
        if (!std::regex_search(stage::read_file(entry.path()).value(), desktop)) continue;
        // Compares the direct parent, so a folder within gtk/ doesn't belong.
        const bool belongs = entry.path().parent_path() == root / "app/platform/gtk";
        EXPECT_TRUE(belongs) << entry.path();
        inside += belongs;
    }
    // Without this, a wrong pattern that finds nothing would pass the test.
    EXPECT_GT(inside, 3u);
}

}  // namespace
