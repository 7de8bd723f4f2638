// All tests here share one folder with the program's data, since the media server keeps using the first.
#pragma once

#include <filesystem>

#include "system/tools.h"

namespace app {

inline const std::filesystem::path& media_test_folder() {
    struct Folder {
        std::filesystem::path path;
        Folder() {
            std::string name = std::filesystem::temp_directory_path() / "media-test-XXXXXX";
            path = mkdtemp(name.data());
            set_app_data_dir(path / "data");
        }
        ~Folder() { std::filesystem::remove_all(path); }
    };
    static const Folder folder;
    return folder.path;
}

}  // namespace app
