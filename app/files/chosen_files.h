// Files that were chosen in save dialogs since the program started. Outside the data folder, pages may write
// only to these.
#pragma once

#include <filesystem>
#include <mutex>
#include <set>

namespace app {

class ChosenFiles {
  public:
    void add(const std::filesystem::path& file) {
        std::lock_guard guard(lock_);
        files_.insert(file.lexically_normal());
    }
    bool has(const std::filesystem::path& file) const {
        std::lock_guard guard(lock_);
        return files_.contains(file.lexically_normal());
    }

  private:
    mutable std::mutex lock_;
    std::set<std::filesystem::path> files_;
};

}  // namespace app
