// Where the pages' files come from: packed into the program, or during development the folder into which they
// are built.
#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

namespace app {

std::shared_ptr<const std::string> find_stored_asset(const std::string& key);
// Hashes of all files ending in ".js", sorted.
std::vector<std::string> stored_script_hashes();
// Empty if they are packed.
std::filesystem::path stored_asset_folder();

}  // namespace app
