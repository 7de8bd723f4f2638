// Files that a request has added. They are removed if the request fails.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace app {

class PlacedFiles {
  public:
    PlacedFiles() = default;
    PlacedFiles(const PlacedFiles&) = delete;
    ~PlacedFiles() { remove(); }

    void add(std::filesystem::path path) { paths_.push_back(std::move(path)); }
    void keep() { paths_.clear(); }
    // Returns an error message if files couldn't be removed.
    std::string remove();

  private:
    std::vector<std::filesystem::path> paths_;
};

}  // namespace app
