/*
 * Keeps a document as shared versions and moves a session from one to the next. An edit starts as
 * a draft copied from the session and ends in a commit, which swaps in a new version and usually
 * records an undo step. Undo and redo pass steps between two stacks and make the version before or
 * after a step current. The revision counts up for these moves too, so it doesn't return to an old
 * value when the document does.
 */
#include "stage-doc/session/session.h"

#include "base/match.h"
#include "stage-doc/file/file.h"
#include "stage-doc/session/snapshot.h"

namespace stage {
namespace {

EditError invalid_document(std::string reason) {
    return edit_error::Invalid{"document", std::move(reason)};
}
// Issues found by a check are handed on as a list, while other failures are reduced to text.
EditError to_edit_error(SaveError error) {
    if (auto* check = std::get_if<save_error::Check>(&error))
        return edit_error::Check{std::move(check->issues)};
    return invalid_document(fmt_save_error(error));
}
EditError to_edit_error(LoadError error) {
    if (auto* check = std::get_if<load_error::Check>(&error))
        return edit_error::Check{std::move(check->issues)};
    return invalid_document(fmt_load_error(error));
}

// A new edit drops the steps that could be redone. Then the oldest steps go until both limits
// hold: with a limit of 100 bytes, sizes 60, 30 and 50 make 140, and dropping the 60 leaves 80.
// The newest step stays even if it is over the limit alone.
void record_step(EditSession& session, EditStep step) {
    session.undo.push_back(std::move(step));
    session.redo.clear();
    uint64_t total = 0;
    for (const EditStep& each : session.undo) total += each.size;
    while (session.undo.size() > 1 && (session.undo.size() > max_undo_steps || total > max_undo_bytes)) {
        total -= session.undo.front().size;
        session.undo.pop_front();
    }
}

// A commit that passes this test still makes a version and a revision, but no undo step, and so it
// leaves the redo stack alone.
bool changes_only_next_id(std::span<const DocChange> changes) {
    return changes.size() == 1 && !changes[0].target && changes[0].field == "next_id";
}

}  // namespace

// Writing the document and reading it back refuses one that couldn't be saved or loaded, and gives
// the session the form a file would give.
Result<EditSession, EditError> new_edit_session(const Project& project, const PartKindRegistry& registry) {
    auto text = serialize_document(project, registry);
    if (!text) return fail(to_edit_error(std::move(text).error()));
    auto document = parse_document(*text, registry);
    if (!document) return fail(to_edit_error(std::move(document).error()));
    DocIndex index = build_doc_index(*document, registry);
    return preview_session(std::make_shared<DocVersion>(*std::move(document), std::move(index)), registry);
}

// Takes the version without checking it. The registry is kept by address, so it must outlive the
// session.
EditSession preview_session(VersionPtr version, const PartKindRegistry& registry) {
    EditSession session;
    session.current = std::move(version);
    session.registry = &registry;
    return session;
}

Draft begin_draft(const EditSession& session) {
    return {.project = session.document(),
            .index = session.current->index,
            .retired = session.retired,
            .registry = session.registry,
            .checked = session.snapshot()};
}

EditOutcome session_commit_document(EditSession& session, std::string label, Draft draft,
                                    std::vector<CurveReport> curves) {
    // Taken over before the comparison, so it also happens when the document is unchanged.
    session.retired = std::move(draft.retired);
    const VersionPtr before = session.current;
    if (draft.project == before->project) return {std::move(label), {}, std::move(curves), session.revision};

    std::vector<DocChange> changes = diff_documents(before->project, draft.project);
    // The documents differ here even if the diff finds nothing, so one general change is reported.
    if (changes.empty()) changes.push_back({"document", std::nullopt, ChangeOp::Updated});
    // Must be measured before the draft's project is moved into the new version.
    uint64_t size = label.size() + build_doc_snapshot(draft.project, before->project);
    session.current = std::make_shared<DocVersion>(std::move(draft.project), std::move(draft.index));
    ++session.revision;
    if (!changes_only_next_id(changes))
        record_step(session, {label, before, session.current, size, session.revision});
    return {std::move(label), std::move(changes), std::move(curves), session.revision};
}

namespace {

std::vector<DocChange> apply_history_step(EditSession& session, VersionPtr version) {
    const VersionPtr before = session.current;
    // Numbers that were given out are never used again.
    if (version->project.next_id < before->project.next_id) {
        // Raises a copy, because the step in the history still shares the old version. Going from
        // 100 back to a version with 90 gives that version with 100.
        auto raised = std::make_shared<DocVersion>(*version);
        raised->project.next_id = before->project.next_id;
        version = std::move(raised);
    }
    retire_ids(session.retired, before->index, version->index);
    session.current = std::move(version);
    ++session.revision;
    return diff_documents(before->project, session.document());
}

}  // namespace

Result<EditOutcome, EditError> session_undo(EditSession& session) {
    if (session.undo.empty()) return fail(edit_error::NothingToUndo{});
    session.redo.push_back(std::move(session.undo.back()));
    session.undo.pop_back();
    // The step is read from its new place. The reference stays valid because applying a version
    // doesn't touch the stacks.
    const EditStep& step = session.redo.back();
    std::vector<DocChange> changes = apply_history_step(session, step.before);
    return EditOutcome{step.label, std::move(changes), {}, session.revision};
}

Result<EditOutcome, EditError> session_redo(EditSession& session) {
    if (session.redo.empty()) return fail(edit_error::NothingToRedo{});
    session.undo.push_back(std::move(session.redo.back()));
    session.redo.pop_back();
    const EditStep& step = session.undo.back();
    std::vector<DocChange> changes = apply_history_step(session, step.after);
    return EditOutcome{step.label, std::move(changes), {}, session.revision};
}

// The position is the number of steps left to undo afterwards. With 5 to undo and 2 to redo, 0 to
// 7 are valid except 5, the present place. For 2, the first loop stops at 3 and one undo does the
// rest; for 7, the second stops at 6 and one redo follows.
Result<EditOutcome, EditError> session_jump_history(EditSession& session, uint64_t position) {
    const size_t here = session.undo.size();
    if (position == here || position > here + session.redo.size()) return fail(edit_error::NothingToRedo{});
    // Moves all steps but the last, which is then applied.
    while (session.undo.size() > position + 1) {
        session.redo.push_back(std::move(session.undo.back()));
        session.undo.pop_back();
    }
    // Adding on the left avoids position - 1, which would wrap around at 0.
    while (session.undo.size() + 1 < position) {
        session.undo.push_back(std::move(session.redo.back()));
        session.redo.pop_back();
    }
    // Only this step changes the current version, so the whole jump is one revision and its
    // changes run from start to target.
    EditOutcome outcome = TRY(position < here ? session_undo(session) : session_redo(session));
    outcome.label = "편집 내역 이동";
    return outcome;
}

}  // namespace stage
