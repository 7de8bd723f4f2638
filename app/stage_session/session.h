// The open film: one document with its history and its file, which people and agents change in turn.
//
// Everybody reads a snapshot, which never changes; every change goes through stage_session_request.
#pragma once

#include <filesystem>
#include <mutex>

#include "base/sha256.h"
#include "files/names.h"
#include "files/open_file.h"
#include "stage-doc/command/command.h"
#include "stage-doc/session/session.h"

namespace app {

struct DocumentSnapshot {
    stage::VersionPtr version;
    std::optional<std::filesystem::path> file;  // absent for a film that was never saved
    std::filesystem::path projects;
    uint64_t revision = 0;
    std::vector<std::string> history;  // labels: what was done, then what can be done again
    uint64_t undo_count = 0;           // so many of them are done
    bool dirty = false;

    const stage::Project& document() const { return version->project; }
    // Where the files that the film names lie.
    std::filesystem::path folder() const { return projects; }
    // Of the step that would be undone or done again; nullptr when there is none.
    const std::string* undo_label() const { return undo_count > 0 ? &history[undo_count - 1] : nullptr; }
    const std::string* redo_label() const {
        return undo_count < history.size() ? &history[undo_count] : nullptr;
    }
};
using SnapshotPtr = std::shared_ptr<const DocumentSnapshot>;

// A file on its way into the film's folder: it lies there under a temporary name until the request that
// brings it is through, and is removed when that is refused.
struct StagedFile {
    TemporaryFile file;
    std::filesystem::path target;
};

// One of many files. When the same file lies in its place already, that one stays.
struct BatchFile {
    StagedFile staged;
    std::string path;  // as documents name it
    stage::Sha256Digest digest;
    stage::JsonValue::Object info;  // for the reply
};

namespace session_request {
struct Open {
    std::optional<std::string> name = {};  // none: a new film
    bool discard = false;                  // unsaved changes
};
struct Save {
    std::optional<std::string> name = {};  // none: where it lies
};
struct Edit {
    stage::Request request;
};
// A file that gets its place, and the edit that uses it.
struct Import {
    std::optional<stage::Request> request;
    StagedFile file;
};
struct ImportBatch {
    std::optional<stage::Request> request;
    std::vector<BatchFile> files;
};
struct Undo {};
struct Redo {};
struct Jump {
    uint64_t position = 0;
};
}  // namespace session_request
using SessionRequest = std::variant<session_request::Open, session_request::Save, session_request::Edit,
                                    session_request::Import, session_request::ImportBatch,
                                    session_request::Undo, session_request::Redo, session_request::Jump>;

class StageSession {
  public:
    struct State;  // state.h

    // A new, empty film. Saved ones lie in `projects`.
    static stage::Result<std::shared_ptr<StageSession>, std::string> create(std::filesystem::path projects);
    ~StageSession();

    const std::filesystem::path& projects() const { return projects_; }
    SnapshotPtr snapshot() const;

  private:
    friend ToolResult<stage::JsonValue> stage_session_request(App& app, StageSession& session,
                                                              uint64_t base_revision, SessionRequest request);
    StageSession(std::filesystem::path projects, State state);

    std::filesystem::path projects_;
    std::mutex lock_;  // held for the whole of a change; then `snapshot_lock_`, never the other way round
    std::unique_ptr<State> state_;
    mutable std::mutex snapshot_lock_;
    SnapshotPtr snapshot_;
};

// Carries out a change that was planned on `base_revision`, publishes the new snapshot and sends
// "stage://changed" with the reply: label, changes, curves, revision, path, dirty, and files of imports.
ToolResult<stage::JsonValue> stage_session_request(App& app, StageSession& session, uint64_t base_revision,
                                                   SessionRequest request);

// Revisions stay whole numbers in pages, which hold numbers as doubles.
inline constexpr uint64_t max_revision = (uint64_t(1) << 53) - 1;

}  // namespace app
