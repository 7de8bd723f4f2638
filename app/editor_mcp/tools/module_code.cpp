// Modules that agents write. The page tries them out before they are stored.
#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/ascii.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "composition/module_check.h"
#include "composition/motion.h"
#include "composition/params.h"
#include "editor_mcp/commit.h"
#include "editor_mcp/state.h"
#include "editor_mcp/tools/module_trial.h"
#include "editor_mcp/tools/put_clip.h"
#include "editor_mcp/tools/tools.h"
#include "editor_projects/modules.h"

namespace app {

using namespace stage;
using Object = JsonValue::Object;
using Array = JsonValue::Array;

namespace {

constexpr auto check_patience = std::chrono::seconds(30);
// The member of default_params that holds a module's motion curves. It is kept apart from ordinary
// parameters when a module is updated.
constexpr std::string_view curves = "__mivexMotion";

// Only a snapshot: the page may go away once the lock is free, so a request after this can still
// fail.
bool has_page(App& app) {
    const auto state = editor_mcp_state(app);
    std::lock_guard guard(state->lock);
    return state->frontend_connected;
}

Array as_array(const std::vector<std::string>& texts) {
    return {texts.begin(), texts.end()};
}

// Lowers the module's ID only, so the other one has to be in lower case already.
bool is_same_id(const JsonValue& module, std::string_view id) {
    return ascii_lower(text_at(module, {"id"})) == id;
}

// ---- Putting a module together

// Uses the given members, or else those of the stored module.
struct Source {
    const JsonValue& args;
    const JsonValue& existing;  // null if the module is new

