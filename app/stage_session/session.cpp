/*
 * Runs every change to the open film as one transaction. A request is checked against the current
 * revision and applied to a copy of the state, which then replaces the old one. If it opened or
 * saved a film or led to a new revision, a new snapshot is published and an event is sent. Changes
 * hold one lock from start to end, while readers only take a second, short one to fetch the
 * snapshot. Imported files are tracked beside the state, so that they can be removed when the
 * request fails.
 */
#include "stage_session/session.h"

#include "base/match.h"
#include "base/text/unicode.h"
#include "files/project_files.h"
#include "stage-doc/edit/layer_changes.h"
#include "stage-doc/records/digest.h"
#include "stage-doc/session/apply.h"
#include "stage-doc/session/outcome.h"
#include "stage-doc/session/reload.h"
#include "stage-kinds/registry.h"
#include "stage_session/errors.h"
#include "stage_session/imports.h"
#include "stage_session/state.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

Project empty_film() {
    Project project;
    project.width = 1920;
    project.height = 1080;
    return project;
}

// Joins both stacks into one list in the order of time. The redo stack has its next step at the
// back, so it is read in reverse: undo [a, b] and redo [d, c] give [a, b, c, d] with undo_count 2,
// and history[2] is c, the next step to redo.
SnapshotPtr build_document_snapshot(const StageSession::State& state, const fs::path& projects, bool dirty) {
    auto snapshot = std::make_shared<DocumentSnapshot>();
    snapshot->version = state.edit.current;
    snapshot->file = state.file;
    snapshot->projects = projects;
    snapshot->revision = state.revision();
    const auto add = [&](const EditStep& step) {
        snapshot->history.push_back(step.label);
        snapshot->made.push_back(state.revision_base + step.revision);
    };
    std::ranges::for_each(state.edit.undo, add);
    std::for_each(state.edit.redo.rbegin(), state.edit.redo.rend(), add);
    snapshot->undo_count = state.edit.undo.size();
    snapshot->dirty = dirty;
    return snapshot;
}

}  // namespace

StageSession::StageSession(fs::path projects, State state)
    : projects_(std::move(projects)), state_(std::make_unique<State>(std::move(state))) {
    // Uses the members, because the parameters have been moved from. The film isn't dirty, because
    // create has just set `saved` to the digest of this document.
    snapshot_ = build_document_snapshot(*state_, projects_, false);
}
// Defined here because destroying the unique_ptr needs the complete State, which session.h only
// declares.
StageSession::~StageSession() = default;

Result<std::shared_ptr<StageSession>, std::string> StageSession::create(fs::path projects,
                                                                        uint64_t first_revision) {
    const PartKindRegistry* registry = TRY(part_kind_registry());
    State state;
    state.revision_base = first_revision;
    auto edit = new_edit_session(empty_film(), *registry);
    if (!edit) return fail(fmt_edit_error(edit.error()));
    state.edit = *std::move(edit);
    state.saved = TRY(hash_project_json(state.edit.document()));
    // Runs after the last step that can return an error, so a failed start doesn't touch the
    // folder.
    remove_left_over_files(projects);
    // The constructor is private, so std::make_shared can't call it.
    return std::shared_ptr<StageSession>(new StageSession(std::move(projects), std::move(state)));
}

// Takes only the short lock, so readers don't wait for a running change. The shared pointer keeps
// the snapshot alive after a newer one has replaced it.
SnapshotPtr StageSession::snapshot() const {
    std::lock_guard guard(snapshot_lock_);
    return snapshot_;
}

