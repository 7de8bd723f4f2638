// Describes the motion in a video so that it can be recreated.
#include <algorithm>
#include <cmath>

#include "base/json/member.h"
#include "base/message.h"
#include "base/saturate.h"
#include "base/text/unicode.h"
#include "video_steps/learned.h"
#include "video_steps/pictures.h"
#include "video_tools/pictures/sheets.h"

namespace app {

using namespace stage;

namespace {

std::string or_else(std::string_view text, std::string_view otherwise) {
    return std::string(text.empty() ? otherwise : text);
}

// Falls back to ten single frames if no sheets could be built, so that the model still has
// something to look at.
std::vector<ReferenceImage> pictures_of(const std::vector<MotionSheet>& sheets, const LearnedVideo& video) {
    if (sheets.empty()) return pick_even_frames(video.job, 10, "{}초 화면");
    std::vector<ReferenceImage> pictures;
    for (const MotionSheet& sheet : sheets) pictures.push_back({sheet.label, sheet.path});
    return pictures;
}

// Describes the sheets for the stored record. The frame rate and the grid belong to the kind, so
// they are the same in each entry.
JsonValue::Array list_sheets(const SheetKind& kind, const std::vector<MotionSheet>& sheets, bool with_grid) {
    JsonValue::Array list;
    for (const MotionSheet& sheet : sheets) {
        JsonValue::Object entry{{"label", sheet.label},
                                {"start_sec", sheet.start_sec},
                                {"end_sec", sheet.end_sec},
                                {"fps", kind.fps},
                                {"path", sheet.path.native()}};
        if (with_grid) entry["grid"] = kind.grid;
        list.push_back(std::move(entry));
    }
    return list;
}

// Pads the index to two places, so 7 becomes #07 and 12 stays #12. A missing time is shown as 0.
std::string frame_line(const JsonValue& frame) {  // for the model that analyses motion
    const std::string number = std::to_string(whole_at(frame, {"index"}));
    const double time = json_at(frame, {"time_sec"}).number().value_or(0);
    return fill("- [#{}{} | {}s] 역할:{} | 텍스트:\"{}\" | 화면:{} | 모션변화:{}\n",
                number.size() < 2 ? "0" : "", number, fixed_number(time, 2), text_at(frame, {"scene_type"}),
                text_at(frame, {"on_screen_text"}), text_at(frame, {"visual"}),
                text_at(frame, {"motion_delta"}));
}

// A missing number or one of another type reads as 0, so labels always have a value.
std::string two_digits(const JsonValue& value, std::string_view key) {
    return fixed_number(json_at(value, {key}).number().value_or(0), 2);
}

// Anything that isn't a list gives an empty text, which push_video_chunk then ignores.
template <class Line>
std::string join_lines(const JsonValue& list, const Line& line) {
    std::string joined;
    for (const JsonValue& element : list_at(list, {})) {
        if (!joined.empty()) joined += '\n';
        joined += line(element);
    }
    return joined;
}

// Durations are read as whole numbers, but the overshoot may be a fraction.
std::string motion_preset_line(const JsonValue& preset) {
    return fill("{} ({}): {} | {} | {}ms | stagger {}ms | overshoot {}% | {}", text_at(preset, {"preset_id"}),
                text_at(preset, {"motion_family"}), text_at(preset, {"css_cubic_bezier"}),
                text_at(preset, {"spring_config"}), whole_at(preset, {"duration_ms"}),
                whole_at(preset, {"stagger_delay_ms"}),
                json_at(preset, {"overshoot_pct"}).number().value_or(0), text_at(preset, {"usage_target"}));
}

std::string shot_layer_line(const JsonValue& layer) {
    return fill("[z{}] {}({}): enter={} | active={} | exit={} | {}", whole_at(layer, {"z_index"}),
                text_at(layer, {"layer_name"}), text_at(layer, {"element_kind"}),
                text_at(layer, {"enter_motion"}), text_at(layer, {"active_micro_motion"}),
                text_at(layer, {"exit_motion"}), text_at(layer, {"keyframe_recipe"}));
}

// Missing members read as empty texts or zeros, and the frame rate as 60. The lines for tempo and
// camera contain fixed words, so the text is never blank and this chunk is added even for an empty
// object. That is why add_cine_chunks checks the type first.
void add_blueprint(VideoChunks& chunks, const JsonValue& analysis) {
    const JsonValue& canvas = json_at(analysis, {"canvas_spec"});
    const JsonValue& rig = json_at(analysis, {"camera_rig"});
    push_video_chunk(
        chunks, "cine_master", "cine_blueprint",
        fill("[{} · {}fps] {}", text_at(canvas, {"aspect_ratio"}), whole_at(canvas, {"target_fps"}, 60),
             text_at(analysis, {"reference_title"})),
        join_nonblank_parts(
            {text_at(analysis, {"executive_overview"}),
             fill("템포: {} (평균 컷 {}s) | 그리드: {}", text_at(canvas, {"pacing_tempo"}),
                  two_digits(canvas, "avg_cut_interval_sec"), text_at(canvas, {"grid_and_safe_area"})),
             fill("카메라 리그: {} / {}", text_at(rig, {"rig_behavior"}),
                  text_at(rig, {"focus_and_zoom_grammar"})),
             text_at(analysis, {"ai_reproduction_guide", "component_tree_plan"})},
            "\n"));
}

// Type and duration are only in the label. A transition without a mechanic, a curve or a formula
// has a blank text and is left out.
void add_transition(VideoChunks& chunks, std::string id, const JsonValue& transition) {
    push_video_chunk(
        chunks, std::move(id), "cine_transition",
        fill("화면전환: {} ({}ms)", text_at(transition, {"transition_type"}),
             whole_at(transition, {"duration_ms"})),
        join_nonblank_parts({text_at(transition, {"visual_mechanic"}), text_at(transition, {"easing_curve"}),
                             text_at(transition, {"code_implementation_formula"})},
                            "\n"));
}

// Unlike a transition, a shot always has a text, because the line about the next transition
// contains fixed words. The layers take one line each, in the order of the list.
void add_shot(VideoChunks& chunks, std::string id, const JsonValue& shot) {
    push_video_chunk(chunks, std::move(id), "cine_shot",
                     fill("{} ({}s~{}s · {})", text_at(shot, {"shot_id"}), two_digits(shot, "start_sec"),
                          two_digits(shot, "end_sec"), text_at(shot, {"scene_role"})),
                     join_nonblank_parts({text_at(shot, {"composition_and_grid"}),
                                          text_at(shot, {"camera_transform_from_to"}),
                                          join_lines(json_at(shot, {"layers"}), shot_layer_line),
                                          fill("다음 전환: {} ({}ms)", text_at(shot, {"transition_out_type"}),
                                               whole_at(shot, {"transition_out_ms"}))},
                                         "\n"));
}

}  // namespace

// Asks for a template of a short clip, shows the model strips of the video, and keeps a list of
// these strips in the answer.
AgentAnswer extract_shorts_motion_template(const AiClient& client, const AiStep& step,
                                           const LearnedVideo& video) {
    const double duration = video.duration(2);
    const auto sheets = build_sheets(motion_strips, text_at(video.job, {"dir"}), duration);
    const std::string text = timed_text(video.lines);
    // The template's length in frames, at 60 a second and held between 6 and 20 seconds: 3 s gives
    // 360, 12.5 s gives 750 and 45 s gives 1200. The prompt also gets the duration without this
    // limit.
    const auto frames = int64_t(std::round(std::clamp(duration, 6.0, 20.0) * 60));
    // A failed request returns here, before the answer is touched. After that the answer must be
    // an object, since it is dereferenced unchecked to add "strips". If no strips were built, that
    // list is empty, although the model was shown single frames.
    JsonValue answer = TRY(
        ask_step(client, step,
                 {.prompt = fill(step.text(), frames, fixed_number(duration, 1), video.title(),
                                 or_else(truncate_chars(text, 12'000), "(대사 없음 — 화면 모션 중심 쇼츠)")),
                  .pictures = pictures_of(sheets, video)}));
    (*answer.get<JsonValue::Object>())["strips"] = list_sheets(motion_strips, sheets, false);
    return answer;
}

// Works like the template above, but also gives the model the frame descriptions and the time of
// each spoken line, and describes the whole length of the video.
AgentAnswer reverse_engineer_motion_blueprint(const AiClient& client, const AiStep& step,
                                              const LearnedVideo& video) {
    const double duration = video.duration(1);
    const auto sheets = build_sheets(cine_sheets, text_at(video.job, {"dir"}), duration);
    std::string frames, speech;
    // Without a frame scan this stays empty, and the prompt tells the model to read the attached
    // sheets instead.
    for (const JsonValue& frame : list_at(video.frame_scan, {"frames"})) frames += frame_line(frame);
    for (const TranscriptLine& line : video.lines)
        speech += fill("[{}s~{}s] {}\n", fixed_number(line.start, 1), fixed_number(line.end, 1), line.text);
    // Not limited to 20 seconds as in the template: 45 s gives 2700 frames. A duration can be too
    // large for the integer, and a plain cast would then be undefined, so the value is saturated.
    const auto total = saturate<int64_t>(std::round(duration * 60));
    const std::string seconds = fixed_number(duration, 1);
    // The length is passed several times and in two precisions, to match the placeholders in the
    // step's text. Frames and speech are cut separately, so neither can crowd out the other.
    JsonValue answer = TRY(ask_step(
        client, step,
        {.prompt = fill(step.text(), seconds, total, seconds, fixed_number(duration, 2), total, video.title(),
                        or_else(truncate_chars(frames, 22'000),
                                "(첨부된 10fps 4x3 컨택트 시트 이미지를 직접 정밀 판독)"),
                        or_else(truncate_chars(speech, 8000),
                                "(성우 대사 없음 — BGM 및 UI 인터랙션 사운드 이펙트 기반 모션)")),
         .pictures = pictures_of(sheets, video)}));
    // Set after the answer has arrived, so these two members replace whatever the model wrote
    // under the same names. The sheets are listed with their grid, which is needed to find a
    // single frame in them.
    auto& members = *answer.get<JsonValue::Object>();
    members["blueprint_version"] = "1.0";
    members["contact_sheets"] = list_sheets(cine_sheets, sheets, true);
    return answer;
}

void add_motion_chunks(VideoChunks& chunks, const JsonValue& motion) {
    push_video_chunk(
        chunks, "motion_master", "motion_spec",
        fill("[{}] {}", text_at(motion, {"aspect_ratio"}), text_at(motion, {"title"})),
        join_nonblank_parts({text_at(motion, {"visual_style"}), text_at(motion, {"camera_rig"})}, "\n"));
    const JsonValue::Array& scenes = list_at(motion, {"scenes"});
    // The number in the id is the scene's place in the list, not a count of added chunks. If the
    // second of three scenes has no text, the ids are mo0 and mo2, and the third keeps its id.
    for (size_t k = 0; k < scenes.size(); ++k) {
        push_video_chunk(
            chunks, fill("mo{}", k), "motion_scene",
            fill("{} ({})", text_at(scenes[k], {"name"}), text_at(scenes[k], {"transition_in"})),
            join_nonblank_parts({text_at(scenes[k], {"easing"}), text_at(scenes[k], {"camera_action"}),
                                 text_at(scenes[k], {"effect_notes"})},
                                "\n"));
    }
}

void add_cine_chunks(VideoChunks& chunks, const JsonValue& analysis) {
    // Without this check, a missing analysis would still add a master chunk made of nothing but
    // fixed words and zeros.
    if (!analysis.get<JsonValue::Object>()) return;
    add_blueprint(chunks, analysis);
    // Has a fixed label, but is left out if there are no presets, since the joined text is then
    // empty.
    push_video_chunk(chunks, "cine_physics", "cine_physics", "모션 물리 · 이징 · 스프링 프리셋",
                     join_lines(json_at(analysis, {"motion_physics"}), motion_preset_line));
    const JsonValue::Array& transitions = list_at(analysis, {"transition_catalog"});
    // Transitions and shots get different prefixes, so that their ids can't collide although both
    // count from 0.
    for (size_t k = 0; k < transitions.size(); ++k) add_transition(chunks, fill("ctr{}", k), transitions[k]);
    const JsonValue::Array& shots = list_at(analysis, {"shots_timeline"});
    for (size_t k = 0; k < shots.size(); ++k) add_shot(chunks, fill("csh{}", k), shots[k]);
    // Added last, so it is the first to be lost if the list reaches its limit of 400. The overview
    // goes in first for the same reason.
    push_video_chunk(chunks, "cine_prompt", "cine_prompt", "AI 영상 복제 마스터 프롬프트",
                     text_at(analysis, {"ai_reproduction_guide", "master_clone_prompt"}));
}

}  // namespace app