    // A null counts as absent and brings back the stored value. To clear a text, an agent has to
    // send an empty one.
    const JsonValue& at(std::string_view name) const {
        const JsonValue& given = json_at(args, {name});
        return given == JsonValue() ? json_at(existing, {name}) : given;
    }
    JsonValue or_else(std::string_view name, JsonValue otherwise) const {
        return at(name) == JsonValue() ? otherwise : at(name);
    }
    // The first rule that applies decides: a format in the call, then a stored template that gets
    // no code_js, then any pane in the call. So code_js alone turns a stored template into a plain
    // script, while updating just its title keeps it a template.
    bool is_template() const {
        if (const auto* format = json_at<std::string>(args, {"format"})) return *format == "html";
        if (json_at(args, {"code_js"}) == JsonValue() && text_at(existing, {"format"}) == "html") return true;
        return std::ranges::any_of(std::initializer_list<std::string_view>{"html", "css", "js"},
                                   [&](auto pane) { return json_at<std::string>(args, {pane}); });
    }
};

// Unlike the other members, code_js isn't taken from the stored module. A plain script has to be
// sent in full with each update, or check_code refuses it.
Object assemble_module(const Source& source) {
    Object module = {{"id", json_at(source.args, {"id"})},
                     {"kind", source.at("kind")},
                     {"title", source.at("title")},
                     {"description", source.or_else("description", "")},
                     {"visual_trigger", source.or_else("visual_trigger", "")},
                     {"tags", source.or_else("tags", Array())},
                     {"params_schema", source.or_else("params_schema", Array())},
                     {"default_params", source.or_else("default_params", Object())},
                     {"code_js", json_at(source.args, {"code_js"})}};
    if (!source.is_template()) return module;
    // Set for templates only; later steps tell the two kinds apart by whether this member exists.
    module["format"] = "html";
    for (std::string_view pane : {"html", "css", "js"}) module[pane] = source.or_else(pane, "");
    // An agent may send a template's script as code_js. It then replaces the stored js, unless the
    // call has a js of its own.
    if (json_at(source.args, {"js"}) == JsonValue() && module["code_js"].get<std::string>()) {
        module["js"] = module["code_js"];
    }
    // The panes hold the code now, so nothing is kept twice.
    module["code_js"] = "";
    return module;
}

// Sees to a module's motion in one of three ways: channels in the call are validated and their
// wiring checked, a new module without them is refused, and an update without them keeps the
// stored curves.
EditorToolAnswer<void> settle_motion(Object& module, const Source& source) {
    if (const JsonValue* channels = source.args.find("motion_channels")) {
        TRY(validate_motion_channels(module, *channels));
        return check_motion_channel_wiring(module);
    }
    if (source.existing == JsonValue()) {
        return fail(
            "새 모듈은 params_schema와 motion_channels를 함께 적어 주세요. get_module_contract에 예시가 "
            "있어요. "
            "정적인 값은 points를 빈 배열로 적으면 됩니다");
    }
    // Refers to the stored module, not the one being put together, so the changes below don't
    // affect it.
    const JsonValue& old = json_at(source.existing, {"default_params", curves});
    JsonValue& params = module["default_params"];
    if (!params.get<Object>()) params = Object();
    // New default_params in the call would otherwise drop the curves, as they are part of the same
    // object.
    if (old != JsonValue()) (*params.get<Object>())[curves] = old;
    return {};
}

EditorToolAnswer<void> refuse_builtin(App& app, const std::string& id) {
    const auto state = editor_mcp_state(app);
    std::lock_guard guard(state->lock);
    // An empty ID matches nothing, so a module without one isn't mistaken for a built-in.
    const auto same = [&](const JsonValue& module) { return !id.empty() && is_same_id(module, id); };
    if (std::ranges::none_of(state->builtin_modules, same)) return {};
    return fail(
        fill("'{}' 는 내장 모듈이라 덮어쓸 수 없어요. 다른 id(예: {}-mine)로 저장하고 upsert_node 로 클립의 "
             "module_id 를 바꾸거나, edit_module_code(action='draft' → 'save')를 쓰세요 (내 버전으로 복사해 "
             "그 클립에 적용해 줘요)",
             id, id));
}

// Only the main part has to have text: html for a template, code_js for a script. A template's css
// and js may be empty.
EditorToolAnswer<void> check_code(const Object& module) {
    const bool is_template = module.contains("format");
    if (!is_all_white_space(text_at(module, {is_template ? "html" : "code_js"}))) return {};
    return fail(
        is_template
            ? "html 이 비어 있어요. format='html' 이면 html(과 css · js)에 칸의 글을 적어 주세요"
            : "code_js 가 비어 있어요 (템플릿 형식이면 format='html' 과 html · css · js 를 적어 주세요)");
}

// Returns an error if a module with these problems can't be stored. An endless loop is never accepted, as it
// would block the editor.
EditorToolAnswer<void> refuse_problems(const JsonValue& reply, bool is_template, bool is_forced) {
    const auto problems = module_check_problems_text(reply, is_template);
    if (!problems) return {};
    if (problems->has_endless_loop) {
        return fail(
            fill("끝나지 않는 되풀이가 있어서 저장하지 않았어요 (저장하면 그 모듈을 그릴 때 앱이 멈춰요). {}",
                 problems->text));
    }
    // Comes after the check for loops, so force can overrule the other problems but not that one.
    if (is_forced) return {};
    return fail(
        fill("코드에 틀린 곳이 있어서 저장하지 않았어요. {} — 고쳐서 다시 부르세요 (검사가 잘못 짚었다면 "
             "force=true)",
             problems->text));
}

// Adds a clip with the module and returns its ID, or sends the scene again so that the editor redraws its
// clips.
EditorToolAnswer<std::optional<std::string>> show_module(App& app, const JsonValue& module,
                                                         const JsonValue& args) {
    if (!flag_at(args, {"attach_to_scene"})) {
        if (!has_timeline_project(app)) return std::nullopt;
        // The step changes nothing and only has the scene sent again, so it would be an empty
        // entry in the history.
        const EditorStep again = {.label = "효과 새로 읽기", .keeps_history = false};
        TRY(commit_editor_composition(app, again, [](EditorScene&) -> EditAnswer { return Object(); }));
        return std::nullopt;
    }
    Object clip = {{"module_id", text_at(module, {"id"})},
                   {"kind", json_at(module, {"kind"})},
                   {"label", json_at(module, {"title"})}};
    // Those not in the call are passed as null.
    for (std::string_view name : {"layer", "start_frame", "end_frame"}) clip[name] = json_at(args, {name});
    const JsonValue added = TRY(put_clip(app, clip));
    return std::string(text_at(added, {"node", "id"}));
}

Object describe_trial(const std::optional<JsonValue>& reply, std::string_view code) {
    Array warnings = reply ? list_at(*reply, {"warnings"}) : Array();
    // Looks at the text of the code only, so it can warn even if the trial didn't take place.
    lint_module_timing_calls(warnings, code);
    // Tells an agent whether an empty list of warnings comes from a trial or from the text alone.
    Object told = {{"warnings", std::move(warnings)}, {"ran", reply.has_value()}};
    if (reply) {
        // There may be problems even though the module was saved, as force lets them through.
        for (std::string_view name : {"problems", "checked_frames"}) told[name] = json_at(*reply, {name});
    } else {
        told["note"] =
            "코드를 돌려 보지 못했어요 (앱 창이 닫혀 있거나 답이 없어요). check_module_code 로 확인해 보세요";
    }
    return told;
}

}  // namespace

// Has the page try a module out. An empty result means that there was no trial, because the page
// is closed or the request failed; it doesn't mean that the code passed.
std::optional<JsonValue> prerun_module_check(App& app, const JsonValue& module) {
    if (!has_page(app)) return std::nullopt;
    const auto* defaults = json_at<Object>(module, {"default_params"});
    Object params = defaults ? *defaults : Object();
    // Fills the gaps from the schema, so the code runs with the values a new clip would have. With
    // default_params {"size": 10} and schema defaults of 20 for size and "red" for color, the
    // trial gets 10 and "red".
    for (const JsonValue& field : list_at(module, {"params_schema"})) {
        const std::string_view key = text_at(field, {"key"});
        const JsonValue& value = json_at(field, {"default_value"});
        if (!key.empty() && value != JsonValue() && !params.contains(key)) params[key] = value;
    }
    Object wanted = {{"module_id", trim_white_space(text_at(module, {"id"}))}, {"params", std::move(params)}};
    if (text_at(module, {"format"}) == "html") {
        wanted["format"] = "html";
        wanted["params_schema"] = json_at(module, {"params_schema"});
        wanted["sources"] = Object{{"html", json_at(module, {"html"})},
                                   {"css", json_at(module, {"css"})},
                                   {"js", json_at(module, {"js"})}};
    } else {
        wanted["format"] = "js";
        wanted["code_js"] = json_at(module, {"code_js"});
    }
    // The error itself is dropped; callers learn only that there was no reply.
    auto reply = editor_mcp_rpc(app, "check_module", std::move(wanted), check_patience);
    return reply ? std::optional(*std::move(reply)) : std::nullopt;
}

// Puts a module together, checks it and stores it. What can refuse the module comes before the
// store is written; after that the page is told, and only then is the scene updated, so that the
// new code is known when clips are drawn.
EditorToolReply save_custom_module(App& app, const JsonValue& args) {
    // Asked first, so that a module isn't stored for a clip that can't be added.
    if (flag_at(args, {"attach_to_scene"})) TRY(need_cut_film(app));
    // Uses the same ID as the store; otherwise "Basic Text" could replace basic-text.
    const std::string id = foundry_module_id(text_at(args, {"id"}));
    // Has to live as long as source, which refers to one of its modules. If the store can't be
    // read, the module is treated as new.
    const Array stored = load_foundry_modules().value_or(Array());
    const auto existing = std::ranges::find_if(
        stored, [&](const JsonValue& module) { return !id.empty() && is_same_id(module, id); });
    TRY(refuse_builtin(app, id));
    // Const like the stored modules, so that the choice below yields a reference instead of a
    // copy.
    const JsonValue none;
    const Source source = {args, existing == stored.end() ? none : *existing};
    Object module = assemble_module(source);
    auto schema = validate_params_schema(module["params_schema"]);
    if (!schema) return fail(fill("params_schema 가 틀려서 저장하지 않았어요. {}", schema.error()));
    // The tidied fields replace the given ones before the trial, so the page tries what will be
    // stored. The agent reads about the changes in params_schema_fixed.
    module["params_schema"] = std::move(schema->fields);
    TRY(settle_motion(module, source));
    TRY(check_code(module));

    const bool is_template = module.contains("format");
    const auto trial = prerun_module_check(app, module);
    // Without a trial the module is saved all the same, and describe_trial says that it didn't
    // run.
    if (trial) TRY(refuse_problems(*trial, is_template, flag_at(args, {"force"})));
    const JsonValue saved = TRY(save_foundry_module_and_reload(module, true));
    app.events.emit("editor-mcp://modules-changed", json_text(saved));
    const auto clip = TRY(show_module(app, saved, args));

    Object answer = describe_trial(trial, text_at(module, {is_template ? "js" : "code_js"}));
    answer["ok"] = true;
    answer["module"] = saved;
    answer["updated_existing"] = existing != stored.end();
    answer["attached"] = clip.has_value();
    if (clip) answer["track_id"] = *clip;
    answer["params_schema_fixed"] = as_array(schema->notes);
    return editor_tool_text_result(answer, fill("커스텀 JS/3D 모듈 등록 ({})", text_at(saved, {"id"})));
}

// Tries code out without storing it. Saving can go on without a page, but here the trial is the
// whole point, so a closed window is an error.
EditorToolReply check_module_code(App& app, const JsonValue& given) {
    if (!has_page(app)) return fail("앱 창이 열려 있어야 코드를 돌려 볼 수 있어요");
    // A copy, as the tidied schema takes the place of the given one.
    JsonValue args = given;
    Array notes;
    if (json_at(args, {"params_schema"}) != JsonValue()) {
        auto schema = validate_params_schema(json_at(args, {"params_schema"}));
        if (!schema) return fail(fill("params_schema 가 틀렸어요. {}", schema.error()));
        (*args.get<Object>())["params_schema"] = std::move(schema->fields);
        notes = as_array(schema->notes);
    }
    JsonValue reply = TRY(editor_mcp_rpc(app, "check_module", args, check_patience));
    // Members are added below, which needs an object even if the page sent something else.
    if (!reply.get<Object>()) reply = Object();
    Object& told = *reply.get<Object>();
    if (!notes.empty()) told["params_schema_fixed"] = std::move(notes);
    // Starts from the page's own warnings, so that writing the list back keeps them.
    Array warnings = list_at(reply, {"warnings"});
    // A template's script is in sources, a plain one in code_js.
    lint_module_timing_calls(warnings, text_at(args, {"sources", "js"}, text_at(args, {"code_js"})));
    if (!warnings.empty()) told["warnings"] = std::move(warnings);
    // Problems are a finding, not a failure: the call succeeds, and the summary gives their
    // number.
    const size_t problems = list_at(reply, {"problems"}).size();
    return editor_tool_text_result(reply, problems ? fill("모듈 코드 검사 (틀린 곳 {}개)", problems)
                                                   : std::string("모듈 코드 검사 (틀린 곳 없음)"));
}

}  // namespace app