namespace {

using State = StageSession::State;
using Outcome = ToolResult<SessionOutcome>;

template <class Error>
Outcome outcome_of(Result<EditOutcome, Error> done) {
    if (done) return SessionOutcome{*std::move(done)};
    // Undo and similar steps can fail with an EditError alone, while reading a file can also give
    // a LoadError. The choice is made when compiling, because match needs a variant.
    if constexpr (std::same_as<Error, EditError>) {
        return fail(stage_edit_error_json(done.error()));
    } else {
        return fail(match(
            done.error(), [](const LoadError& e) { return stage_doc_error_to_json(e); },
            [](const EditError& e) { return stage_edit_error_json(e); }));
    }
}

// Replaces the open film by another one with a new history.
Outcome replace_film(State& state, const Project& project, std::string_view label) {
    auto edit = new_edit_session(project, *state.edit.registry);
    if (!edit) return fail(stage_edit_error_json(edit.error()));
    // Must be computed before the assignment below, which discards the old document.
    std::vector<DocChange> changes = diff_documents(state.edit.document(), edit->document());
    // revision() still reads the old edit session here, so this must come before it is replaced.
    // With base 10 and edit revision 5 the old revision is 15 and the new base 16, so an old
    // revision number can't match the new film.
    state.revision_base = state.revision() + 1;
    state.edit = *std::move(edit);
    state.saved = TRY(document_digest(state.edit.document()));
    // The revision 0 is never sent, because reply_of overwrites it with the session's revision.
    return SessionOutcome{{std::string(label), std::move(changes), {}, 0}};
}

// Without a file, the next save must be given a name.
Outcome begin_film(State& state) {
    state.file.reset();
    state.file_digest.reset();
    return replace_film(state, empty_film(), "새 프로젝트");
}

Outcome open_film(State& state, const fs::path& projects, const std::string& name) {
    const fs::path path = TRY(project_file_path(projects, name));
    const std::optional<std::string> text = TRY(read_project_file_text(path));
    if (!text) {
        return fail(tool_error(
            "file_missing", "프로젝트 파일이 없습니다.",
            "stage_list로 저장된 이름을 확인하세요. 현재 파일이 삭제됐다면 stage_save로 다시 만들 수 "
            "있습니다."));
    }
    // Kept so that a later save can tell whether the file has changed since this read.
    state.file_digest = sha256(*text);
    if (state.file == path) {
        // Opening the same film again adds changes from outside as a step that can be undone.
        SessionOutcome read = TRY(outcome_of(session_reload_external_change(state.edit, *text)));
        // The document now counts as saved, although the reload may have added a step to the
        // history.
        state.saved = TRY(document_digest(state.edit.document()));
        return read;
    }
    auto project = parse_document(*text, *state.edit.registry);
    if (!project) return fail(stage_doc_error_to_json(project.error()));
    state.file = path;
    return replace_film(state, *project, "프로젝트 열기");
}

// Returns the changed layers, so that pages needn't ask for them. Returns none if anything else has changed,
// or so many that reading the whole film takes no longer.
JsonValue::Array changed_layers(const Project& before, const Project& after) {
    constexpr size_t max_layers = 8;
    const LayerChanges changes = find_layer_changes(before, after);
    if (changes.after.size() > max_layers) return {};
    const LayersById olds(changes.before);
    std::vector<LayerReplacement> replacements;
    JsonValue::Array layers;
    for (const auto& [layer, artboard, position] : changes.after) {
        // A layer without an earlier version is new. The event can't describe this with changed
        // layers alone, so the list is given up.
        const PlacedLayer* old = olds.find((*layer)->id);
        if (!old) return {};
        // The index comes from pointer subtraction, so `artboard` must point into after.artboards.
        replacements.push_back({size_t(artboard - after.artboards.data()), position, *old->layer});
        layers.push_back(layer_to_json_value(**layer).value_or(nullptr));
    }
    // Puts the old layers back into a copy of the new film. If the copy then equals the old film,
    // the layers were the only difference. If the film's width has changed too, the copy still
    // differs and the result is empty.
    Project rest = after;
    replace_layers(rest, std::move(replacements));
    return rest == before ? layers : JsonValue::Array();
}

Outcome apply_edit(State& state, Request request, const EditCondition& condition) {
    request.base_revision = state.edit.revision;  // the caller has already compared the session's revision
    const VersionPtr before = state.edit.current;
    auto done = apply_request(state.edit, request);
    if (done) {
        // The condition sees the finished edit, which so far exists only in the caller's copy. If
        // it fails, that copy is dropped and the edit with it.
        if (condition) TRY(condition(before, state.edit.current));
        return SessionOutcome{.edit = *std::move(done),
                              .layers = changed_layers(before->project, state.edit.document())};
    }
    ToolError error = stage_edit_error_json(done.error().error);
    if (done.error().index) error.json["index"] = *done.error().index;
    return fail(std::move(error));
}

// The file must be in its place before an edit can use it.
Outcome import_file(State& state, session_request::Import import, PlacedFiles& placed) {
    TRY(place_file(import.file, placed));
    if (import.request) return apply_edit(state, *std::move(import.request), import.condition);
    // Without an edit the revision stays the same, so stage_session_request publishes no snapshot
    // and sends no event.
    return SessionOutcome{{"소리 원본", {}, {}, state.edit.revision}};
}

Outcome import_batch(State& state, session_request::ImportBatch import, PlacedFiles& placed) {
    JsonValue::Array files = TRY(place_batch(std::move(import.files), placed));
    SessionOutcome outcome = {{"파일 가져오기", {}, {}, state.edit.revision}};
    if (import.request) outcome = TRY(apply_edit(state, *std::move(import.request), import.condition));
    // Set last, because the outcome of the edit replaces the whole struct above.
    outcome.files = std::move(files);
    return outcome;
}

Outcome run_request(const fs::path& projects, State& state, bool dirty, SessionRequest request,
                    PlacedFiles& placed) {
    using namespace session_request;
    return match(
        std::move(request),
        [&](Open open) -> Outcome {
            // This also applies when the film's own file is opened again.
            if (dirty && !open.discard) {
                return fail(tool_error(
                    "unsaved", "현재 문서에 저장하지 않은 변경이 있습니다.",
                    "stage_save로 저장하세요. 변경을 버리기로 한 경우에만 discard를 true로 지정하세요."));
            }
            return open.name ? open_film(state, projects, *open.name) : begin_film(state);
        },
        [&](const Save& save) { return save_film(projects, state, save.name); },
        [&](Edit edit) { return apply_edit(state, std::move(edit.request), edit.condition); },
        [&](Import import) { return import_file(state, std::move(import), placed); },
        [&](ImportBatch import) { return import_batch(state, std::move(import), placed); },
        [&](Undo) { return outcome_of(session_undo(state.edit)); },
        [&](Redo) { return outcome_of(session_redo(state.edit)); },
        [&](Jump jump) { return outcome_of(session_jump_history(state.edit, jump.position)); });
}

JsonValue::Object reply_of(SessionOutcome outcome, const State& state, bool dirty) {
    // Outcomes carry the revision of the edit session alone. Callers need the sum with the base,
    // which is what they must send back as base_revision.
    outcome.edit.revision = state.revision();
    JsonValue::Object reply = edit_outcome_to_json(outcome.edit);
    // JSON text must be UTF-8, but a file name may hold other bytes. Such a path is reported as
    // null, like that of a film without a file.
    const bool has_name = state.file && is_utf8(state.file->native());
    reply["path"] = has_name ? JsonValue(state.file->native()) : JsonValue();
    reply["dirty"] = dirty;
    if (outcome.files) reply["files"] = *std::move(outcome.files);
    return reply;
}

ToolResult<void> check_revision(uint64_t base, uint64_t current) {
    if (base != current) return fail(stage_edit_error_json(edit_error::StaleRevision{base, current}));
    // Checked before the change, so that the last step still fits: a base of max_revision - 1 may
    // grow by one, but max_revision itself may not.
    if (base >= max_revision) {
        return fail(tool_error("revision_limit", "개정 번호 한도에 도달했습니다.", "앱을 다시 시작하세요."));
    }
    return {};
}

}  // namespace

