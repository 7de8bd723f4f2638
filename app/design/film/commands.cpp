#include "design/film/commands.h"

#include <unistd.h>

#include <map>

#include "base/message.h"
#include "base/text/base64.h"
#include "command/page_requests.h"
#include "design/film/pushed_film.h"
#include "files/chosen_files.h"
#include "media/server.h"
#include "platform/platform.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

struct BeginFilmArgs {
    std::string path;
    uint32_t fps = 0, width = 0, height = 0;
    std::optional<std::string> sound_job;
};
constexpr auto json_record(BeginFilmArgs*) {
    return json_members(
        "BeginFilmArgs", json_member<&BeginFilmArgs::path>("outputPath", Required),
        json_member<&BeginFilmArgs::fps>("fps", Required),
        json_member<&BeginFilmArgs::width>("width", Required),
        json_member<&BeginFilmArgs::height>("height", Required),
        json_member<&BeginFilmArgs::sound_job>("audioJobId", Always, or_null<json_form<std::string>>));
}

using FilmPtr = std::shared_ptr<PushedFilm>;

// The films that pages are making, by ID. Its lock is never held during writing.
class PushedFilms {
  public:
    std::string add(FilmPtr film) {
        std::lock_guard guard(lock_);
        // A closed page never ends its film, so the oldest film is dropped if there are too many.
        if (films_.size() >= max_films) films_.erase(films_.begin());
        uint64_t time = unix_time_ms();
        const auto id = [&] { return fill("mp4_{}_{}", ::getpid(), time); };
        while (films_.contains(id())) ++time;
        films_[id()] = std::move(film);
        return id();
    }
    FilmPtr find(const std::string& id) {
        std::lock_guard guard(lock_);
        const auto at = films_.find(id);
        return at == films_.end() ? nullptr : at->second;
    }
    FilmPtr take(const std::string& id) {
        std::lock_guard guard(lock_);
        const auto film = films_.extract(id);
        return film ? film.mapped() : nullptr;
    }
    void cancel_all() {
        std::lock_guard guard(lock_);
        for (const auto& [id, film] : films_) film->cancel();  // any push still running then fails
        films_.clear();
    }

  private:
    static constexpr size_t max_films = 8;
    std::mutex lock_;
    std::map<std::string, FilmPtr> films_;
};
PushedFilms& films() {
    static auto* all = new PushedFilms;
    return *all;
}

Refusal unknown_session() {
    return "인코딩 세션을 찾을 수 없어요";
}

// Returns the sound file of a job, if its video had sound.
std::optional<fs::path> sound_of(const std::optional<std::string>& job) {
    constexpr uintmax_t least_size = 512;  // a file with only a header has no sound
    const auto data = app_data_dir();
    if (!job || !is_video_job_id(*job) || !data) return std::nullopt;
    const fs::path sound = *data / "videos" / *job / "audio.wav";
    std::error_code error;
    const uintmax_t size = fs::file_size(sound, error);
    return !error && size > least_size ? std::optional(sound) : std::nullopt;
}

Answer<std::string> foundry_mp4_begin(Caller& caller, const BeginFilmArgs& args) {
    const fs::path path = args.path;
    if (!path.is_absolute() || !caller.find<ChosenFiles>()->has(path)) {
        return fail(Refusal("저장할 파일을 선택하세요."));
    }
    return films().add(
        TRY(PushedFilm::begin({path, args.fps, args.width, args.height, sound_of(args.sound_job)})));
}

// Reads an address like data:image/jpeg;base64,… or just the part after its comma.
Answer<std::string> picture_bytes(std::string_view text) {
    text.remove_prefix(text.find(',') + 1);
    auto bytes = base64_bytes(text);
    if (bytes) return *std::move(bytes);
    return fail(Refusal(fill("프레임 이미지 디코딩 실패: {}", bytes.error())));
}

Answer<void> foundry_mp4_push_frames(Caller&, const std::string& session,
                                     const std::vector<std::string>& frames) {
    std::vector<std::string> pictures;
    for (const std::string& frame : frames) pictures.push_back(TRY(picture_bytes(frame)));
    const FilmPtr film = films().find(session);
    if (!film) return fail(unknown_session());
    std::lock_guard guard(film->lock);
    TRY(film->push(pictures));
    return {};
}

Answer<std::string> foundry_mp4_finish(Caller& caller, const std::string& session) {
    const FilmPtr film = films().find(session);
    if (!film) return fail(unknown_session());
    std::lock_guard guard(film->lock);
    if (films().find(session) != film) return fail(unknown_session());  // it ended in the meantime
    const auto finished = film->finish();
    films().take(session);  // only now, so that it can still be cancelled until here
    TRY(finished);
    (void)caller.find<Platform>()->reveal(film->path());  // the film is complete even if this fails
    return film->path().string();
}

// Anything that is still pushing to the film or finishing it fails and releases it.
Answer<void> foundry_mp4_abort(Caller&, const std::string& session) {
    if (const FilmPtr film = films().take(session)) film->cancel();
    return {};
}

constexpr CommandRow rows[] = {
    row<foundry_mp4_begin>("foundry_mp4_begin"),
    row<foundry_mp4_push_frames, "sessionId", "framesBase64">("foundry_mp4_push_frames"),
    row<foundry_mp4_finish, "sessionId">("foundry_mp4_finish"),
    row<foundry_mp4_abort, "sessionId">("foundry_mp4_abort"),
};

}  // namespace

const std::span<const CommandRow> pushed_film_commands = rows;

// When the program quits, unfinished films are removed.
const FolderLife design_film_life = {.quitting = [](App&) { films().cancel_all(); }};

}  // namespace app
