// An MP4 made of pictures that a page draws one after another.
#pragma once

#include <csignal>

#include "base/process/process.h"
#include "files/open_file.h"

namespace app {

template <class T>
using FilmResult = stage::Result<T, std::string>;

struct PushedFilmSettings {
    std::filesystem::path path;
    uint32_t fps = 0, width = 0, height = 0;
    std::optional<std::filesystem::path> sound = {};
};
std::vector<std::string> pushed_film_arguments(const PushedFilmSettings& settings, const std::string& target);

// Only one thread may use it at a time, except for `cancel`.
class PushedFilm {
  public:
    static FilmResult<std::shared_ptr<PushedFilm>> begin(PushedFilmSettings settings);

    // Adds pictures, each a complete JPEG file.
    FilmResult<void> push(const std::vector<std::string>& pictures);
    // Completes the film and moves it to its place, replacing an older one.
    FilmResult<void> finish();
    // May be called from any thread. An older film in its place is kept.
    void cancel() { child_->signal(SIGKILL); }

    const std::filesystem::path& path() const { return path_; }
    std::mutex lock;

  private:
    PushedFilm(std::filesystem::path path, TemporaryFile file, stage::ChildProcess encoder)
        : path_(std::move(path)),
          file_(std::move(file)),
          encoder_(std::move(encoder)),
          child_(encoder_.handle()) {}

    std::filesystem::path path_;
    TemporaryFile file_;
    stage::ChildProcess encoder_;
    std::shared_ptr<stage::ChildHandle> child_;
};

}  // namespace app