ToolResult<JsonValue> stage_session_request(App& app, StageSession& session, uint64_t base_revision,
                                            SessionRequest request) try {
    std::lock_guard guard(session.lock_);
    TRY(check_revision(base_revision, session.state_->revision()));
    // Read before the request is moved away. Opening and saving can change the path or the dirty
    // flag without a new revision, so they publish in any case.
    const bool publishes_always = std::holds_alternative<session_request::Open>(request) ||
                                  std::holds_alternative<session_request::Save>(request);

    // Works on a copy, so that errors leave the state as it was. Copying is cheap, because versions are
    // shared.
    auto state = std::make_unique<State>(*session.state_);
    PlacedFiles placed;
    Outcome outcome =
        run_request(session.projects_, *state, session.snapshot()->dirty, std::move(request), placed);
    if (!outcome) {
        // If files can't be removed, the original error is still the reply, and the problem is
        // added to it.
        const std::string errors = placed.remove();
        if (!errors.empty()) outcome.error().json["cleanup_error"] = errors;
        return fail(std::move(outcome).error());
    }
    // Compares contents and not revisions, so undoing back to the saved document makes the film
    // clean again.
    const bool dirty = TRY(document_digest(state->edit.document())) != state->saved;
    // Taken out first, because reply_of consumes the outcome. The layers go into the event but not
    // into the reply.
    JsonValue::Array layers = std::move(outcome->layers);
    JsonValue::Object reply = reply_of(*std::move(outcome), *state, dirty);
    if (!layers.empty()) reply["layers"] = std::move(layers);
    std::string event = json_text(reply);
    reply.erase("layers");
    const bool publishes = publishes_always || state->revision() != base_revision;
    // Built before anything is committed, because it allocates memory and may throw. An exception
    // here leaves the session's state as it was.
    SnapshotPtr snapshot = publishes ? build_document_snapshot(*state, session.projects_, dirty) : nullptr;

    placed.keep();
    session.state_ = std::move(state);
    if (!publishes) return reply;
    {
        std::lock_guard publishing(session.snapshot_lock_);
        // After the swap the local pointer holds the old snapshot. It is released after the inner
        // lock, so readers don't wait if this frees a large document.
        session.snapshot_.swap(snapshot);
    }
    // Sent while the lock is held, so that events are in the order of their revisions. This only queues the
    // event.
    app.events.emit("stage://changed", std::move(event));
    return reply;
} catch (const std::exception& error) {
    // The locks are already released here, because local variables are destroyed before the
    // handler runs.
    return fail(broken_off_error(error));
}

}  // namespace app
