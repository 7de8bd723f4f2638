/*
 * Holds the fixed table of video subjects and looks up its rows by id. Small constant arrays of
 * tag groups and categories come first, and the rows of the table point into them. Every lookup
 * goes through find_domain; the public functions differ in what they return when it finds nothing
 * or finds a row without categories. Nothing here changes at run time, so references to rows stay
 * valid as long as the program runs. The fallbacks are named by id, so renaming "fashion" or
 * "other" in the table means changing the functions below too.
 */
#include "video_store/domains.h"

#include <algorithm>

namespace app {

namespace {

// A key has a meaning only together with its subject: "tools" stands for command-line tools in
// skill_tags and for kitchen tools in food_tags, and "styles" occurs in three of these arrays. A
// description can't be found by the key alone.
constexpr TagGroup cine_tags[] = {{"transitions", "화면전환 기법"},
                                  {"motions", "모션 · 애니메이션 종류"},
                                  {"cameras", "카메라 워크 · 3D 구도"},
                                  {"easings", "스프링 · 이징 물리 곡선"},
                                  {"styles", "그리드 · 비주얼 시스템"}};
// An entry here is one whole text, with a group and a detail joined by " › ". The table takes a
// span of the array, so the compiler counts the entries and one can be added without changing a
// number.
constexpr std::string_view cine_categories[] = {
    "영상분석 › 키네틱 타이포 · 그리드 모션",   "영상분석 › SaaS · 데스크탑/앱 UI 연출",
    "영상분석 › 3D 카드 · 글래스모피즘 전환",   "영상분석 › 매치컷 · 도형 모핑 트랜지션",
    "영상분석 › 실사 + UI 하이브리드 합성",     "영상분석 › 다이나믹 카메라 · 줌 몽타주",
    "영상분석 › 데이터 · 숫자 인포그래픽 모션", "영상분석 › 브랜드 · 제품 런칭 필름"};

constexpr TagGroup skill_tags[] = {{"stacks", "기술 스택 · 프레임워크"},
                                   {"concepts", "아키텍처 · 핵심 개념"},
                                   {"errors", "에러 · 문제 증상"},
                                   {"tools", "CLI · 정적 분석 도구"},
                                   {"patterns", "해결 패턴"}};
// The group here is "스킬" while the name of the subject is "코딩·스킬", so a group can't be derived
// from the name.
constexpr std::string_view skill_categories[] = {
    "스킬 › Flutter · Dart",  "스킬 › Cloudflare · Edge", "스킬 › Svelte · SvelteKit",
    "스킬 › React · Next.js", "스킬 › TypeScript · Node", "스킬 › Python · AI",
    "스킬 › Rust · Tauri",    "스킬 › 백엔드 · DB",       "스킬 › 인프라 · DevOps",
    "스킬 › 에이전트 · MCP",  "스킬 › 아키텍처 · 테스트", "스킬 › 기타 개발"};

constexpr TagGroup motion_tags[] = {{"styles", "비주얼 · 재질 스타일"},
                                    {"effects", "모션 · 트랜지션 효과"},
                                    {"easings", "스프링 · 이징 물리 특성"},
                                    {"layouts", "장면 레이아웃 구조"},
                                    {"topics", "프로모션 활용 목적"}};
constexpr std::string_view motion_categories[] = {"모션 › 앱·UI 프로모션",        "모션 › SaaS·웹 런칭",
                                                  "모션 › 타이포·키네틱",         "모션 › 숫자·성과 카운트업",
                                                  "모션 › 제품·카드 3D 쇼케이스", "모션 › 비포·애프터 비교",
                                                  "모션 › 소셜·릴스 후킹 인트로", "모션 › 기타 모션 그래픽"};

constexpr TagGroup fashion_tags[] = {{"brands", "브랜드"},
                                     {"items", "아이템 종류"},
                                     {"eras", "시대 · 연도"},
                                     {"materials", "소재"},
                                     {"styles", "스타일"}};
// A subject may have several groups, here 아메카지, 캐주얼, 클래식 and 기타. The last entry is a bare "기타"
// without a detail, and other_categories contains the same text, so a category alone doesn't tell
// which subject it belongs to.
constexpr std::string_view fashion_categories[] = {"아메카지 › 데님",
                                                   "아메카지 › 워크웨어",
                                                   "아메카지 › 밀리터리",
                                                   "아메카지 › 아웃도어",
                                                   "아메카지 › 빈티지·복각",
                                                   "아메카지 › 아이비·프레피",
                                                   "아메카지 › 레더·부츠",
                                                   "아메카지 › 종합 코디",
                                                   "캐주얼 › 시티보이",
                                                   "캐주얼 › 미니멀",
                                                   "캐주얼 › 스트릿",
                                                   "캐주얼 › 고프코어",
                                                   "클래식 › 테일러링",
                                                   "클래식 › 구두·가죽 소품",
                                                   "기타 › 하울·리뷰",
                                                   "기타 › 브랜드·매장 소개",
                                                   "기타"};

constexpr TagGroup food_tags[] = {{"dishes", "요리 이름"},
                                  {"ingredients", "주재료"},
                                  {"methods", "조리법(굽기, 볶기 …)"},
                                  {"tools", "조리 도구"},
                                  {"cuisines", "나라 · 음식 종류"}};
constexpr std::string_view food_categories[] = {"요리 › 한식",
                                                "요리 › 양식",
                                                "요리 › 중식",
                                                "요리 › 일식",
                                                "요리 › 동남아·기타 나라",
                                                "요리 › 간식·디저트",
                                                "요리 › 빵·베이킹",
                                                "요리 › 음료·술",
                                                "요리 › 반찬·밑반찬",
                                                "요리 › 다이어트·건강식",
                                                "요리 › 아이 음식",
                                                "요리 › 기타"};

constexpr TagGroup tech_tags[] = {{"products", "제품 · 모델"},
                                  {"brands", "제조사 · 브랜드"},
                                  {"specs", "사양 · 부품(칩셋, 디스플레이 …)"},
                                  {"features", "기능 · 기술"},
                                  {"topics", "주제(리뷰, 비교, 사용법 …)"}};
constexpr std::string_view tech_categories[] = {"IT › 스마트폰",      "IT › 노트북·PC",
                                                "IT › 태블릿",        "IT › 웨어러블·워치",
                                                "IT › 오디오·이어폰", "IT › 카메라·영상 장비",
                                                "IT › PC 부품",       "IT › 주변기기·액세서리",
                                                "IT › 스마트홈·가전", "IT › 소프트웨어·앱",
                                                "IT › AI·서비스",     "IT › 게임·콘솔",
                                                "IT › 업계 소식",     "IT › 기타"};

// Four groups, where the other subjects with tags have five. Readers have to take the count from
// the span.
constexpr TagGroup other_tags[] = {
    {"topics", "주제"}, {"places", "장소"}, {"products", "제품 · 브랜드"}, {"keywords", "핵심어"}};
// These have no group, so a reader of categories can't count on finding " › " in them.
constexpr std::string_view other_categories[] = {"여행",      "제품 리뷰", "생활 정보",
                                                 "운동·건강", "공부·지식", "기타"};

// Names no words of a particular field, because the row "other" that uses it can stand for a video
// about anything.
constexpr std::string_view general_speech_hint = "특히 고유 명사 · 숫자 · 전문 용어를 잘못 들은 경우가 많다.";

// The designators have to follow the order of the members in VideoDomain, or the row doesn't
// compile. Long texts are split into adjacent literals, which are joined exactly as they stand, so
// the space at the end of a piece separates two words and must stay. The row "auto" gives just an
// id and a name. Its categories keep their empty default, and subject_or relies on that to tell it
// from a real subject.
constexpr VideoDomain domains[] = {
    {.id = "cine",
     .name = "영상분석",
     .speech_label = "모션 그래픽 · 영상 연출 역설계",
     .speech_hint = "특히 화면 전환(Match-Cut, Whip Pan, Morphing, Mask Wipe) · 모션 물리(Spring, Overshoot, "
                    "Stagger, Cubic-Bezier, Keyframe) · 카메라/레이어 전문 용어를 정확한 표기로 고쳐라.",
     .label = "모션 디렉팅 · 영상 연출 역설계",
     .focus = "화면 전환 메커니즘 · 모션 물리(이징/스프링/스태거) · 카메라 Z축/패럴랙스 움직임 · 레이어 "
              "키프레임 타이밍 · 그리드 및 컬러 설계 규칙",
     .heading = "추출된 모션 전문가 역설계 JSON 블루프린트",
     .tags = cine_tags,
     .categories = cine_categories},
    {.id = "skill",
     .name = "코딩·스킬",
     .speech_label = "코딩 · 개발",
     .speech_hint = "특히 프로그래밍 언어 · 프레임워크 · 라이브러리 · CLI 명령어 · API/함수명 · 에러 코드를 "
                    "한국어 발음으로 "
                    "잘못 받아쓴 경우가 많다. 예: 리버팟/리버포드를 Riverpod으로, 스벨트킷을 SvelteKit으로, "
                    "벡터라이즈를 "
                    "Vectorize로, 빌드컨텍스트를 BuildContext로 기술 고유명사는 정확한 영문 표기로 고쳐라.",
     .label = "코딩 · 엔지니어링",
     .focus = "아키텍처 규칙 · 에러 원인 · 해결 패턴 · 정적 검증 방법",
     .heading = "추출된 AI 에이전트 스킬 명세",
     .tags = skill_tags,
     .categories = skill_categories},
    {.id = "motion",
     .name = "쇼츠·모션",
     .speech_label = "UI 모션 그래픽 · 프로모션 쇼츠",
     .speech_hint =
         "특히 모션 디자인 · UI 애니메이션 · CSS/3D · 프롬프트 용어(Spring, Easing, Keyframe, Stagger, "
         "Glassmorphism, Remotion, Claude 등)를 잘못 받아쓴 경우 정확한 용어로 고쳐라.",
     .label = "UI 모션 그래픽 · 프로모션 쇼츠",
     .focus = "장면 전환 타이밍 · 카메라 3D 줌/패닝 · 스프링 탄성 및 이징 효과 · 레이아웃 구성 원칙",
     .heading = "추출된 장면별 모션 템플릿 명세",
     .tags = motion_tags,
     .categories = motion_categories},
    {.id = "fashion",
     .name = "패션",
     .speech_label = "패션",
     .speech_hint =
         "특히 브랜드 · 모델명 · 패션 용어(소재, 가공, 디테일)를 잘못 들은 경우가 많다. 예: 데님을 "
         "네님으로, 셀비지를 셀비치로.",
     .label = "패션",
     .focus = "상품 · 브랜드 · 용어 · 스타일",
     .heading = "확인된 상품 정보",
     .tags = fashion_tags,
     .categories = fashion_categories},
    {.id = "food",
     .name = "요리",
     .speech_label = "요리",
     .speech_hint =
         "특히 재료 이름 · 양(숫자, 단위) · 조리 도구 · 요리 용어를 잘못 들은 경우가 많다. 예: 굴소스를 "
         "굴소수로, 1큰술을 1큰 수로.",
     .label = "요리",
     .focus = "요리 · 재료 · 조리법 · 맛",
     .heading = "정리된 레시피",
     .tags = food_tags,
     .categories = food_categories},
    {.id = "tech",
     .name = "IT",
     .speech_label = "IT",
     .speech_hint =
         "특히 제품 · 모델명(숫자 · 영문), 칩셋 · 사양 수치(GB, Hz, mAh, W), 기술 용어를 잘못 들은 "
         "경우가 많다. 예: 스냅드래곤을 스냅드레곤으로, 120Hz를 120헤르츠로 쓴 건 그대로 둔다.",
     .label = "IT",
     .focus = "제품 · 사양 · 기능 · 가격 · 장단점 · 기술",
     .heading = "확인된 제품 정보",
     .tags = tech_tags,
     .categories = tech_categories},
    {.id = "other",
     .name = "기타",
     .speech_label = "",
     .speech_hint = general_speech_hint,
     .label = "",
     .focus = "주제 · 화면 연출 · 핵심 메시지 · 제품",
     .heading = "참고 정보",
     .tags = other_tags,
     .categories = other_categories},
    {.id = "auto", .name = "자동"},
};

// Compares whole ids exactly: "food" finds its row, while "Food" gives null. The result points
// into the table, so nobody has to free it.
const VideoDomain* find_domain(std::string_view id) {
    // The projection compares the text with the id of each row instead of with the row itself.
    const auto* row = std::ranges::find(domains, id, &VideoDomain::id);
    // The end of an array is a pointer past its last row and must not be dereferenced, so it is
    // turned into null.
    return row == std::end(domains) ? nullptr : row;
}

// Returns the row of a real subject and the fallback for anything else. With "fashion" as the
// fallback, "tech" gives tech, "auto" is found but has no categories and gives fashion, and "xyz"
// isn't found and gives fashion too. The fallback must be an id in the table, because its row is
// dereferenced directly.
const VideoDomain& subject_or(std::string_view id, std::string_view otherwise) {
    const VideoDomain* row = find_domain(id);
    // The pointer has to be tested first, since an unknown id leaves no row whose categories could
    // be read.
    return row && !row->categories.empty() ? *row : *find_domain(otherwise);
}

}  // namespace

// constinit makes the compiler refuse a value that would need code at startup, so initializers of
// other globals can read the span in whatever order files are initialized. The span views the
// table and doesn't copy it.
constinit const std::span<const VideoDomain> video_domains = domains;

// A pointer to any row converts to true, even that of "auto", so a true result doesn't promise
// that the subject has tags or categories.
bool is_video_domain(std::string_view id) {
    return find_domain(id);
}

// Uses find_domain rather than subject_or, so that "auto" keeps its own name "자동". An unknown id
// gives "패션".
std::string_view domain_display_name(std::string_view id) {
    const VideoDomain* row = find_domain(id);
    return row ? row->name : find_domain("fashion")->name;
}

const VideoDomain& dataset_domain(std::string_view id) {
    return subject_or(id, "fashion");
}

// "auto" has to be caught before dataset_domain, which would turn it into fashion. So "auto" gives
// other, "xyz" gives fashion and "food" gives food.
const VideoDomain& knowledge_domain(std::string_view id) {
    return id == "auto" ? *find_domain("other") : dataset_domain(id);
}

// Falls back to the row with the general hint, so that a transcript of an unknown subject isn't
// corrected towards the words of fashion.
const VideoDomain& transcript_domain(std::string_view id) {
    return subject_or(id, "other");
}

}  // namespace app
