/*
 * Switches the editor to another stored project and reports the projects and AI accounts an agent
 * can choose from. A switch checks the stored scene, resets the shared view under its lock, tells
 * the page by an event, and then runs a commit. list_projects_and_models does the optional switch
 * first, so its answer already names the new project.
 */
#include <algorithm>

#include "agents/accounts/accounts.h"
#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "editor_mcp/commit.h"
#include "editor_mcp/state.h"
#include "editor_mcp/tools/accounts.h"
#include "editor_mcp/tools/projects.h"
#include "editor_mcp/tools/tools.h"
#include "editor_projects/projects.h"
#include "media/server.h"
#include "video_store/library/job_list.h"

namespace app {

using namespace stage;
using Object = JsonValue::Object;

namespace {

// Goes through text, because the form of a type writes to a JsonWriter. Text that can't be parsed
// gives null.
template <class T>
JsonValue as_json(const T& value) {
    JsonWriter out;
    json_form<T>.write(json_form<T>, out, &value);
    return parse_json(out.take()).value_or(JsonValue());
}

}  // namespace

EditorToolAnswer<void> switch_editor_project(App& app, const std::string& id, std::string_view label) {
    if (!is_store_id(id)) return fail("잘못된 프로젝트예요");
    // A project without a stored scene is allowed; only an existing scene has to pass the check.
    // Both steps come before any change of state, so a refusal leaves the current project open.
    const auto scene = TRY(load_foundry_composition(id));
    if (scene) TRY(check_composition(*scene));  // doesn't open a scene that can't be shown
    const auto state = editor_mcp_state(app);
    std::unique_lock guard(state->lock);
    // Keeps only the view mode. Everything else, such as the selection and the current frame,
    // belonged to the previous project and returns to its default.
    state->view = {.active_job_id = id, .view_mode = state->view.view_mode};
    state->has_project = true;
    guard.unlock();
    app.events.emit("editor-mcp://switch-project", json_text(Object{{"job_id", id}}));
    const EditorStep opened = {.label = label, .keeps_history = false, .seeks = true};
    // The edit itself changes nothing. The commit is run for its step, which carries the label,
    // keeps no history and seeks.
    TRY(commit_editor_composition(app, opened, [](EditorScene&) -> EditAnswer { return Object(); }));
    return {};
}

JsonValue account_pool_report() {
    const auto store = load_cli_accounts();
    // Accounts that can't be loaded give an empty object, so the callers can still report
    // everything else.
    if (!store) return Object();
    JsonValue accounts = as_json(store->accounts);
    for (JsonValue& account : *accounts.get<JsonValue::Array>()) {
        // Erased here, so that no caller passes these members on to an agent.
        for (std::string_view secret : {"email", "profile_dir"}) account.get<Object>()->erase(secret);
    }
    return Object{{"accounts", std::move(accounts)},
                  {"selection", as_json(store->selection)},
                  {"effort_preferences", as_json(store->effort_preferences)}};
}

EditorToolReply list_projects_and_models(App& app, const JsonValue& args) {
    const std::string wanted(trim_white_space(text_at(args, {"switch_job_id"})));
    if (!wanted.empty()) TRY(switch_editor_project(app, wanted, "프로젝트 열기"));

    Database database = TRY(open_main_db());
    const auto jobs = query_video_job_list(database);
    // A failed query gives an empty list, whereas a database that can't be opened ends the call
    // above.
    JsonValue list = jobs ? as_json(*jobs) : JsonValue(JsonValue::Array());
    const auto state = editor_mcp_state(app);
    std::unique_lock guard(state->lock);
    // The page may still report the film that it is leaving.
    const std::string active = wanted.empty() ? state->view.active_job_id : wanted;
    guard.unlock();
    // Counted now, because the list is moved into the answer below.
    const size_t count = list.get<JsonValue::Array>()->size();
    return editor_tool_text_result(Object{{"active_job_id", active},
                                          {"video_projects", std::move(list)},
                                          {"cli_ai_pool", account_pool_report()}},
                                   fill("프로젝트({}) · CLI AI 모델 풀 조회", count));
}

}  // namespace app
