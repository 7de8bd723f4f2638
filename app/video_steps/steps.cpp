// All steps, with their data.
#include "system/embedded.h"
#include "video_steps/step.h"

#define STEP_DATA(name)                                            \
    EMBEDDED_FILE(name##_prompt, "video_steps/data/" #name ".txt") \
    EMBEDDED_FILE(name##_schema, "video_steps/data/" #name ".json")

STEP_DATA(correct)
STEP_DATA(classify)
STEP_DATA(moments)
STEP_DATA(frames)
STEP_DATA(cine)
STEP_DATA(motion)
STEP_DATA(skill)
STEP_DATA(recipe)
STEP_DATA(tech)
STEP_DATA(dataset)

#undef STEP_DATA

namespace app {

using namespace embedded;

const AiStep correct_step = {"correct", "자막 교정", correct_prompt, correct_schema};
const AiStep classify_step = {"classify", "콘텐츠 종류 고르기", classify_prompt, classify_schema};
const AiStep moments_step = {"moments", "장면 고르기", moments_prompt, moments_schema};
const AiStep frames_step = {"vision", "프레임 비전 분석", frames_prompt, frames_schema, 2};
const AiStep cine_step = {"cine", "모션 전문가 화면전환 · 물리 · 레이어 키프레임 JSON 역설계", cine_prompt,
                          cine_schema};
const AiStep motion_step = {"motion", "12fps 필름 스트립 모션 효과 · 장면 역추출", motion_prompt,
                            motion_schema};
const AiStep skill_step = {"skill", "AI 에이전트 스킬 · 역방향 트리거 증류", skill_prompt, skill_schema};
const AiStep recipe_step = {"recipe", "레시피 정리 (재료 · 단계)", recipe_prompt, recipe_schema};
const AiStep tech_step = {"tech", "제품 · 사양 정리 (공식 자료 확인)", tech_prompt, tech_schema, 1, true};
const AiStep dataset_step = {"dataset", "스크린샷 비전 · 온스크린 자막 · 분류 정리", dataset_prompt,
                             dataset_schema};

}  // namespace app
