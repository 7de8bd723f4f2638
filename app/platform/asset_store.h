// Where the front end's files come from: packed into the program, or in development the folder into which
// they are built.
#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

namespace app {

std::shared_ptr<const std::string> find_stored_asset(const std::string& key);
// Of all files that end in ".js", in the order of their texts.
std::vector<std::string> stored_script_hashes();
// None when they are packed.
std::filesystem::path stored_asset_folder();

}  // namespace app
