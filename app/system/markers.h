// Empty files in the data folder that record what is saved or switched off, which saves opening the keyring
// just to find out. Errors are the system's texts.
#pragma once

#include <fstream>

#include "system/tools.h"

namespace app {

inline bool has_marker(std::string_view name) {
    const auto folder = app_data_dir();
    std::error_code error;
    return folder && std::filesystem::is_regular_file(*folder / name, error);
}

inline stage::Result<void, std::string> put_marker(std::string_view name) {
    const std::filesystem::path folder = TRY(make_app_data_dir());
    if (std::ofstream(folder / name, std::ios::trunc)) return {};
    return stage::fail(std::error_code(errno, std::generic_category()).message());
}

inline stage::Result<void, std::string> remove_marker(std::string_view name) {
    std::error_code ignored;
    std::filesystem::remove(TRY(app_data_dir()) / name, ignored);
    return {};
}

}  // namespace app
