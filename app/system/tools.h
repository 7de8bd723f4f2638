// Where the application keeps its data, and the programs that it starts.
#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <semaphore>

#include "base/result.h"

namespace app {

// The folder of this user's documents and settings. Not created here.
stage::Result<std::filesystem::path, std::string> app_data_dir();
// Tests and drivers put a folder of their own in its place, before anything asks for it.
void set_app_data_dir(std::filesystem::path folder);

// The one that comes with the program.
std::optional<std::filesystem::path> find_shipped_ffmpeg();
// That one, else the first in the tool folders.
std::optional<std::filesystem::path> find_ffmpeg();
std::optional<std::filesystem::path> find_ffprobe();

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
