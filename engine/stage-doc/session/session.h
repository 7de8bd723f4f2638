// An open document with its history.
//
//     EditSession session = TRY(new_edit_session(project, registry));
//     Draft draft = begin_draft(session);
//     draft.project.width = 1280;
//     TRY(finish_command(draft));
//     EditOutcome outcome = session_commit_document(session, "set_project", std::move(draft));
//
// Only one thread may use a session at a time. Its versions never change, so any thread may keep and read
// them.
#pragma once

#include <deque>

#include "stage-doc/edit/draft.h"
#include "stage-doc/session/changes.h"

namespace stage {

// A document that has passed the check.
struct DocVersion {
    Project project;
    DocIndex index;
};
using VersionPtr = std::shared_ptr<const DocVersion>;

struct EditStep {
    std::string label;
    VersionPtr before, after;
    uint64_t size = 0;      // roughly how many bytes `after` doesn't share with `before`
    uint64_t revision = 0;  // of the document after the edit
};

struct EditSession {
    VersionPtr current;
    std::deque<EditStep> undo;   // the latest is last
    std::vector<EditStep> redo;  // the next one is last
    RetiredIds retired;
    const PartKindRegistry* registry = nullptr;
    uint64_t revision = 0;

    const Project& document() const { return current->project; }
    // For code that only needs to read the document.
    std::shared_ptr<const Project> snapshot() const { return {current, &current->project}; }
};

struct EditOutcome {
    std::string label;
    std::vector<DocChange> changes;
    std::vector<CurveReport> curves;
    uint64_t revision = 0;
};

// The document is stored as if it had been saved and read again.
Result<EditSession, EditError> new_edit_session(const Project& project, const PartKindRegistry& registry);
// For trying out edits on a version from another session. Costs nothing.
EditSession preview_session(VersionPtr version, const PartKindRegistry& registry);

// ---- Edits

Draft begin_draft(const EditSession& session);

// Never fails, since every command has been finished already.
EditOutcome session_commit_document(EditSession& session, std::string label, Draft draft,
                                    std::vector<CurveReport> curves = {});

// ---- History

// Limits the number of steps and their total size. The latest step is always kept.
constexpr size_t max_undo_steps = 1000;
constexpr uint64_t max_undo_bytes = 256 << 20;

Result<EditOutcome, EditError> session_undo(EditSession& session);
Result<EditOutcome, EditError> session_redo(EditSession& session);
// Position 0 is before the oldest step. A jump counts as one new revision, however far it goes.
Result<EditOutcome, EditError> session_jump_history(EditSession& session, uint64_t position);

}  // namespace stage
