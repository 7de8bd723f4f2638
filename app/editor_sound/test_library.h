// An empty data folder for tests of the sound library.
#pragma once

#include "files/test_folder.h"
#include "media/library.h"
#include "system/tools.h"

namespace app {

class TestLibrary : public InFolder {
  protected:
    TestLibrary() { set_app_data_dir(folder); }

    // Makes the sound count as used by a project of the timeline.
    void use_in_project(const std::string& path) {
        ASSERT_FALSE(*is_editor_media_file(path));  // creates the table
        auto database = *open_main_db();
        ASSERT_TRUE(database.query(
            "INSERT INTO editor_media VALUES (?1, 'p', 'audio', 'n', ?1, 1, 0, 0, 0, 1, 0)", {path}));
    }
};

}  // namespace app
