// Tests the order in which the media library lists a project's files.
#include "media/library.h"

#include <gmock/gmock.h>

#include <fstream>

#include "media/test_folder.h"

namespace app {
namespace {

namespace fs = std::filesystem;

TEST(MediaLibrary, FilesThatWereMovedKeepTheirPlaces) {
    const fs::path folder = media_test_folder();
    App& app = *new App;  // never destroyed, since work that an import started may still be running
    const auto bring = [&](const std::string& id, const fs::path& path) {
        fs::create_directories(path.parent_path());
        std::ofstream(path) << "<svg viewBox='0 0 64 32'/>";
        ASSERT_TRUE(import_editor_media_file(app, "moved", id, id, path));
    };
    for (const std::string id : {"one", "two", "three"}) bring(id, folder / (id + ".svg"));
    const auto names = [&] {
        std::vector<std::string> names;
        const auto entries = list_editor_media(app, "moved");
        for (const EditorMediaEntry& entry : *entries) names.push_back(entry.id);
        return names;
    };
    const auto entries = list_editor_media(app, "moved");
    ASSERT_TRUE(order_editor_media(*entries));
    const std::vector<std::string> before = names();
    bring("one", folder / "elsewhere/one.svg");
    EXPECT_EQ(names(), before);
    EXPECT_EQ(load_editor_media("one")->path, folder / "elsewhere/one.svg");
}

}  // namespace
}  // namespace app
