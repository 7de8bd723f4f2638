// Files that a request put in their places. They go again unless it succeeds.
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
    // Gives what went wrong with that, if anything.
    std::string remove();

  private:
    std::vector<std::filesystem::path> paths_;
};

}  // namespace app
