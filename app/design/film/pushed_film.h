// An MP4 made of pictures that a page draws one after the other.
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

// One thread at a time, but for `cancel`.
class PushedFilm {
  public:
    static FilmResult<std::shared_ptr<PushedFilm>> begin(PushedFilmSettings settings);

    // JPEG files, whole.
    FilmResult<void> push(const std::vector<std::string>& pictures);
    // Puts the film in its place, over an older one, once it is complete.
    FilmResult<void> finish();
    // From any thread. The film that was there stays.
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
