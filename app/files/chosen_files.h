// Where a save dialog of this run pointed: the only places outside the data folder that pages may write to.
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
