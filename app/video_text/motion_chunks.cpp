// Knowledge about how to do things: skills for agents, motion, and the direction of films.
#include "base/json/member.h"
#include "base/message.h"
#include "video_text/chunks.h"

namespace app {

using namespace stage;

namespace {

// A value that is missing or not a number counts as 0, so the sentence around it stays complete.
std::string two_digits(const JsonValue& value, std::string_view key) {
    return fixed_number(json_at(value, {key}).number().value_or(0), 2);
}

// `line` turns one element into its text. The elements keep their order, there is no line break at
// the end, and an empty list gives an empty text.
template <class Line>
std::string join_lines(const JsonValue& list, const Line& line) {
    std::string joined;
    for (const JsonValue& element : list_at(list, {})) {
        // Serves as the test for the first element. This works since the formatters used here put
        // fixed characters into each line, so `joined` can't be empty after the first one.
        if (!joined.empty()) joined += '\n';
        joined += line(element);
    }
    return joined;
}

// Labels and units stay even where a field is empty, so a value is found at the same place in each
// line. A preset may read "p1 (pop): ease | soft | 300ms | stagger 40ms | overshoot 8% | title".
// The overshoot is read as a number that may have a fraction, the times as whole numbers.
std::string motion_preset_line(const JsonValue& preset) {
    return fill("{} ({}): {} | {} | {}ms | stagger {}ms | overshoot {}% | {}", text_at(preset, {"preset_id"}),
                text_at(preset, {"motion_family"}), text_at(preset, {"css_cubic_bezier"}),
                text_at(preset, {"spring_config"}), whole_at(preset, {"duration_ms"}),
                whole_at(preset, {"stagger_delay_ms"}),
                json_at(preset, {"overshoot_pct"}).number().value_or(0), text_at(preset, {"usage_target"}));
}

// Gives a line such as "[z2] title(text): enter=fade | active=drift | exit=cut | recipe". The
// layers aren't sorted by their z index; they stay as the list has them.
std::string shot_layer_line(const JsonValue& layer) {
    return fill("[z{}] {}({}): enter={} | active={} | exit={} | {}", whole_at(layer, {"z_index"}),
                text_at(layer, {"layer_name"}), text_at(layer, {"element_kind"}),
                text_at(layer, {"enter_motion"}), text_at(layer, {"active_micro_motion"}),
                text_at(layer, {"exit_motion"}), text_at(layer, {"keyframe_recipe"}));
}

// Joins the general facts about a film from four places of the analysis: its top level, the
// canvas, the camera rig and the reproduction guide.
void add_blueprint(VideoChunks& chunks, const JsonValue& analysis) {
    const JsonValue& canvas = json_at(analysis, {"canvas_spec"});
    const JsonValue& rig = json_at(analysis, {"camera_rig"});
    // A film without a frame rate is listed with 60 fps. The lines for tempo and camera have fixed
    // labels and so are never blank, which means they stay even without values, while an empty
    // overview or component plan leaves no line.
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

// Type and duration are only in the title, so the text has just the mechanic, the curve and the
// formula, without lines for those that are empty.
void add_transition(VideoChunks& chunks, std::string id, const JsonValue& transition) {
    push_video_chunk(
        chunks, std::move(id), "cine_transition",
        fill("화면전환: {} ({}ms)", text_at(transition, {"transition_type"}),
             whole_at(transition, {"duration_ms"})),
        join_nonblank_parts({text_at(transition, {"visual_mechanic"}), text_at(transition, {"easing_curve"}),
                             text_at(transition, {"code_implementation_formula"})},
                            "\n"));
}

void add_shot(VideoChunks& chunks, std::string id, const JsonValue& shot) {
    // The layers stand between the camera move and the next transition, one on each line. A shot
    // without layers gets no gap there, because their empty text is left out. The line about the
    // next transition has a fixed label and therefore remains even if the shot names none.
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

// Makes one chunk for when to use the skill, one for each of its parts, and one for checking the
// result. The first and the last have fixed ids, so `data` can hold only one skill.
void add_skill_chunks(VideoChunks& chunks, const JsonValue& data) {
    const JsonValue& skill = json_at(data, {"skill"});
    // The sample queries share one line below the primary trigger, separated by slashes.
    push_video_chunk(chunks, "skill_trigger", "trigger",
                     fill("[{}] {}", text_at(skill, {"tech_stack"}), text_at(skill, {"title"})),
                     join_nonblank_parts({text_at(skill, {"primary_trigger"}),
                                          string_items_joined(json_at(skill, {"synthetic_queries"}), " / ")},
                                         "\n"));
    const JsonValue::Array& parts = list_at(skill, {"chunks"});
    for (size_t k = 0; k < parts.size(); ++k) {
        // Ids follow the place in the list, from "sk0". Inserting a part therefore shifts the ids
        // of those after it. The blank line lets Markdown in the content start as a block of its
        // own instead of continuing the trigger.
        push_video_chunk(
            chunks, fill("sk{}", k), "skill_chunk",
            fill("{} ({})", text_at(parts[k], {"title"}), text_at(parts[k], {"role"})),
            join_nonblank_parts({text_at(parts[k], {"trigger"}), text_at(parts[k], {"content_md"})}, "\n\n"));
    }
    // This chunk is of the general kind "fact", unlike the parts above. The command comes first,
    // then one line for each point of the checklist.
    push_video_chunk(
        chunks, "skill_verify", "fact", "정적 분석 · 검증 체크리스트",
        join_nonblank_parts({text_at(skill, {"static_check_cmd"}),
                             string_items_joined(json_at(skill, {"verification_checklist"}), "\n")},
                            "\n"));
}

void add_motion_chunks(VideoChunks& chunks, const JsonValue& data) {
    const JsonValue& motion = json_at(data, {"motion"});
    // Holds what applies to the whole motion; easing, camera action and effects are kept with the
    // single scenes.
    push_video_chunk(
        chunks, "motion_master", "motion_spec",
        fill("[{}] {}", text_at(motion, {"aspect_ratio"}), text_at(motion, {"title"})),
        join_nonblank_parts({text_at(motion, {"visual_style"}), text_at(motion, {"camera_rig"})}, "\n"));
    const JsonValue::Array& scenes = list_at(motion, {"scenes"});
    for (size_t k = 0; k < scenes.size(); ++k) {
        // The third scene has the id "mo2". Its title also names the transition that leads into
        // it.
        push_video_chunk(
            chunks, fill("mo{}", k), "motion_scene",
            fill("{} ({})", text_at(scenes[k], {"name"}), text_at(scenes[k], {"transition_in"})),
            join_nonblank_parts({text_at(scenes[k], {"easing"}), text_at(scenes[k], {"camera_action"}),
                                 text_at(scenes[k], {"effect_notes"})},
                                "\n"));
    }
}

void add_cine_chunks(VideoChunks& chunks, const JsonValue& data) {
    const JsonValue& analysis = json_at(data, {"video_analysis"});
    // Without this check, a video with no analysis would still go on to the chunks below, whose
    // fixed titles and labels don't depend on any data.
    if (!analysis.get<JsonValue::Object>()) return;
    add_blueprint(chunks, analysis);
    // The presets share one chunk with a line for each, whereas transitions and shots get a chunk
    // of their own.
    push_video_chunk(chunks, "cine_physics", "cine_physics", "모션 물리 · 이징 · 스프링 프리셋",
                     join_lines(json_at(analysis, {"motion_physics"}), motion_preset_line));
    const JsonValue::Array& transitions = list_at(analysis, {"transition_catalog"});
    // The prefixes "ctr" and "csh" keep the two numberings apart, since both lists go into the
    // same `chunks`.
    for (size_t k = 0; k < transitions.size(); ++k) add_transition(chunks, fill("ctr{}", k), transitions[k]);
    const JsonValue::Array& shots = list_at(analysis, {"shots_timeline"});
    for (size_t k = 0; k < shots.size(); ++k) add_shot(chunks, fill("csh{}", k), shots[k]);
    // Comes from the same guide as the component plan in the blueprint, but is kept as a chunk of
    // its own.
    push_video_chunk(chunks, "cine_prompt", "cine_prompt", "AI 영상 복제 마스터 프롬프트",
                     text_at(analysis, {"ai_reproduction_guide", "master_clone_prompt"}));
}

}  // namespace app
