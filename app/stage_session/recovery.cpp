/*
 * Keeps unsaved work from one run to the next. While the program runs, a thread looks for changes
 * every three seconds and writes them to stage-unsaved.json. At the end, keep_changes() stops the
 * thread, saves a recovery copy among the projects with a note about it, and removes the unsaved
 * file. If that file is still there at the next start, open_film() turns it into such a copy
 * before it creates the session. take_recovered_film() hands out the note once.
 */
#include "stage_session/recovery.h"

#include <algorithm>
#include <condition_variable>
#include <thread>

#include "base/files.h"
#include "base/json/member.h"
#include "base/text/unicode.h"
#include "files/project_files.h"
#include "stage-doc/file/file.h"
#include "stage-kinds/registry.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr std::string_view mark = "복구";

fs::path note_path(const fs::path& projects) {
    return projects.parent_path() / "stage-recovery.json";
}

fs::path unsaved_path(const fs::path& projects) {
    return projects.parent_path() / "stage-unsaved.json";
}

// Returns null for films that were never saved.
JsonValue name_of(const DocumentSnapshot& film) {
    return film.file ? JsonValue(film.file->filename().native()) : JsonValue();
}

// Whether there is anything worth keeping. An empty new film isn't.
bool has_unsaved_work(const DocumentSnapshot& film) {
    const Project& project = film.document();
    // A film with a file counts as soon as it is changed, even if it is now empty. One that was
    // never saved needs media or a layer; fonts or a soundtrack alone don't count.
    return film.dirty && (film.file || !project.media.empty() ||
                          std::ranges::any_of(project.artboards, [](const DocArtboard& board) {
                              return !board.layers.empty();
                          }));
}

// intro 복구, intro 복구 2, …
std::string copy_name(const JsonValue& of, int number) {
    const std::string* file = of.get<std::string>();
    std::string stem = file ? *file : "새 영상";
    // rfind() returns npos without a match, and the minimum then keeps the whole name. For a copy
    // named "intro 복구 2", this line and the next cut leave "intro ", so number 3 gives "intro 복구
    // 3".
    stem.resize(std::min(stem.size(), stem.rfind(project_file_ending)));
    // If the film is itself such a copy, continues its numbers. File names have at most 255 bytes.
    stem.resize(std::min(stem.size(), stem.rfind(mark)));
    // Trimmed after the cut, which may end in a space. Fifty code points take at most 200 bytes in
    // UTF-8, to which two spaces, the mark and a number up to 10000 add 13.
    stem = trim_white_space(truncate_chars(stem, 50));
    if (!stem.empty()) stem += ' ';
    stem += mark;
    if (number > 1) stem += ' ' + std::to_string(number);
    return stem + std::string(project_file_ending);
}

FileResult<TemporaryFile> write_temporary(const fs::path& projects, std::string_view text) {
    std::error_code error;
    // The error is ignored, because creating the file fails and reports it if the folder is
    // missing.
    fs::create_directories(projects, error);
    TemporaryFile file = TRY(TemporaryFile::create(projects));
    TRY(file.write(text));
    // Synced before name_copy() gives the file its name, so that a crash doesn't leave an
    // incomplete film under a proper name.
    TRY(file.sync());
    return file;
}

// Writes the film to a temporary file.
Result<TemporaryFile, std::string> write_copy(const DocumentSnapshot& snapshot) {
    auto text = serialize_document(snapshot.document(), *TRY(part_kind_registry()));
    if (!text) return fail(fmt_save_error(text.error()));
    auto file = write_temporary(snapshot.projects, *text);
    if (!file) return fail(io_error_text(file.error()));
    return *std::move(file);
}

// Gives the copy its name, and returns it.
Result<std::string, std::string> name_copy(TemporaryFile copy, const fs::path& projects,
                                           const JsonValue& of) {
    // Relies on move_to() to fail with file_exists for a taken name, which leaves no gap between a
    // check and the move. Any other error ends the search at once, as does the number 10000.
    for (int number = 1;; ++number) {
        std::string name = copy_name(of, number);
        const auto moved = copy.move_to(projects / name);
        if (moved) return name;
        if (moved.error() != std::errc::file_exists || number == 10000)
            return fail(io_error_text(moved.error()));
    }
}

Result<void, std::string> note_copy(const fs::path& projects, const std::string& name, const JsonValue& of) {
    return write_file(note_path(projects), json_text(JsonValue::Object{{"path", name}, {"of", of}}));
}

}  // namespace

Result<void, std::string> try_recovery_copy(const StageSession& session) {
    const SnapshotPtr snapshot = session.snapshot();
    // The copy is dropped without getting a name. Only whether it could be written matters here.
    if (has_unsaved_work(*snapshot)) TRY(write_copy(*snapshot));
    return {};
}

Result<void, std::string> save_recovery_copy(const StageSession& session) {
    const SnapshotPtr snapshot = session.snapshot();
    if (!has_unsaved_work(*snapshot)) return {};
    const JsonValue of = name_of(*snapshot);
    // The note is written last, so it doesn't name a copy that failed to get its place.
    return note_copy(session.projects(), TRY(name_copy(TRY(write_copy(*snapshot)), session.projects(), of)),
                     of);
}

Result<void, std::string> keep_unsaved_film(const DocumentSnapshot& film) {
    const fs::path path = unsaved_path(film.projects);
    // After a save, for example, nothing is unsaved any more. The old file must go, or the next
    // start would recover outdated work.
    if (!has_unsaved_work(film)) {
        std::error_code error;
        fs::remove(path, error);
        return {};
    }
    auto text = serialize_document(film.document(), *TRY(part_kind_registry()));
    if (!text) return fail(fmt_save_error(text.error()));
    return write_file(path, json_text(JsonValue::Object{{"of", name_of(film)}, {"text", *std::move(text)}}));
}

