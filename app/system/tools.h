// The application's data folder, and the programs that it starts.
#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <semaphore>

#include "base/process/process.h"
#include "base/result.h"

namespace app {

// Identifies the application to the desktop, in its data folder and in the keyring.
inline constexpr std::string_view app_identifier = "local.stage.Studio";

// Returns the folder for this user's documents and settings, without creating it.
stage::Result<std::filesystem::path, std::string> app_data_dir();
// Creates it if it is missing. Only this user can read what is inside.
stage::Result<std::filesystem::path, std::string> make_app_data_dir();
// Also creates missing folders above it.
stage::Result<void, std::string> make_private_folder(const std::filesystem::path& folder);
// Denies all other users access to a file or folder. Some drives have no permissions, and no users either.
void make_private(const std::filesystem::path& path);
// Replaces the data folder. Tests and drivers call it before anything asks for the folder.
void set_app_data_dir(std::filesystem::path folder);
bool is_app_data_dir_chosen();

// The ffmpeg that comes with the program.
std::optional<std::filesystem::path> find_shipped_ffmpeg();
// Prefers that one over others in the tool folders.
std::optional<std::filesystem::path> find_ffmpeg();

// The folders that are searched for the user's tools, in this order. Read again each time.
std::vector<std::filesystem::path> tool_search_dirs();
// Searches folder by folder; the first one that has any of these names wins.
std::optional<std::filesystem::path> find_tool_in_search_path(std::initializer_list<std::string_view> names);
// Starts a program, given by path or name. It finds other tools in the same folders.
stage::ChildCommand new_tool_command(std::string program);
// For work on the video library, which may take hours. The program is ended if it does nothing for ten
// minutes, and together with this one, as the next run would write to the same files.
stage::ChildCommand new_library_command(std::string program);
stage::ChildCommand for_library(stage::ChildCommand command);
// Ends all of these programs. No more can be started afterwards.
void end_library_tools();

// Limits how many runs of ffmpeg there are at once. Others wait their turn.
class RunLimiter {
  public:
    explicit RunLimiter(std::ptrdiff_t runs) : free_(runs) {}
    class Place {
      public:
        explicit Place(RunLimiter& limiter) : limiter_(&limiter) { limiter.free_.acquire(); }
        Place(Place&& other) : limiter_(std::exchange(other.limiter_, nullptr)) {}
        ~Place() {
            if (limiter_) limiter_->free_.release();
        }

      private:
        RunLimiter* limiter_;
    };
    Place take() { return Place(*this); }

  private:
    std::counting_semaphore<64> free_;
};
RunLimiter& ffmpeg_probe_limiter();
RunLimiter& ffmpeg_extract_limiter();

}  // namespace app
