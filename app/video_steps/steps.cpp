// All steps with their prompts and schemas, except those in records.cpp.
#include "video_steps/step.h"
#include "video_steps/step_data.h"

// Each name must match a .txt and a .json file in video_steps/data. The two EMBEDDED_FILE lines at
// the end have only a prompt, since their steps borrow the schema of chunk_answer.
STEP_DATA(correct)
STEP_DATA(classify)
STEP_DATA(moments)
STEP_DATA(frames)
STEP_DATA(dataset)
STEP_DATA(comments)
STEP_DATA(ad)
STEP_DATA(moment_products)
STEP_DATA(boxes)
STEP_DATA(verify)
STEP_DATA(terms)
STEP_DATA(related_terms)
STEP_DATA(dict_terms)
STEP_DATA(look)
STEP_DATA(final)
STEP_DATA(marks)
STEP_DATA(question)
STEP_DATA(chunk_answer)
STEP_DATA(topics)
STEP_DATA(note)
STEP_DATA(perspective)
EMBEDDED_FILE(expert_answer_prompt, "video_steps/data/expert_answer.txt")
EMBEDDED_FILE(clean_answer_prompt, "video_steps/data/clean_answer.txt")

namespace app {

using namespace embedded;

// People see this error in their conversation.
constexpr PoolWording chat_wording = {"CLI 계정 실행 실패:\n{}", true};

// The steps are filled by position: key, label, prompt, schema, requests at once, web search and
// wording. They are const, and are visible to other files only because step.h declares them
// extern.
const AiStep correct_step = {"correct", "자막 교정", correct_prompt, correct_schema};
const AiStep classify_step = {"classify", "콘텐츠 종류 고르기", classify_prompt, classify_schema};
const AiStep moments_step = {"moments", "장면 고르기", moments_prompt, moments_schema};
// The key "vision" is shared with moment_products_step, so a key alone doesn't identify a step.
const AiStep frames_step = {"vision", "프레임 비전 분석", frames_prompt, frames_schema, 2};
const AiStep dataset_step = {"dataset", "스크린샷 비전 · 온스크린 자막 · 분류 정리", dataset_prompt,
                             dataset_schema};
const AiStep comments_step = {"comments", "댓글 정리", comments_prompt, comments_schema};
const AiStep ad_step = {"ad", "광고 영상 판별", ad_prompt, ad_schema};
// This label has placeholders. ask_step uses a step's label as it stands, so the caller has to
// pass a filled one in StepInput.
const AiStep moment_products_step = {"vision", "상품 찾기 {}~{}", moment_products_prompt,
                                     moment_products_schema, 4};
const AiStep boxes_step = {"verify", "상품 위치 표시 (프레임 {}장)", boxes_prompt, boxes_schema, 4};
// The 1 is the default, but must be written out to reach the web flag after it.
const AiStep verify_step = {"verify", "상품 보강 · 미국·일본 자료 ({}개)", verify_prompt, verify_schema, 1,
                            true};
const AiStep terms_step = {"terms", "브랜드·용어 뽑기와 확인", terms_prompt, terms_schema, 1, true};
const AiStep related_terms_step = {
    "terms", "뜻풀이 속 말 풀이 {}단계 ({}개)", related_terms_prompt, related_terms_schema, 1, true};
const AiStep dict_terms_step = {"dict", "뜻풀이 속 말 찾기 ({}개 항목)", dict_terms_prompt,
                                dict_terms_schema};
const AiStep look_step = {"look", "상품 생김새 ({}개)", look_prompt, look_schema, 3};
const AiStep final_step = {"final", "최종 데이터셋 다듬기", final_prompt, final_schema};
const AiStep marks_step = {"marks", "자막 표시 {}~{}줄", marks_prompt, marks_schema};
const AiStep question_step = {"chat", "대화: 질문 다듬기", question_prompt, question_schema};
// Both defaults are spelled out to reach the wording, which replaces the usual error text.
const AiStep chunk_answer_step = {
    "chat", "대화: 조각으로 답하기", chunk_answer_prompt, chunk_answer_schema, 1, false, chat_wording};
const AiStep topics_step = {"knowledge", "지식: 주제 나누기", topics_prompt, topics_schema};
const AiStep note_step = {"knowledge", "지식 노트: {}", note_prompt, note_schema, 3};
const AiStep perspective_step = {"knowledge", "지식: 관점", perspective_prompt, perspective_schema};
// Shares its schema with chunk_answer_step and clean_answer_step, so a change to that schema
// affects all three.
const AiStep expert_answer_step = {
    "chat", "대화: 지식으로 답하기", expert_answer_prompt, chunk_answer_schema, 1, false, chat_wording};
// Unlike the other two steps that answer with this schema, it keeps the default wording.
const AiStep clean_answer_step = {"chat", "대화: 방송 말 빼고 다시 쓰기", clean_answer_prompt,
                                  chunk_answer_schema};

}  // namespace app
