// Where the application keeps its data, and the programs that it starts.
#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <semaphore>

#include "base/process.h"
#include "base/result.h"

namespace app {

// Names the application to the desktop, its data folder and its secrets.
inline constexpr std::string_view app_identifier = "local.stage.Studio";

// The folder of this user's documents and settings. Not created here.
stage::Result<std::filesystem::path, std::string> app_data_dir();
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
