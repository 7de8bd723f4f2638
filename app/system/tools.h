// Where the application keeps its data, and the programs that it starts.
#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <semaphore>

#include "base/process/process.h"
#include "base/result.h"

namespace app {

// Names the application to the desktop, its data folder and its secrets.
inline constexpr std::string_view app_identifier = "local.stage.Studio";

// The folder of this user's documents and settings. Not created here.
stage::Result<std::filesystem::path, std::string> app_data_dir();
// The same, made where it is missing: of this user alone, with all that lies there.
stage::Result<std::filesystem::path, std::string> make_app_data_dir();
// With those above it that are missing.
stage::Result<void, std::string> make_private_folder(const std::filesystem::path& folder);
// Takes a file or folder from all other users. Some drives can't, and know no users either.
void make_private(const std::filesystem::path& path);
// Tests and drivers put a folder of their own in its place, before anything asks for it.
void set_app_data_dir(std::filesystem::path folder);
bool is_app_data_dir_chosen();

// The one that comes with the program.
std::optional<std::filesystem::path> find_shipped_ffmpeg();
// That one, else the first in the tool folders.
std::optional<std::filesystem::path> find_ffmpeg();

// Where tools of the user are looked for, in this order. Read anew each time.
std::vector<std::filesystem::path> tool_search_dirs();
// The first folder that has one of the names decides.
std::optional<std::filesystem::path> find_tool_in_search_path(std::initializer_list<std::string_view> names);
// Starts a program, by path or by name, that finds further ones in the same folders.
stage::ChildCommand new_tool_command(std::string program);
// The same for work on the video library, which may take hours: ended when it does nothing for ten minutes,
// and with this program, whose next run would find it writing to the same files.
stage::ChildCommand new_library_command(std::string program);
stage::ChildCommand for_library(stage::ChildCommand command);
// Ends all of them, for good.
void end_library_tools();

// So many runs of ffmpeg at once, whoever asks: the rest wait their turn.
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