Result<void, std::string> recover_unsaved_film(const fs::path& projects) {
    const auto kept = read_file(unsaved_path(projects));
    // A missing file is treated as JSON null, so the text stays null and there is nothing to
    // recover, which is a success.
    const auto film = kept ? parse_json(*kept) : Result<JsonValue, JsonFault>(JsonValue());
    const std::string* text = film ? json_at<std::string>(*film, {"text"}) : nullptr;
    std::string name;
    if (text) {
        auto copy = write_temporary(projects, *text);
        if (!copy) return fail(io_error_text(copy.error()));
        name = TRY(name_copy(*std::move(copy), projects, json_at(*film, {"of"})));
    }
    std::error_code error;
    // Errors up to here return early and leave the file for another attempt. It is removed before
    // the note is written, so that a failed note doesn't cause a second copy when the recovery is
    // repeated.
    fs::remove(unsaved_path(projects), error);
    return text ? note_copy(projects, name, json_at(*film, {"of"})) : Result<void, std::string>();
}

JsonValue take_recovered_film(const fs::path& projects) {
    auto text = read_file(note_path(projects));
    if (!text) return {};
    std::error_code error;
    // Removed before it is parsed, so a film is offered only once and a damaged note doesn't come
    // back at each start.
    fs::remove(note_path(projects), error);
    auto note = parse_json(*text);
    const JsonValue* path = note ? note->find("path") : nullptr;
    const std::string* name = path ? path->get<std::string>() : nullptr;
    // The name comes from a file, so it is checked before it is joined to the folder. The copy
    // itself may have been deleted or renamed since.
    const bool is_there = name && stage_project_name_check(*name) && fs::exists(projects / *name, error);
    return is_there ? *std::move(note) : JsonValue();
}

namespace {

bool report(const Result<void, std::string>& done) {
    if (!done) std::fprintf(stderr, "%s\n", done.error().c_str());
    return done.has_value();
}

// Saves unsaved changes while the program is running.
class UnsavedFilm {
  public:
    // The thread uses this object, which must therefore stay at its address, and holds its own
    // reference to the session.
    UnsavedFilm(std::shared_ptr<StageSession> session, bool is_recovered)
        : is_recovered_(is_recovered),
          thread_([this, session = std::move(session)](std::stop_token stop) { keep(*session, stop); }) {}
    // Returns false if the changes of the last run haven't been recovered yet.
    bool stop() {
        // After the join no other thread uses is_recovered_, so it can be read without a lock. A
        // second call finds the thread no longer joinable and returns the same answer.
        thread_.request_stop();
        if (thread_.joinable()) thread_.join();
        return is_recovered_;
    }

  private:
    // Errors, such as a full drive, cause another attempt. Unsaved changes of the last run are never
    // overwritten.
    void keep(const StageSession& session, std::stop_token stop) {
        // The film as it is at the start counts as kept, so nothing is written until the session
        // has another snapshot.
        SnapshotPtr kept = session.snapshot();
        std::unique_lock guard(lock_);
        // Returns the predicate's value: false after three seconds, which runs the loop once more,
        // and true as soon as a stop is requested. The lock is only there for the wait and
        // protects no data.
        while (!wake_.wait_for(guard, stop, std::chrono::seconds(3), [&] { return stop.stop_requested(); })) {
            if (!is_recovered_) is_recovered_ = report(recover_unsaved_film(session.projects()));
            SnapshotPtr now = session.snapshot();
            // The order matters: nothing is written before the last run is recovered, and `kept`
            // advances only after a successful write. A failed write is thus repeated after three
            // seconds even without further changes.
            if (is_recovered_ && now != kept && report(keep_unsaved_film(*now))) kept = std::move(now);
        }
    }

    bool is_recovered_;
    std::mutex lock_;
    std::condition_variable_any wake_;
    std::jthread thread_;  // last, because it uses the other members
};

Result<void, std::string> open_film(App& app) {
    const fs::path projects = TRY(app_data_dir()) / "stage-projects";
    // Done before the thread exists that could overwrite the file. A failure doesn't prevent the
    // start, because the thread tries again.
    const bool is_recovered = report(recover_unsaved_film(projects));
    // Agents may still know the revisions of the last run, which must not fit another film.
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    const auto first_revision = uint64_t(std::chrono::duration_cast<std::chrono::milliseconds>(now).count());
    app.state.manage(TRY(StageSession::create(projects, first_revision)));
    // The session must be managed by now, since it is looked up here.
    app.state.manage(std::make_shared<UnsavedFilm>(app.state.find<StageSession>(), is_recovered));
    return {};
}

void keep_changes(App& app) {
    const auto session = app.state.find<StageSession>();
    if (!session) return;
    const auto unsaved = app.state.find<UnsavedFilm>();
    // The thread is stopped first, so that it can't write the unsaved file again after it is
    // removed below.
    const bool is_ours = unsaved && unsaved->stop();
    const bool is_saved = report(save_recovery_copy(*session));
    std::error_code error;
    // Without a saved copy, the file is the only one with the changes. If the last run wasn't
    // recovered, it still holds that run's work. In both cases it stays for the next start.
    if (is_saved && is_ours) fs::remove(unsaved_path(session->projects()), error);
}

}  // namespace

const FolderLife stage_session_life = {.start = open_film, .end = keep_changes};

}  // namespace app
