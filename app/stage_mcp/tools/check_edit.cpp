/*
 * Decides whether an edit may stand by comparing the film before and after it. check_edit is the
 * shared core: stays_drawable wraps it as a condition on real edits, and stage_try runs it on
 * trial sessions, so a page's question and its later edit are judged by the same rule. Trials
 * start from one snapshot and leave the session's film alone.
 */
#include "stage_mcp/tools/check_edit.h"

#include "base/message.h"
#include "base/parallel.h"
#include "stage-doc/command/read.h"
#include "stage-doc/session/apply.h"
#include "stage-engine/support/edit_issues.h"
#include "stage-kinds/registry.h"
#include "stage_mcp/film_fonts.h"
#include "stage_session/errors.h"

namespace app {

using namespace stage;

namespace {

ToolResult<void> check_edit(const DocVersion& before, const DocVersion& after,
                            const std::filesystem::path& folder) {
    const auto fonts = [&](const Project& project) { return film_fonts(project.fonts, folder); };
    const Issues issues = find_edit_issues(before, after, fonts);
    if (issues.empty()) return {};
    return fail(tool_error("undrawable", fmt_issue(issues.front()),
                           "아무것도 바꾸지 않았습니다. 이 변경 뒤에는 영상을 그릴 수 없습니다.",
                           {{"finding", issue_to_json(issues.front())}}));
}

}  // namespace

EditCondition stays_drawable(const StageSession& session) {
    // The folder is copied into the closure, so the condition doesn't depend on `session` living
    // on.
    return [folder = session.projects()](const VersionPtr& before, const VersionPtr& after) {
        return check_edit(*before, *after, folder);
    };
}

EditCondition condition_for(const ToolCall& call) {
    return call.road == Road::Page ? stays_drawable(call.session) : EditCondition();
}

// ---- Questions beforehand

namespace {

size_t count_commands(const JsonValue::Array& batches) {
    size_t count = 0;
    // A batch that isn't a list adds nothing here. It still reaches try_batch, where parsing the
    // request decides about it.
    for (const JsonValue& batch : batches)
        if (const auto* commands = batch.get<JsonValue::Array>()) count += commands->size();
    return count;
}

ToolResult<void> try_batch(const DocumentSnapshot& film, const JsonValue& commands,
                           const PartKindRegistry& registry) {
    const auto request = parse_command_request(json_text(JsonValue::Object{{"commands", commands}}));
    if (!request) return fail(stage_doc_error_reply(request.error(), false));
    // Each batch gets its own trial from the same version, so batches don't build on one another
    // and can be tried in parallel.
    EditSession trial = preview_session(film.version, registry);
    if (auto done = apply_request(trial, *request); !done)
        return fail(stage_edit_error_json(done.error().error));
    return check_edit(*film.version, *trial.current, film.projects);
}

}  // namespace

ToolResult<JsonValue> stage_try(ToolCall& call) {
    const JsonValue* batches = call.arg("batches");
    const auto* list = batches ? batches->get<JsonValue::Array>() : nullptr;
    if (!list) return fail(shape_error("batches는 명령 묶음의 목록입니다."));
    // The command limit applies to the sum over the batches: two batches of 1001 commands are
    // refused, although neither is too long by itself.
    if (list->size() > max_tried_batches || count_commands(*list) > max_tried_commands)
        return fail(shape_error(
            fill("한 번에 {}묶음, 명령 {}개까지 물을 수 있습니다.", max_tried_batches, max_tried_commands)));
    auto registry = part_kind_registry();
    if (!registry) return fail(shape_error(registry.error()));
    const SnapshotPtr film = call.session.snapshot();
    // A refused batch becomes an entry instead of failing the call. Entry i belongs to batch i,
    // which is how the caller matches them.
    auto refusals = parallel_map<JsonValue>(list->size(), [&](size_t i) {
        const auto tried = try_batch(*film, (*list)[i], **registry);
        return tried ? JsonValue() : JsonValue(tried.error().json);
    });
    return JsonValue::Object{{"revision", film->revision},
                             {"refusals", JsonValue::Array(std::make_move_iterator(refusals.begin()),
                                                           std::make_move_iterator(refusals.end()))}};
}

}  // namespace app
