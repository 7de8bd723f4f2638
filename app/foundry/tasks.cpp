/*
 * Has a model write a new module or repair the code of one. A new module is asked for with the
 * images of its video, checked and tried, given a free ID and stored, in that order, so a failure
 * on the way stores nothing. A repair goes back to the caller without being stored.
 */
#include "foundry/tasks.h"

#include "base/json/member.h"
#include "base/message.h"
#include "editor_projects/modules.h"
#include "foundry/guides.h"
#include "foundry/modules/new_modules.h"

namespace app {

using namespace stage;
using Object = JsonValue::Object;

// ---- A new module

std::string module_wish_prompt(const ModuleWish& wish) {
    return fill(
        "너는 시니어 크리에이티브 테크놀로지스트이자 HTML · CSS · GSAP · Three.js · SVG · 셰이더 모션의 "
        "전문가다.\n"
        "사용자의 요청에 맞는, 다시 쓸 수 있는 하이엔드 모듈 하나(`kind = {}`)를 설계하고 아래 규칙대로 바로 "
        "돌아가게 "
        "써라.\n{}\n"
        "- 디자인: 다듬은 글자, 넉넉한 여백, 깊이 있는 부드러운 그림자, 스프링처럼 살짝 넘쳤다 돌아오는 "
        "움직임과 흐림 "
        "슬라이드. 바로 방송할 수 있는 수준으로. `code_js` 모듈의 글꼴은 \"Inter, Pretendard, "
        "system-ui\".\n\n"
        "[사용자 생성 요청]\n{}",
        wish.kind, module_synthesis_guide(wish.kind), wish.text);
}

SceneAnswer<JsonValue> synthesize_foundry_module(App& app, const ModuleWish& wish, const ModuleTrial& trial) {
    // Read before the model is asked, so that unreadable images fail at once and not after
    // minutes.
    std::vector<ReferenceImage> images = TRY(foundry_job_images(wish.job));
    const AiRequest request = {.prompt = module_wish_prompt(wish),
                               .images = std::move(images),
                               .schema = foundry_module_output_schema()};
    const AskedStep step = {"foundry", fill("AI 신규 {} 모듈 자동 합성", wish.kind)};
    CheckedModule made =
        TRY(check_ai_module_answer(TRY(ask_foundry_model(app, wish.job, step, request)), trial));
    Object& module = *made.module.get<Object>();
    // The IDs in use are read after the answer has come, since modules may have been added while
    // the model worked. With `glow` and `glow-2` taken, an answer called `Glow` becomes `glow-3`.
    module["id"] = free_module_id(text_at(made.module, {"id"}), TRY(all_modules(wish.builtin)));
    module["source_job_id"] = wish.job.value_or("");
    JsonValue saved = TRY(save_foundry_module_and_reload(made.module));
    // Added to the reloaded copy, after saving, so the remarks reach the caller but aren't stored
    // with the module.
    if (!made.warnings.empty()) {
        (*saved.get<Object>())["check_notes"] = JsonValue::Array(made.warnings.begin(), made.warnings.end());
    }
    return saved;
}

// ---- Existing code

SceneAnswer<Object> fix_module_code_with_ai(App& app, const CodeFix& fix, const FoundryJob& job) {
    // The answer is applied to the code in `fix`, which therefore has to be the same text that the
    // prompt showed.
    const AiRequest request = {.prompt = code_fix_prompt(fix), .schema = code_fix_schema()};
    return apply_code_fix(fix, TRY(ask_foundry_model(app, job, {"foundry", "AI 모듈 코드 고치기"}, request)));
}

}  // namespace app
