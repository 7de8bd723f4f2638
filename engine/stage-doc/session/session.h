// An open document with its history.
//
//     EditSession session = TRY(new_edit_session(project, registry));
//     Draft draft = begin_draft(session);
//     draft.project.width = 1280;
//     TRY(finish_command(draft));
//     EditOutcome outcome = session_commit_document(session, "set_project", std::move(draft));
//
// One thread at a time uses a session. Its versions never change: any thread may keep them and read them.
#pragma once

#include <deque>

#include "stage-doc/edit/draft.h"
#include "stage-doc/session/changes.h"

namespace stage {

// A document that passed the check.
struct DocVersion {
    Project project;
    DocIndex index;
};
using VersionPtr = std::shared_ptr<const DocVersion>;

struct EditStep {
    std::string label;
    VersionPtr before, after;
    uint64_t size = 0;  // bytes, about, that `after` doesn't share with `before`
};

struct EditSession {
    VersionPtr current;
    std::deque<EditStep> undo;   // the newest at the back
    std::vector<EditStep> redo;  // the next at the back
    RetiredIds retired;
    const PartKindRegistry* registry = nullptr;
    uint64_t revision = 0;

    const Project& document() const { return current->project; }
    // For those who read the document alone.
    std::shared_ptr<const Project> snapshot() const { return {current, &current->project}; }
};

struct EditOutcome {
    std::string label;
    std::vector<DocChange> changes;
    std::vector<CurveReport> curves;
    uint64_t revision = 0;
};

// The session holds the document as its own file would give it back.
Result<EditSession, EditError> new_edit_session(const Project& project, const PartKindRegistry& registry);
// For trying edits on a version of another session. Costs nothing.
EditSession preview_session(VersionPtr version, const PartKindRegistry& registry);

// ---- Edits

Draft begin_draft(const EditSession& session);

// Never fails: every command was finished.
EditOutcome session_commit_document(EditSession& session, std::string label, Draft draft,
                                    std::vector<CurveReport> curves = {});

// ---- History

// At most so many steps, and so many bytes of them; the newest stays in any case.
constexpr size_t max_undo_steps = 1000;
constexpr uint64_t max_undo_bytes = 256 << 20;

Result<EditOutcome, EditError> session_undo(EditSession& session);
Result<EditOutcome, EditError> session_redo(EditSession& session);
// Position 0 lies before the oldest step. However far it goes, a jump is one new revision.
Result<EditOutcome, EditError> session_jump_history(EditSession& session, uint64_t position);

}  // namespace stage
