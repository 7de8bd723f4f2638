/*
 * Reads text into a draft of the session, holds it against the current document and commits it as
 * one edit. Each refusal, from parsing, locks or retired ids, returns before the commit, so the
 * current version stays in place. The index is built from the normalized draft because the id
 * checks compare it with the session's.
 */
#include "stage-doc/session/reload.h"

#include "base/match.h"
#include "stage-doc/records/normalize.h"
#include "stage-doc/session/locks.h"

namespace stage {

std::string fmt_reload_error(const ReloadError& error) {
    return match(
        error, [](const LoadError& e) { return fmt_load_error(e); },
        [](const EditError& e) { return fmt_edit_error(e); });
}

Result<EditOutcome, ReloadError> session_reload_external_change(EditSession& session, std::string_view text) {
    auto refuse = [](EditError error) { return fail(ReloadError(std::move(error))); };
    auto read = parse_document(text, *session.registry);
    if (!read) return fail(ReloadError(std::move(read).error()));

    Draft draft = begin_draft(session);
    draft.project = *std::move(read);
    normalize_doc_layers(draft.project.artboards, true);
    if (auto checked = check_locked_layers(session.document(), draft.project); !checked) {
        return refuse(std::move(checked).error());
    }
    // A file with 50 against a session at 100 keeps 100, so numbers already given out stay used.
    draft.project.next_id = std::max(draft.project.next_id, session.document().next_id);
    draft.index = build_doc_index(draft.project, *session.registry);
    const DocIndex& index = session.current->index;
    if (auto checked = note_retired_ids(index, session.retired, draft.index); !checked) {
        return refuse(std::move(checked).error());
    }
    retire_ids(draft.retired, index, draft.index);
    return session_commit_document(session, "바깥에서 고친 파일", std::move(draft));
}

}  // namespace stage
