// The open film: a document with its history and its file, changed by people and agents.
//
// Readers take a snapshot, which never changes. All changes go through stage_session_request.
#pragma once

#include <filesystem>
#include <functional>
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
    std::vector<std::string> history;  // labels of the steps to undo, followed by those to redo
    std::vector<uint64_t> made;        // the revisions that these steps have led to when they were made
    uint64_t undo_count = 0;           // number of steps that can be undone
    bool dirty = false;

    const stage::Project& document() const { return version->project; }
    // The folder with the film's files.
    std::filesystem::path folder() const { return projects; }
    // Return the label of the next step to undo or redo, or nullptr if there is none.
    const std::string* undo_label() const { return undo_count > 0 ? &history[undo_count - 1] : nullptr; }
    const std::string* redo_label() const {
        return undo_count < history.size() ? &history[undo_count] : nullptr;
    }
};
using SnapshotPtr = std::shared_ptr<const DocumentSnapshot>;

// A file that is being added to the film's folder. It has a temporary name until the request succeeds, and is
// removed if the request fails.
struct StagedFile {
    TemporaryFile file;
    std::filesystem::path target;
};

// One of several files. If the same file already exists in its place, that one is kept.
struct BatchFile {
    StagedFile staged;
    std::string path;  // as in documents
    stage::Sha256Digest digest;
    stage::JsonValue::Object info;  // for the reply
};

// Decides whether an edit may be committed. If it fails, its error is the reply and nothing has changed.
using EditCondition =
    std::function<ToolResult<void>(const stage::VersionPtr& before, const stage::VersionPtr& after)>;

namespace session_request {
struct Open {
    std::optional<std::string> name = {};  // missing: a new film
    bool discard = false;                  // loses unsaved changes
};
struct Save {
    std::optional<std::string> name = {};  // missing: the film's own file
};
struct Edit {
    stage::Request request;
    EditCondition condition = {};
};
// Adds a file, and an edit that uses it.
struct Import {
    std::optional<stage::Request> request;
    StagedFile file;
    EditCondition condition = {};
};
struct ImportBatch {
    std::optional<stage::Request> request;
    std::vector<BatchFile> files;
    EditCondition condition = {};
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

    // Starts with a new, empty film. `projects` is the folder of saved films.
    static stage::Result<std::shared_ptr<StageSession>, std::string> create(std::filesystem::path projects,
                                                                            uint64_t first_revision = 0);
    ~StageSession();

    const std::filesystem::path& projects() const { return projects_; }
    SnapshotPtr snapshot() const;

  private:
    friend ToolResult<stage::JsonValue> stage_session_request(App& app, StageSession& session,
                                                              uint64_t base_revision, SessionRequest request);
    StageSession(std::filesystem::path projects, State state);

    std::filesystem::path projects_;
    std::mutex lock_;  // held during a whole change; must be locked before `snapshot_lock_`, never after it
    std::unique_ptr<State> state_;
    mutable std::mutex snapshot_lock_;
    SnapshotPtr snapshot_;
};

// Applies a change that was made for `base_revision`, publishes the new snapshot, and returns the reply. Also
// sends the reply as "stage://changed": label, changes, curves, revision, path, dirty, and the files of
// imports. If an edit has changed nothing but a few layers, the event has these too.
ToolResult<stage::JsonValue> stage_session_request(App& app, StageSession& session, uint64_t base_revision,
                                                   SessionRequest request);

// Pages store numbers as doubles, which can represent revisions exactly up to here.
inline constexpr uint64_t max_revision = (uint64_t(1) << 53) - 1;

}  // namespace app
