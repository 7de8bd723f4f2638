// What videos of each kind teach. A new record needs its prompt and schema in `data/`, its functions and its
// row here, and its parts in ui/src/video/open/records.ts.
#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "video_steps/learned.h"
#include "video_steps/pictures.h"
#include "video_steps/step_data.h"
#include "video_store/known_texts.h"

// STEP_DATA(recipe) provides recipe_prompt from recipe.txt and recipe_schema from recipe.json,
// which the rows of `records` refer to. These lines stand outside of namespace app, and the table
// reaches the names through namespace embedded.
STEP_DATA(recipe)
STEP_DATA(tech)
STEP_DATA(skill)
STEP_DATA(motion)
STEP_DATA(cine)

namespace app {

using namespace stage;

namespace {

// Writes a line such as "[12-15] text" for each transcript line, so the model can tell when
// something was said. The limit counts characters of the whole text, including the times, and cuts
// at the end, so a long video loses its last lines.
std::string timed_lines(const LearnedVideo& video, size_t most) {
    std::string text;
    for (const TranscriptLine& line : video.lines)
        text += fill("[{}-{}] {}\n", line.start, line.end, line.text);
    return std::string(truncate_chars(text, most));
}

template <class Text>
std::string join_elements(const JsonValue& list, const Text& text) {
    // A flag marks the first element instead of a check for empty text, because the first element
    // may itself give an empty text and the next one still needs its separator.
    std::string joined;
    bool is_first = true;
    for (const JsonValue& element : list_at(list, {})) {
        joined.append(is_first ? "" : ", ").append(text(element));
        is_first = false;
    }
    return joined;
}

// Returns an empty text if there is no value.
std::string line_of(std::string_view pattern, std::string_view value) {
    // The empty text lets join_nonblank_parts leave out the whole line, so no label such as "도구:"
    // stands there without a value.
    return value.empty() ? "" : fill(pattern, value);
}

// ---- Recipes

AgentAnswer extract_recipe(const AiClient& client, const AiStep& step, const LearnedVideo& video) {
    // The transcript and the frames go into the same question, so the answer can draw on what is
    // shown as well as what is said.
    return ask_step(client, step,
                    {.prompt = stage::fill(step.text(), video.title(), timed_lines(video, 40'000)),
                     .pictures = pick_even_frames(video.job, 8, "{}초 화면")});
}

// Splits a recipe into one chunk for the whole dish, one for each step and one for the tips. Dish
// names are repeated in the step and tip chunks, so that each can be understood without the
// others.
void add_recipe_chunks(VideoChunks& chunks, const JsonValue& recipe) {
    // Anything but an object, such as a record that was never made, adds no chunks.
    if (!recipe.get<JsonValue::Object>()) return;
    const std::string_view dish = text_at(recipe, {"dish"});
    const std::string ingredients =
        join_elements(json_at(recipe, {"ingredients"}), [](const JsonValue& ingredient) {
            return join_nonblank_parts({text_at(ingredient, {"name"}), text_at(ingredient, {"amount"})}, " ");
        });
    push_video_chunk(
        chunks, "recipe", "recipe", dish,
        join_nonblank_parts({dish, text_at(recipe, {"summary"}), fill("재료: {}", ingredients),
                             line_of("도구: {}", string_items_joined(json_at(recipe, {"tools"})))},
                            "\n"));
    const JsonValue::Array& steps = list_at(recipe, {"steps"});
    for (size_t k = 0; k < steps.size(); ++k) {
        // Ids count from 0 and labels from 1: the first step has the id "s0" and a label ending in
        // "1단계".
        const std::string label = fill("{} {}단계", dish, k + 1);
        push_video_chunk(
            chunks, fill("s{}", k), "step", label,
            join_nonblank_parts({label + ":", text_at(steps[k], {"text"}), text_at(steps[k], {"tip"})}, " "));
    }
    const std::string tips = string_items_joined(json_at(recipe, {"tips"}), " ");
    if (tips.empty()) return;
    push_video_chunk(chunks, "tips", "fact", fill("{} 팁", dish), fill("{} 팁: {}", dish, tips));
}

// ---- Products

AgentAnswer extract_product_specs(const AiClient& client, const AiStep& step, const LearnedVideo& video) {
    // This question has no pictures. Its row in `records` allows web search instead, which the
    // other rows don't.
    return ask_step(client, step,
                    {.prompt = stage::fill(step.text(), video.title(), timed_lines(video, 40'000))});
}

// Builds the text of one product, one line for each kind of detail. The first line joins name,
// model and kind with dots, and details without a value leave no line behind.
void add_product(VideoChunks& chunks, std::string id, const JsonValue& product) {
    const std::string name =
        join_nonblank_parts({text_at(product, {"brand"}), text_at(product, {"name"})}, " ");
    // Each spec becomes its name and value with a space between, and join_elements puts commas
    // between the specs.
    const std::string specs = join_elements(json_at(product, {"specs"}), [](const JsonValue& spec) {
        return fill("{} {}", text_at(spec, {"name"}), text_at(spec, {"value"}));
    });
    push_video_chunk(
        chunks, std::move(id), "item", name,
        join_nonblank_parts(
            {join_nonblank_parts({name, text_at(product, {"model"}), text_at(product, {"kind"})}, " · "),
             line_of("출시: {}", text_at(product, {"released"})),
             line_of("가격: {}", text_at(product, {"price"})), line_of("사양: {}", specs),
             line_of("장점: {}", string_items_joined(json_at(product, {"pros"}))),
             line_of("단점: {}", string_items_joined(json_at(product, {"cons"}))),
             text_at(product, {"verdict"})},
            "\n"));
}

// Products get the ids "p0", "p1" and so on, comparisons "c0", "c1" and so on. The separate
// prefixes keep the two lists from sharing an id, as both count from 0.
void add_product_chunks(VideoChunks& chunks, const JsonValue& tech) {
    const JsonValue::Array& products = list_at(tech, {"products"});
    for (size_t n = 0; n < products.size(); ++n) add_product(chunks, fill("p{}", n), products[n]);
    const JsonValue::Array& comparisons = list_at(tech, {"comparisons"});
    for (size_t c = 0; c < comparisons.size(); ++c) {
        const std::string_view point = text_at(comparisons[c], {"point"});
        push_video_chunk(chunks, fill("c{}", c), "fact", fill("비교: {}", point),
                         join_nonblank_parts({point, text_at(comparisons[c], {"result"})}, ": "));
    }
    push_video_chunk(chunks, "ttips", "fact", "팁", string_items_joined(json_at(tech, {"tips"}), " "));
}

// ---- Skills for agents

AgentAnswer distill_agent_skill(const AiClient& client, const AiStep& step, const LearnedVideo& video) {
    return ask_step(client, step,
                    {.prompt = stage::fill(step.text(), video.title(), timed_lines(video, 42'000)),
                     .pictures = pick_even_frames(video.job, 10, "{}초 코드/터미널 화면")});
}

// Splits a skill into a trigger chunk, one chunk for each of its parts and a final one for
// checking the result. The trigger chunk holds the main trigger on the first line and the example
// queries on the next, separated by slashes.
void add_skill_chunks(VideoChunks& chunks, const JsonValue& skill) {
    push_video_chunk(chunks, "skill_trigger", "trigger",
                     fill("[{}] {}", text_at(skill, {"tech_stack"}), text_at(skill, {"title"})),
                     join_nonblank_parts({text_at(skill, {"primary_trigger"}),
                                          string_items_joined(json_at(skill, {"synthetic_queries"}), " / ")},
                                         "\n"));
    const JsonValue::Array& parts = list_at(skill, {"chunks"});
    for (size_t k = 0; k < parts.size(); ++k) {
        // A blank line separates the trigger from the content, which keeps the content's own first
        // line apart as a Markdown block.
        push_video_chunk(
            chunks, fill("sk{}", k), "skill_chunk",
            fill("{} ({})", text_at(parts[k], {"title"}), text_at(parts[k], {"role"})),
            join_nonblank_parts({text_at(parts[k], {"trigger"}), text_at(parts[k], {"content_md"})}, "\n\n"));
    }
    // The command for the static check comes first, then the checklist with one item on each line.
    push_video_chunk(
        chunks, "skill_verify", "fact", "정적 분석 · 검증 체크리스트",
        join_nonblank_parts({text_at(skill, {"static_check_cmd"}),
                             string_items_joined(json_at(skill, {"verification_checklist"}), "\n")},
                            "\n"));
}

// ---- The list

using namespace embedded;

// `key`, `domain` and the key of the question are separate values and may differ: the last row has
// the key "video_analysis", but "cine" for the other two. The question is an AiStep filled by
// position, so the tech row has to spell out 1 request at once before it can turn on web search.
// The "{}" in `failure` takes the error.
constexpr LearnedRecord records[] = {
    {.key = "recipe",
     .domain = "food",
     .question = {"recipe", "레시피 정리 (재료 · 단계)", recipe_prompt, recipe_schema},
     .report = "레시피를 정리하는 중 (재료 · 양 · 순서)",
     .state = "레시피 정리 중",
     .failure = "레시피 정리 실패: {}",
     .learn = extract_recipe,
     .add_chunks = add_recipe_chunks},
    {.key = "tech",
     .domain = "tech",
     .question = {"tech", "제품 · 사양 정리 (공식 자료 확인)", tech_prompt, tech_schema, 1, true},
     .report = "제품 · 사양을 정리하고 공식 자료로 확인하는 중",
     .state = "제품 · 사양 정리 중",
     .failure = "제품 · 사양 정리 실패: {}",
     .learn = extract_product_specs,
     .add_chunks = add_product_chunks},
    {.key = "skill",
     .domain = "skill",
     .question = {"skill", "AI 에이전트 스킬 · 역방향 트리거 증류", skill_prompt, skill_schema},
     .report = "화면 코드와 자막에서 AI 에이전트 스킬(트리거 · 조각 · 검증)을 추출하는 중",
     .state = "AI 에이전트 스킬 추출 중",
     .failure = "AI 스킬 추출 실패: {}",
     .learn = distill_agent_skill,
     .add_chunks = add_skill_chunks},
    {.key = "motion",
     .domain = "motion",
     .question = {"motion", "12fps 필름 스트립 모션 효과 · 장면 역추출", motion_prompt, motion_schema},
     .report = "12fps 모션 필름 스트립을 뽑고 장면(Scene)별 모션 효과 · HTML 템플릿을 역추출하는 중",
     .state = "12fps 모션 효과 · 장면 역추출 중",
     .failure = "쇼츠 모션 역추출 실패: {}",
     .learn = extract_shorts_motion_template,
     .add_chunks = add_motion_chunks},
    {.key = "video_analysis",
     .domain = "cine",
     .question = {"cine", "모션 전문가 화면전환 · 물리 · 레이어 키프레임 JSON 역설계", cine_prompt,
                  cine_schema},
     .report = "10fps 연속 컨택트 시트와 전 프레임을 결합해 모션 전문가 역설계 JSON 블루프린트를 생성하는 중",
     .state = "모션 전문가 화면전환 · 물리 · 레이어 JSON 역설계 중",
     .failure = "모션 전문가 영상분석 실패: {}",
     .learn = reverse_engineer_motion_blueprint,
     .add_chunks = add_cine_chunks},
};
// A row with a forgotten field still compiles, because designated initializers allow gaps. This
// check stops the build instead of letting a missing function show up when a video of that kind is
// processed.
static_assert(std::ranges::all_of(records, [](const LearnedRecord& record) {
    return record.learn && record.add_chunks && tells_of_failure(record.failure);
}));

}  // namespace

// constinit makes sure that the span is set before any code runs, so static objects in other files
// can read it regardless of the order of initialization.
constinit const std::span<const LearnedRecord> learned_records = records;

// The title is a view, so don't keep it longer than the video's job data.
std::string_view LearnedVideo::title() const {
    return text_at(job, {"title"});
}

// Without a duration, the frame count stands in for the seconds: 42 frames give 42. If both are
// missing, the result is 10. A stored duration of 0 counts as present and is returned as it is.
double job_duration(const JsonValue& job) {
    const auto seconds = json_at(job, {"duration"}).number();
    return seconds ? *seconds : json_at(job, {"frame_count"}).number().value_or(10);
}

double LearnedVideo::duration(double least) const {
    // The lower bound covers very short or zero durations: 0.4 seconds with a least value of 1
    // gives 1.
    return std::max(job_duration(job), least);
}

}  // namespace app
