/*
 * Makes a scene from the stored analysis of a video. The analysis, the reference images and a
 * catalogue of modules go to the model, whose answer may hold new modules as well as the tracks.
 * The new modules are tried out and the scene is built and checked before anything is stored; then
 * the modules are stored, and after them the scene that uses them. Pages are told about the start
 * and about the success or failure of the generation.
 */
#include "foundry/scenes/from_video.h"

#include <algorithm>
#include <cmath>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "composition/ai_node.h"
#include "composition/editor_scene.h"
#include "composition/motion.h"
#include "editor_projects/modules.h"
#include "foundry/answer_schemas.h"
#include "foundry/guides.h"
#include "foundry/scenes/scene_patch.h"
#include "system/embedded.h"
#include "video_store/enrich_data.h"
#include "video_store/jobs.h"

EMBEDDED_FILE(from_video_prompt, "foundry/prompts/from_video.md")

namespace app {

using namespace stage;
using Object = JsonValue::Object;
using Array = JsonValue::Array;

namespace {

// What a run needs from the video's job and folder, read once before the model is asked.
struct Video {
    std::string id, title;
    int64_t frames = 0;
    std::string analysis;
    std::vector<ReferenceImage> images;
};

SceneAnswer<Video> read_video(const std::string& id) {
    const auto folder = TRY(video_job_dir(id));
    Database database = TRY(open_main_db());
    const auto job = TRY(load_video_job(database, id));
    if (!job) return fail("분석 결과가 없는 영상이에요");
    const JsonValue learned = TRY(load_video_enrich(database, id));
    // fails if the stored scene can't be read, since it must not be replaced then
    TRY(load_foundry_composition(id));
    // A negative count becomes 0 before the cast, since -1 would turn into 4294967295 pictures.
    const auto pictures = uint32_t(std::max<int64_t>(0, whole_at(*job, {"frame_count"})));
    return Video{id, std::string(text_at(*job, {"title"})), scene_frames(*job),
                 analysis_text(json_at(learned, {"data"})), foundry_reference_images(folder, pictures)};
}

void tell(App& app, const std::string& job, std::string label, std::optional<double> ratio,
          std::optional<std::string> error = {}) {
    // An error ends the progress, and so does a ratio of exactly 1.0. A missing ratio doesn't, so
    // failures are reported with an error and no ratio. This is worked out before `error` is moved
    // away below.
    const bool done = error || ratio == 1.0;
    emit_video_progress(app, {.job = job,
                              .kind = "enrich",
                              .step = "cine",
                              .label = std::move(label),
                              .ratio = ratio,
                              .done = done,
                              .error = std::move(error)});
}

std::string question(const Video& video, const Array& modules) {
    // The inner call puts the length in frames into the prompt. The module contract, the catalogue
    // with its triggers and the analysis follow as separate sections.
    return fill(
        "{}{}\n\n[현재 보유 레지스트리 모듈 목록]\n{}\n\n[레퍼런스 영상 역설계 블루프린트 / 프레임 분석 "
        "데이터]\n{}",
        fill(embedded::from_video_prompt(), video.frames), editor_module_contract_text(true),
        module_catalogue(modules, true), video.analysis);
}

// ---- Turning the answer into a scene

SceneAnswer<Object> new_clip(const JsonValue& track, const AnswerModules& modules) {
    // Builds a clip from one track of the answer. Just the members listed here, the module, the
    // layer and the motion channels are taken over; anything else that the model wrote is dropped.
    const Object read = read_ai_node(track);
    Object clip;
    for (std::string_view name : {"id", "label", "kind", "start_frame", "end_frame", "params"}) {
        clip[name] = *read.get(name);
    }
    // The model knows a new module by the name it chose itself, so the name is translated before
    // the lookup. Names of existing modules pass through unchanged.
    const std::string id(modules.made.id_of(text_at(track, {"module_id"})));
    clip["module_id"] = id;
    clip["layer"] = whole_at(track, {"layer"}, 1);
    const JsonValue* module = find_by_id(modules.known, id);
    // `params` is reset for the module first and gets its motion channels after that, in the same
    // order as in `merge_ai_clip`.
    reset_node_override_params(clip["params"], module);
    TRY(normalize_node_motion_channels(clip["params"], json_at(track, {"motion_channels"}), module));
    return clip;
}

SceneAnswer<JsonValue> new_scene(const Video& video, const JsonValue& answer, const AnswerModules& modules) {
    Array clips;
    for (const JsonValue& track : list_at(answer, {"tracks"})) {
        // A refused module costs its own clips and not the whole scene. If no other clips are
        // left, the answer is refused below.
        if (modules.made.refuses(text_at(track, {"module_id"}))) continue;
        clips.push_back(TRY(new_clip(track, modules)));
    }
    if (clips.empty()) return fail("AI가 타임라인을 돌려주지 않았어요. 다시 시켜 주세요");
    // Settings that the answer lacks fall back to an upright 1080 by 1920 picture at 60 frames per
    // second, with the length worked out from the video.
    JsonValue scene = Object{{"version", 1},
                             {"job_id", video.id},
                             {"width", whole_at(answer, {"width"}, 1080)},
                             {"height", whole_at(answer, {"height"}, 1920)},
                             {"fps", whole_at(answer, {"fps"}, 60)},
                             {"total_frames", whole_at(answer, {"total_frames"}, video.frames)},
                             {"tracks", std::move(clips)},
                             {"updated_at", unix_time_ms()}};
    // Supplies the texts that the answer lacks: the video's title, and the colors and aspect ratio
    // of a blank scene. Since `scene_text` returns nothing for an invalid color, "red" is replaced
    // as well.
    JsonValue otherwise = blank_composition();
    (*otherwise.get<Object>())["title"] = video.title;
    for (std::string_view name : {"title", "aspect_ratio", "background_color", "accent_color"}) {
        const std::string_view text = scene_text(answer, name);
        (*scene.get<Object>())[name] = text.empty() ? text_at(otherwise, {name}) : text;
    }
    TRY(check_ai_scene(scene));
    return scene;
}

// Counts how often existing modules are used again, which affects their order.
int64_t count_reuse(const JsonValue& scene, const NewModules& made) {
    // Counts clips, not different modules: three clips that use one existing module add 3. The
    // result of the counting call is ignored, so it can't fail a scene that is stored already.
    int64_t count = 0;
    for (const JsonValue& clip : list_at(scene, {"tracks"})) {
        const std::string id(text_at(clip, {"module_id"}));
        // Clips already carry the new IDs at this point, so the new modules can be recognised by
        // them.
        if (find_by_id(made.modules, id)) continue;
        ++count;
        (void)count_module_reuse(id);
    }
    return count;
}

SceneAnswer<Object> generate(App& app, const Video& video, const Array& builtin, const ModuleTrial& trial) {
    const AiRequest request = {.prompt = question(video, TRY(all_modules(builtin))),
                               .images = video.images,
                               .schema = foundry_composition_schema()};
    const AskedStep step = {"foundry", "영상 기반 모션·3D 컴포넌트 자동 합성 및 씬 조립"};
    const JsonValue answer = TRY(ask_foundry_model(app, video.id, step, request));
    // The modules are read a second time in here, because the list that went into the question may
    // be out of date once the model has answered.
    const AnswerModules modules = TRY(try_answer_modules(list_at(answer, {"new_modules"}), trial, builtin));
    // Must come before the two stores below: if the scene turns out invalid, neither the modules
    // nor the earlier scene have been touched.
    JsonValue scene = TRY(new_scene(video, answer, modules));
    TRY(store_new_modules(modules.made, video.id));
    TRY(replace_stored_scene(video.id, scene));
    // Runs after the scene is stored, so a failed run doesn't count as use, and before `scene` is
    // moved into the result.
    const int64_t reused = count_reuse(scene, modules.made);
    // Loaded again so that the list includes the modules stored above.
    Array stored = TRY(load_foundry_modules());
    return Object{{"composition", std::move(scene)},
                  {"created_module_ids", modules.made.ids()},
                  {"skipped_modules", modules.made.skipped},
                  {"reused_count", reused},
                  {"custom_modules", std::move(stored)}};
}

}  // namespace

int64_t scene_frames(const JsonValue& job) {
    const auto seconds = json_at(job, {"duration"}).number();
    const auto pictures = json_at(job, {"frame_count"}).number();  // one per second
    // The duration comes first, then the number of pictures, then 12 seconds. The limits apply to
    // seconds, before the conversion to frames: 7.5 seconds give 450 frames, 2 seconds are raised
    // to 4 and give 240, and 95 are cut to 30 and give 1800.
    return std::lround(std::clamp(seconds.value_or(pictures.value_or(12)), 4.0, 30.0) * 60);
}

std::string analysis_text(const JsonValue& learned) {
    // Cuts the finished JSON text, so the result may end in the middle of a value. It is meant for
    // a prompt and can't be relied on to parse.
    const auto shortened = [](const JsonValue& value, size_t length) {
        return std::string(truncate_chars(json_text(value), length));
    };
    // A full analysis is preferred to the frame scan, and the scan to the plain dataset. Each has
    // its own limit in characters, and the preferred ones get more room.
    if (const auto* analysis = json_at<Object>(learned, {"video_analysis"})) {
        Object told = *analysis;
        told.erase("contact_sheets");  // these are sent as pictures
        return shortened(told, 24000);
    }
    if (json_at<Object>(learned, {own_keys.frame_scan}))
        return shortened(json_at(learned, {own_keys.frame_scan}), 18000);
    return shortened(json_at(learned, {"dataset"}), 10000);
}

SceneAnswer<Object> generate_foundry_composition(App& app, const std::string& job, const Array& builtin,
                                                 const ModuleTrial& trial) {
    // If reading fails, the error goes to the caller before any progress has been reported, so
    // pages don't see a run that never started.
    const Video video = TRY(read_video(job));
    tell(app, job, "레지스트리 모듈 매칭 & 미보유 HTML·Three.js·모션 컴포넌트 자동 합성 중...", 0.25);
    auto made = generate(app, video, builtin, trial);
    if (!made) {
        // The error goes to the pages and to the caller. Without this message the progress would
        // stay at the quarter reported above.
        tell(app, job, "모션·3D 컴포지션 생성 실패", {}, made.error());
        return made;
    }
    const size_t created = list_at(*made, {"created_module_ids"}).size();
    tell(app, job,
         fill("모션·3D 컴포지션 생성 완료 (기존 재사용 {}개 · 신규 모듈 {}개 축적)",
              whole_at(*made, {"reused_count"}), created),
         1.0);
    return made;
}

}  // namespace app
