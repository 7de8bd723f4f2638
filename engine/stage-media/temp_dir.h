// Private folders for temporary files.
#pragma once

#include <filesystem>

#include "stage-media/error.h"

namespace stage {

// Deletes the folder with everything in it when destroyed, unless `keep` was called. After a crash, the next
// run deletes it.
class TempMediaDir {
  public:
    TempMediaDir(TempMediaDir&& other) noexcept;
    TempMediaDir& operator=(TempMediaDir&& other) noexcept;
    ~TempMediaDir();

    const std::filesystem::path& path() const { return path_; }
    // Keeps the folder and returns its new path. It gets a visible name, which clean-ups leave alone.
    std::filesystem::path keep();

  private:
    friend MediaResult<TempMediaDir> make_temp_media_name(const std::filesystem::path& beside);
    TempMediaDir(std::filesystem::path path, int lock) : path_(std::move(path)), lock_(lock) {}

    std::filesystem::path path_;  // empty after it was moved from
    int lock_ = -1;               // tells other processes that the folder is in use
    bool kept_ = false;
};

// Creates a folder named ".stage-<process>-<number>" next to the given path.
MediaResult<TempMediaDir> make_temp_media_name(const std::filesystem::path& beside);

// Creates it in the system's folder for temporary files.
MediaResult<TempMediaDir> make_system_temp_dir(std::string_view base_name);

}  // namespace stage
