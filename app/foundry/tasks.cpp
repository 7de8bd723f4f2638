#include "foundry/tasks.h"

#include <algorithm>
#include <cmath>

#include "base/json/member.h"
#include "base/message.h"
#include "editor_projects/modules.h"
#include "foundry/guides.h"
#include "system/embedded.h"
#include "system/tools.h"
#include "video_store/jobs.h"

EMBEDDED_FILE(foundry_module_schema, "foundry/data/module_schema.json")

namespace app {

using namespace stage;
using Object = JsonValue::Object;
namespace fs = std::filesystem;

namespace {

using Job = std::optional<std::string>;

SceneAnswer<fs::path> working_folder(const Job& job) {
    if (job) {
        if (auto folder = video_job_dir(*job)) return *std::move(folder);
    }
    return make_app_data_dir();
}

struct Usage {
    std::string step, label;
};
SceneAnswer<JsonValue> ask(App& app, const Job& job, const Usage& usage, const AiRequest& request) {
    const AiClient client =
        TRY(new_ai_client(TRY(load_anthropic_api_key(app)), TRY(working_folder(job)), job.value_or("")));
    return ai_ask_json(ai_client_for_step(client, usage.step, usage.label), request);
}

SceneAnswer<std::vector<ReferenceImage>> images_of(const Job& job) {
    if (!job) return std::vector<ReferenceImage>();
    Database database = TRY(open_main_db(TRY(main_db_path())));
    const JsonValue record = TRY(load_video_job(database, *job)).value_or(JsonValue());
    const int64_t frames = std::max<int64_t>(0, whole_at(record, {"frame_count"}));
    return foundry_reference_images(TRY(working_folder(job)), uint32_t(frames));
}

// Models like short names, which others have already.
std::string free_module_id(std::string_view wanted, const std::vector<std::string>& taken) {
    const std::string id = foundry_module_id(wanted);
    if (id.empty()) return id;  // the store makes one
    std::string free = id;
    for (int number = 2; std::ranges::count(taken, free); ++number) free = fill("{}-{}", id, number);
    return free;
}

}  // namespace

std::vector<ReferenceImage> foundry_reference_images(const fs::path& folder, uint32_t frames) {
    std::vector<ReferenceImage> images;
    const auto add = [&](const fs::path& file, std::string label) {
        std::error_code error;
        if (fs::is_regular_file(file, error)) images.push_back({std::move(label), file});
    };
    for (int n = 1; n <= 4; ++n) {
        add(folder / fill("cine_sheets/cine_sheet_0{}.jpg", n), fill("10fps 4x3 모션 컨택트 시트 #{}", n));
    }
    if (!images.empty()) return images;
    for (int n = 1; n <= 4; ++n) {
        add(folder / fill("motion_strips/strip_0{}.jpg", n), fill("12fps 모션 필름 스트립 #{}", n));
    }
    if (!images.empty()) return images;
    const uint32_t count = std::min<uint32_t>(frames, 6);
    for (uint32_t k = 0; k < count; ++k) {
        const auto frame = uint64_t(std::floor((k + 0.5) * frames / count));
        const std::string number = fill("{}", frame + 1);
        add(folder / "frames" / (std::string(6 - std::min<size_t>(6, number.size()), '0') + number + ".jpg"),
            fill("{}초 프레임 화면", frame));
    }
    return images;
}

// ---- A new module

const JsonValue& foundry_module_output_schema() {
    static const JsonValue schema = embedded_json(embedded::foundry_module_schema());
    return schema;
}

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
    std::vector<ReferenceImage> images = TRY(images_of(wish.job));
    const AiRequest request = {.prompt = module_wish_prompt(wish),
                               .images = std::move(images),
                               .schema = foundry_module_output_schema()};
    const Usage usage = {"foundry", fill("AI 신규 {} 모듈 자동 합성", wish.kind)};
    CheckedModule made = TRY(check_ai_module_answer(TRY(ask(app, wish.job, usage, request)), trial));
    Object& module = *made.module.get<Object>();
    module["id"] = free_module_id(text_at(made.module, {"id"}), wish.taken);
    module["source_job_id"] = wish.job.value_or("");
    JsonValue saved = TRY(save_foundry_module_and_reload(made.module));
    if (!made.warnings.empty()) {
        (*saved.get<Object>())["check_notes"] = JsonValue::Array(made.warnings.begin(), made.warnings.end());
    }
    return saved;
}

// ---- Code that is there

SceneAnswer<Object> fix_module_code_with_ai(App& app, const CodeFix& fix, const Job& job) {
    const AiRequest request = {.prompt = code_fix_prompt(fix), .schema = code_fix_schema()};
    return apply_code_fix(fix, TRY(ask(app, job, {"foundry", "AI 모듈 코드 고치기"}, request)));
}

}  // namespace app
