// Private folders for files that a step needs only while it runs.
#pragma once

#include <filesystem>

#include "stage-media/error.h"

namespace stage {

// Removed with everything in it when it is let go, unless it is kept. After a crash, the next run removes it.
class TempMediaDir {
  public:
    TempMediaDir(TempMediaDir&& other) noexcept;
    TempMediaDir& operator=(TempMediaDir&& other) noexcept;
    ~TempMediaDir();

    const std::filesystem::path& path() const { return path_; }
    // Makes the folder last: it gets a visible name, which no clean-up touches. Gives its path from now on.
    std::filesystem::path keep();

  private:
    friend MediaResult<TempMediaDir> make_temp_media_name(const std::filesystem::path& beside);
    TempMediaDir(std::filesystem::path path, int lock) : path_(std::move(path)), lock_(lock) {}

    std::filesystem::path path_;  // empty: moved away
    int lock_ = -1;               // shows other processes that the folder is in use
    bool kept_ = false;
};

// A new folder ".stage-<process>-<number>" beside that path.
MediaResult<TempMediaDir> make_temp_media_name(const std::filesystem::path& beside);

// In the system's folder for temporary files.
MediaResult<TempMediaDir> make_system_temp_dir(std::string_view base_name);

}  // namespace stage
