// An empty data folder for tests of the sound library.
#pragma once

#include <gtest/gtest.h>

#include "media/library.h"
#include "system/tools.h"

namespace app {

class TestLibrary : public testing::Test {
  protected:
    TestLibrary() {
        const std::filesystem::path memory = "/dev/shm";
        std::string name =
            (exists(memory) ? memory : std::filesystem::temp_directory_path()) / "sound-library-test-XXXXXX";
        folder = mkdtemp(name.data());
        set_app_data_dir(folder);
    }
    ~TestLibrary() override { std::filesystem::remove_all(folder); }

    // As if a project of the timeline had that sound.
    void use_in_project(const std::string& path) {
        ASSERT_FALSE(*is_editor_media_file(path));  // makes its table
        auto database = *open_main_db(*main_db_path());
        ASSERT_TRUE(database.query(
            "INSERT INTO editor_media VALUES (?1, 'p', 'audio', 'n', ?1, 1, 0, 0, 0, 1, 0)", {path}));
    }

    std::filesystem::path folder;
};

}  // namespace app
