// Lets agents use the editor's own AI: a single tool, with a task for each kind of question.
#include <algorithm>
#include <cassert>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "editor_mcp/commit.h"
#include "editor_mcp/state.h"
#include "editor_mcp/tools/module_trial.h"
#include "editor_mcp/tools/projects.h"
#include "editor_mcp/tools/tools.h"
#include "editor_projects/projects.h"
#include "foundry/scenes/from_video.h"
#include "foundry/scenes/scene_patch.h"
#include "foundry/tasks.h"

namespace app {

using namespace stage;
using Object = JsonValue::Object;

namespace {

// What each task works with. app and args are references, so a Call must not outlive the tool
// call. The modules and the job were read before the task began and don't follow changes made
// while the AI is working.
struct Call {
    App& app;
    const JsonValue& args;
    std::string instruction;
    JsonValue::Array modules;  // all existing ones
    FoundryJob job;            // for the open project

    // Captures the app rather than this, so the returned function doesn't depend on the Call.
    ModuleTrial trial() const {
        return [&app = app](const JsonValue& module) { return prerun_module_check(app, module); };
    }
    void tell_modules(const JsonValue& modules) const {
        app.events.emit("editor-mcp://modules-changed", json_text(modules));
    }
};

// Falls back to an object that has nothing but an ID: an unknown "x" gives {"id": "x"}, and a
// value that isn't text gives {"id": ""}. Callers can read members from it without a null check.
JsonValue module_named(const Call& call, const JsonValue& id) {
    const JsonValue* module = find_by_id(call.modules, id.get<std::string>() ? *id.get<std::string>() : "");
    return module ? *module : JsonValue(Object{{"id", id.get<std::string>() ? id : JsonValue("")}});
}

// ---- The scene

EditorToolReply patch_node(const Call& call) {
    // The scene as it is now. The AI works from this, while the commit below gets the scene as it
    // is by then.
    const OpenScene open = TRY(open_scene(call.app));
    // Only a track_id that is absent or not text falls back to the selection. An empty text counts
    // as given and is looked up like any other ID.
    const auto* given = json_at<std::string>(call.args, {"track_id"});
    const auto id = given ? std::optional(*given) : open.view.selected_track_id;
    if (!id) return fail("대상 track_id 를 지정해 주세요");
    const JsonValue* clip = find_by_id(list_at(*open.composition, {"tracks"}), *id);
    if (!clip) return fail(fill("노드 '{}' 를 찾지 못했어요", *id));

    NodeWish wish = {.node = *clip,
                     .module = module_named(call, json_at(*clip, {"module_id"})),
                     .canvas = Object(),
                     .text = call.instruction,
                     .job = call.job,
                     .builtin = call.modules};
    // The AI gets the measurements of the film here, not its other clips.
    for (std::string_view name : {"width", "height", "fps", "total_frames", "aspect_ratio"}) {
        (*wish.canvas.get<Object>())[name] = json_at(*open.composition, {name});
    }
    const Object patch = TRY(patch_foundry_node(call.app, wish, call.trial()));
    // Announced before the commit, so that the page hears of new modules ahead of a scene that may
    // use them.
    call.tell_modules(*patch.get("custom_modules"));
    TRY(commit_editor_composition(call.app, {"클립 수정"}, [&](EditorScene& scene) -> EditAnswer {
        // The clip may have been deleted meanwhile, or be in a project that was left.
        JsonValue* now = find_by_id(made_member<JsonValue::Array>(scene.composition, "tracks"), *id);
        // A clip that was locked while the AI was working is left alone too. Otherwise
        // join_members gets three states, the clip as it is now, as the AI saw it and as the AI
        // wants it, so that it can tell edits made meanwhile from the AI's own.
        if (!now || scene.view.active_job_id != open.view.active_job_id || flag_at(*now, {"locked"}))
            return Object();
        *now = join_members(*now, *clip, *patch.get("patched_node"));
        // Also makes this clip the target of a later patch_node without a track_id.
        scene.view.selected_track_id = *id;
        return Object();
    }));
    return editor_tool_text_result(patch, fill("AI 노드 패치 완료 ({})", *id));
}

// Changes the whole scene. The AI's answer is kept as a patch and applied only inside the commit;
// if another project has been opened by then, the task fails rather than patch the wrong scene.
EditorToolReply patch_scene(const Call& call) {
    const OpenScene open = TRY(open_scene(call.app));
    const SceneWish wish = {
        .scene = *open.composition, .text = call.instruction, .job = call.job, .builtin = call.modules};
    const ScenePatch patch = TRY(ask_for_scene_patch(call.app, wish, call.trial()));
    // This early reply is built just to get at its modules; the one for the agent follows the
    // commit, with the new scene in it.
    call.tell_modules(*TRY(patch.reply({})).get("custom_modules"));
    // Comes before the commit, so the stored version holds the scene as it was before the AI's
    // change. If storing fails, the scene isn't touched.
    if (!open.is_blank) TRY(snapshot_editor_version(open.view.active_job_id, *open.composition));
    // Filled inside the commit, so that the reply shows the scene that was really set.
    JsonValue next;
    TRY(commit_editor_composition(call.app, {"씬 전체 바꾸기"}, [&](EditorScene& scene) -> EditAnswer {
        if (scene.view.active_job_id != open.view.active_job_id) {
            return fail("조회 중 장면이 바뀌었어요. 다시 조회한 후 편집해 주세요");
        }
        // Starts from the current composition, not the one that was sent to the AI. If the patch
        // doesn't fit it, TRY ends the commit with that error.
        scene.composition = next = TRY(patch.apply(scene.composition));
        return Object();
    }));
    return editor_tool_text_result(TRY(patch.reply(std::move(next))), "AI 마스터 씬 JSON 변환 완료");
}

// Builds a scene from a video job: the one in job_id or else that of the open project. The result
// then reaches the editor by one of two ways, depending on whether that project is open.
EditorToolReply generate_from_video(const Call& call) {
    std::string job(trim_white_space(text_at(call.args, {"job_id"})));
    if (job.empty()) job = call.job.value_or("");
    if (job.empty()) return fail("generate_from_video 실행을 위해 영상 job_id 를 지정해 주세요");
    const Object made = TRY(generate_foundry_composition(call.app, job, call.modules, call.trial()));
    call.tell_modules(*made.get("custom_modules"));

    constexpr std::string_view label = "영상으로 씬 짜기";
    // With no scene open, or another project's, the editor switches to the job. If the job is open
    // already, its composition is replaced in place.
    if (const auto open = open_scene(call.app); !open || open->view.active_job_id != job) {
        TRY(switch_editor_project(call.app, job, label));  // where it has been stored already
    } else {
        TRY(commit_editor_composition(call.app, {.label = label, .replaces = true},
                                      [&](EditorScene& scene) -> EditAnswer {
                                          // Asked again inside the commit, as the user may have
                                          // changed projects since the check above.
                                          if (scene.view.active_job_id == job)
                                              scene.composition = *made.get("composition");
                                          return Object();
                                      }));
    }
    return editor_tool_text_result(made, fill("AI 영상 자동 조립 완료 ({})", job));
}

// ---- Modules

EditorToolReply synthesize_module(const Call& call) {
    const ModuleWish wish = {.text = call.instruction,
                             .kind = std::string(text_at(call.args, {"kind"}, "ui-component")),
                             .job = call.job,
                             .builtin = call.modules};
    const JsonValue module = TRY(synthesize_foundry_module(call.app, wish, call.trial()));
    call.tell_modules(module);
    Object answer = {{"ok", true}, {"created_module", module}};
    // Attaching is the default: only a literal false prevents it, so a member that is absent or
    // null still adds the clip.
    if (json_at(call.args, {"attach_to_scene"}) != JsonValue(false)) {
        // The module exists by now, so a failure to add its clip doesn't fail the call. The agent
        // finds the reason in attach_error beside the module.
        const auto added = upsert_node(call.app, Object{{"module_id", json_at(module, {"id"})},
                                                        {"kind", json_at(module, {"kind"})},
                                                        {"label", json_at(module, {"title"})}});
        if (!added) answer["attach_error"] = added.error();
    }
    return editor_tool_text_result(answer, fill("AI 신규 모듈 합성 ({})", text_at(module, {"id"})));
}

// The first object wins, then the second; if neither has the member, the text is empty.
std::string text_of(const JsonValue& first, const JsonValue& then, std::string_view name) {
    return std::string(text_at(first, {name}, text_at(then, {name})));
}

// Sets up a fix for one pane of a template. The other panes are filled in as well, so that the AI
// can see what the code works with.
void read_pane(const JsonValue& args, CodeFix& fix) {
    const std::string_view language = text_at(args, {"language"});
    // The language picks the pane unless one is named: "css" gives css, "javascript" or nothing
    // gives js, and "css" with the pane "html" gives html.
    std::string pane(language == "css" || language == "html" ? language : "js");
    if (const auto* given = json_at<std::string>(args, {"pane"})) pane = *given;
    // Text in sources goes before that of the stored module, so an agent can have unsaved panes
    // fixed.
    for (std::string_view name : {"html", "css", "js"}) {
        fix.panes[name] = text_of(json_at(args, {"sources"}), fix.module, name);
    }
    // The code argument wins over both sources and the stored text, but for the chosen pane only.
    if (const auto* code = json_at<std::string>(args, {"code"})) fix.panes[pane] = *code;
    fix.code = *fix.panes[pane].get<std::string>();
    fix.language = pane == "js" ? "javascript" : pane;
    // Moved last, because the lines above still read it.
    fix.pane = std::move(pane);
}

// One bound is enough: from_line 5 alone gives 5 to 5. A negative number counts as absent, and
// without either bound there is no range. The 1 is a mere formality, as one of the two is known to
// exist by then.
std::optional<LineRange> read_lines(const JsonValue& args) {
    const auto line = [&](std::string_view name) {
        const auto number = whole_member(args, name);
        return number && *number >= 0 ? number : std::nullopt;
    };
    const auto from = line("from_line"), to = line("to_line");
    if (!from && !to) return std::nullopt;
    return LineRange{from.value_or(to.value_or(1)), to.value_or(from.value_or(1))};
}

EditorToolReply edit_module_code(const Call& call) {
    const std::string id(trim_white_space(text_at(call.args, {"module_id"})));
    const bool has_code = json_at<std::string>(call.args, {"code"});
    // An unknown ID matters only if the code has to come from the stored module. With code given,
    // it may belong to a draft.
    if (!id.empty() && !has_code && !find_by_id(call.modules, id)) {
        return fail(fill("없는 모듈이에요: {}", id));
    }
    CodeFix fix = {
        .module = module_named(call, id), .lines = read_lines(call.args), .instruction = call.instruction};
    // The format in the call goes before that of the module, so code without a stored module can
    // be a template too.
    if (text_of(call.args, fix.module, "format") == "html") {
        read_pane(call.args, fix);
    } else {
        fix.code = has_code ? text_at(call.args, {"code"}) : text_at(fix.module, {"code_js"});
        fix.language = text_at(call.args, {"language"}, "javascript");
        // Only plain scripts are refused when blank; a template's pane may still be empty.
        if (is_all_white_space(fix.code)) {
            return fail("고칠 코드가 없어요. module_id 나 code 를 적어 주세요");
        }
    }
    const Object fixed = TRY(fix_module_code_with_ai(call.app, fix, call.job));
    return editor_tool_text_result(fixed, fill("AI 모듈 코드 고치기 ({})", id.empty() ? "초안" : id));
}

struct Task {
    std::string_view name;
    EditorToolReply (*run)(const Call& call);
    // False if the task can do without an instruction, as generate_from_video does, which works
    // from a video.
    bool needs_words = true;
};
constexpr Task tasks[] = {{"patch_node", patch_node},
                          {"patch_scene", patch_scene},
                          {"generate_from_video", generate_from_video, false},
                          {"synthesize_module", synthesize_module},
                          {"edit_module_code", edit_module_code}};

}  // namespace

EditorToolReply ai_invoke_editor_agent(App& app, const JsonValue& args) {
    const std::string_view name = text_at(args, {"task"});
    const auto* task = std::ranges::find(tasks, name, &Task::name);
    assert(task != std::end(tasks));  // the catalogue has the same names
    const std::string instruction(trim_white_space(text_at(args, {"instruction"})));
    if (task->needs_words && instruction.empty()) {
        return fail(fill("{} 실행 시 instruction 지시문이 필요합니다", name));
    }
    const auto state = editor_mcp_state(app);
    // Held only while the job is read. The tasks take this lock themselves, for instance to see
    // whether the page is connected, and an AI call would keep everyone else waiting.
    std::unique_lock guard(state->lock);
    const FoundryJob job = foundry_job(state->view.active_job_id);
    guard.unlock();
    return task->run({app, args, instruction, editor_modules_snapshot(app), job});
}

}  // namespace app
