/*
 * Turns a sentence into a changed clip or scene: it builds a prompt, asks the model for an answer
 * in a fixed schema, tries the new modules in it, and merges the rest into what was there. Storing
 * comes after the merge has passed, so a refused answer adds no modules and replaces no scene. For
 * a scene, `ask_for_scene_patch` ends with the modules stored, and `apply` and `reply` can follow
 * later, on a scene that has changed since. `TRY` passes a failure on at once, so the order of the
 * steps decides what has been done by then.
 */
#include "foundry/scenes/scene_patch.h"

#include "base/json/member.h"
#include "base/message.h"
#include "command/page_requests.h"
#include "composition/editor_scene.h"
#include "editor_projects/modules.h"
#include "foundry/answer_schemas.h"
#include "foundry/guides.h"
#include "system/embedded.h"

EMBEDDED_FILE(scene_prompt, "foundry/prompts/scene.md")
EMBEDDED_FILE(node_prompt, "foundry/prompts/node.md")

namespace app {

using namespace stage;
using Object = JsonValue::Object;
using Array = JsonValue::Array;

namespace {

std::string pretty(const JsonValue& value) {
    return json_text(value, {.pretty = true});
}

// The clip's ID is filled into the prompt file on its own, before that text becomes the first part
// of the question. The user's sentence comes last, behind all the context.
std::string node_question(const NodeWish& wish, const Array& modules) {
    return fill(
        "{}{}\n\n[캔버스 컨텍스트]\n{}\n\n[현재 선택된 노드 JSON]\n{}\n\n[현재 연결된 모듈 메타 · "
        "params_schema]\n{}\n\n[보유 레지스트리 모듈 목록]\n{}\n\n[사용자 노드 수정 지시]\n{}",
        fill(embedded::node_prompt(), text_at(wish.node, {"id"})), editor_module_contract_text(true),
        pretty(wish.canvas), pretty(wish.node), pretty(wish.module), module_catalogue(modules), wish.text);
}

// Uses the text in `told` and not `wish.scene`, because the merge later judges by `told` what the
// model could have seen.
std::string scene_question(const SceneWish& wish, const ToldScene& told, const Array& modules) {
    return fill(
        "{}{}\n\n[보유 레지스트리 모듈 목록]\n{}\n\n[현재 전체 씬 그래프 JSON]\n{}\n\n[사용자 씬 JSON "
        "명령]\n{}",
        embedded::scene_prompt(), editor_module_contract_text(true), module_catalogue(modules), told.text,
        wish.text);
}

// Returns the new module in an answer about a clip, as a list. The answer "none" gives an empty one.
Array wanted_modules(const JsonValue& answer) {
    // A flag of false wins over a filled `new_module`, which is then ignored.
    const std::string_view id = text_at(answer, {"new_module", "id"});
    if (!flag_at(answer, {"has_new_module"}) || id.empty() || id == "none") return {};
    return {json_at(answer, {"new_module"})};
}

}  // namespace

// A missing ID, an empty one and `__blank__` all become no job. `patch_foundry_scene` then neither
// reads nor stores a scene and just returns it.
FoundryJob foundry_job(const std::optional<std::string>& id) {
    return id && !id->empty() && *id != "__blank__" ? id : std::nullopt;
}

// ---- A clip

SceneAnswer<Object> patch_foundry_node(App& app, const NodeWish& wish, const ModuleTrial& trial) {
    // Checked before the model is asked, since that may take minutes.
    if (flag_at(wish.node, {"locked"})) return fail("잠긴 레이어는 편집할 수 없어요");
    const AiRequest request = {.prompt = node_question(wish, TRY(all_modules(wish.builtin))),
                               .schema = foundry_node_patch_schema()};
    const JsonValue answer =
        TRY(ask_foundry_model(app, wish.job, {"foundry_node", "노드 AI JSON 정밀 패치"}, request));
    const JsonValue& node = json_at(answer, {"patched_node"});
    if (!node.get<Object>()) return fail("AI가 타임라인을 돌려주지 않았어요. 다시 시켜 주세요");

    AnswerModules modules = TRY(try_answer_modules(wanted_modules(answer), trial, wish.builtin));
    // For a clip, a refused module fails the whole patch, while a scene goes on and reports it in
    // `skipped_modules`. At most one module was handed over, so the first reason is enough.
    if (!modules.made.skipped.empty()) {
        return fail(std::string(text_at(modules.made.skipped[0], {"reason"})));
    }
    // A copy, because the answer is const. The ID set below is still the one from the answer; the
    // merge turns it into the one that the module got, such as `glow` into `glow-2`.
    JsonValue written = node;
    if (!modules.made.modules.empty()) {  // the module is for this clip, whatever the answer says
        (*written.get<Object>())["module_id"] = json_at(answer, {"new_module", "id"});
    }
    Object clip = TRY(merge_ai_clip(written, wish.node, modules));
    // The check takes a whole scene, so the clip is put alone into a blank one. This must precede
    // the storing of the module, or a bad clip would leave its module behind.
    JsonValue alone = blank_composition();
    (*alone.get<Object>())["tracks"] = Array{clip};
    TRY(check_ai_scene(alone));

    TRY(store_new_modules(modules.made, wish.job.value_or("")));
    const Array stored = TRY(load_foundry_modules());
    // Searches by the merged clip's ID, since the module may have been renamed. `made` points into
    // `stored`, so `stored` has to stay in place until the reply has copied both.
    const JsonValue* made =
        find_by_id(stored, modules.made.modules.empty() ? "" : text_at(clip, {"module_id"}));
    return Object{{"summary", text_at(answer, {"summary"})},
                  {"patched_node", std::move(clip)},
                  {"created_module", made ? *made : JsonValue()},
                  {"check_notes", modules.made.notes},
                  {"custom_modules", stored}};
}

// ---- A scene

SceneAnswer<JsonValue> ScenePatch::apply(const JsonValue& now) const {
    // Changes nothing in the patch, so it can be called repeatedly, with a newer scene each time.
    return merge_ai_scene(told, answer, modules, now);
}

// Loads the modules anew, so that the list includes those that `ask_for_scene_patch` has stored.
SceneAnswer<Object> ScenePatch::reply(JsonValue composition) const {
    Array stored = TRY(load_foundry_modules());
    return Object{{"summary", text_at(answer, {"summary"})},
                  {"composition", std::move(composition)},
                  {"created_module_ids", modules.made.ids()},
                  {"skipped_modules", modules.made.skipped},
                  {"custom_modules", std::move(stored)}};
}

SceneAnswer<ScenePatch> ask_for_scene_patch(App& app, const SceneWish& wish, const ModuleTrial& trial) {
    ScenePatch patch;
    patch.told = tell_scene(wish.scene);
    const AiRequest request = {.prompt = scene_question(wish, patch.told, TRY(all_modules(wish.builtin))),
                               .schema = foundry_scene_output_schema()};
    patch.answer =
        TRY(ask_foundry_model(app, wish.job, {"foundry_scene", "마스터 씬 그래프 AI JSON 변환"}, request));
    patch.modules = TRY(try_answer_modules(list_at(patch.answer, {"new_modules"}), trial, wish.builtin));
    // A rehearsal whose result is dropped. It makes sure that the answer fits the scene before its
    // modules are stored.
    TRY(patch.apply(wish.scene));
    TRY(store_new_modules(patch.modules.made, wish.job.value_or("")));
    return patch;
}

SceneAnswer<Object> patch_foundry_scene(App& app, const SceneWish& wish, const ModuleTrial& trial) {
    // fails if the stored scene can't be read, since it must not be replaced then
    if (wish.job) TRY(load_foundry_composition(*wish.job));
    const ScenePatch patch = TRY(ask_for_scene_patch(app, wish, trial));
    // The asking only rehearsed the merge, so the scene is made here. It gets its time stamp
    // before it's stored, so the reply and the stored scene agree.
    JsonValue scene = TRY(patch.apply(wish.scene));
    (*scene.get<Object>())["updated_at"] = unix_time_ms();
    if (wish.job) TRY(replace_stored_scene(*wish.job, scene));
    return patch.reply(std::move(scene));
}

// The snapshot comes first, and if it fails, the scene isn't replaced. In the other order, the
// earlier scene would already be overwritten.
SceneAnswer<void> replace_stored_scene(const std::string& job, const JsonValue& scene) {
    TRY(snapshot_foundry_composition(job));
    return store_foundry_composition(job, scene);
}

}  // namespace app
