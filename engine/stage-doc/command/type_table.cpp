// Describes the types of fields for people and agents.
#include "stage-doc/command/op_table.h"

namespace stage {
namespace {

// Each row holds the word that operations use as a field's type, a description, and an example
// written as JSON text. A string example therefore keeps its own quotes inside the raw string:
// R"("x")" stands for "x" with quotes. Rows are sorted by word, and a word may appear just once.
// Nullable types get no row of their own, since their suffix is removed before the lookup. The
// descriptions list accepted values in prose that the compiler can't compare with the enums, so a
// new blend mode or placement has to be added here by hand.
constexpr TypeHelp types[] = {
    {"alignment", "min, center, max, distribute", R"("center")"},
    {"annotation",
     "marker는 id, label, color(#rrggbb), time(초), 선택 owner(장면/레이어 ID가 있으면 그림판 시각, 없으면 "
     "프로젝트 시각), duration, notes, keywords. remove는 마커 ID. tag는 kind(clip/track/flag/scenes/audio), "
     "target(마지막 두 종류는 생략), colors(해제는 [], flag만 복수). ripple은 참거짓",
     R"({"marker":{"id":"review","time":1,"label":"검수","color":"#ef6969"}})"},
    {"axis", "기준축 x 또는 y", R"("x")"},
    {"blend",
     "블렌드: normal, multiply, screen, overlay, add, dissolve, darken, color_burn, linear_burn, "
     "darker_color, lighten, color_dodge, linear_dodge, linear_dodge_clamped(디자인), lighter_color, "
     "soft_light, hard_light, linear_light, vivid_light, pin_light, hard_mix, difference, exclusion, "
     "subtract, divide, hue, saturation, color, luminosity, stencil_alpha, stencil_luma, silhouette_alpha, "
     "silhouette_luma, alpha_add, dancing_dissolve, classic_color_burn, classic_color_dodge, "
     "classic_difference, luminescent_premul, soft_light_figma(피그마 soft light)",
     R"("screen")"},
    {"bool", "참거짓", "true"},
    {"camera", "프로젝트 카메라", R"({"type":"two_node","props":{"zoom":1500}})"},
    {"clips", "순서대로 적용할 알파 클립", R"([{"layer":"box","inverted":false}])"},
    {"cloud", "생성기 또는 점·선", R"({"points":[{"position":[0,0,0]}]})"},
    {"color", "sRGB #rrggbbaa", R"("#0b0d12ff")"},
    {"data_format", "json 또는 csv", R"("csv")"},
    {"file_path", "프로젝트 폴더 기준 상대 경로. 구분자는 /", R"("media/clip.mp4")"},
    {"fps", "프레임률 분수", R"({"num":30,"den":1})"},
    {"id", "문서 안의 ID. 소문자, 숫자, -, _", R"("title")"},
    {"ids", "레이어 ID 목록", R"(["a","b"])"},
    {"integer", "0 이상의 정수", "3"},
    {"interp",
     "다음 키까지 가는 방법: hold, linear, smooth, bezier, value_curve, elastic, spring, spring_fit. "
     "방법마다 "
     "다음 칸을 모두 적고 다른 칸은 적지 않는다. bezier(x1, y1, x2, y2), value_curve(x1, dv1, x2, dv2), "
     "elastic(amplitude, period, ease: in|out|in_out), spring(mass, stiffness, damping, velocity), "
     "spring_fit(bounce)",
     R"({"type":"linear"})"},
    {"keys", "키 목록. 키는 {time, value, interp, tangent?}",
     R"([{"time":0,"value":0,"interp":{"type":"linear"}}])"},
    {"layer_kind",
     "레이어 종류: shape(shape: rect|ellipse), solid, cloud, text, media(media), group, artboard(artboard)",
     R"({"type":"shape","shape":"rect"})"},
    {"layer_meta",
     "출처와 메모. 그리기에 쓰지 않는다. origin{source, doc, node, part?}은 한 그림판에 한 레이어만, 복제한 "
     "사본에는 없다. data는 이름(영문 소문자·숫자·_-.) → 글(4KB 이하) 64칸까지",
     R"({"origin":{"source":"design","doc":"d1","node":"12:34"},"data":{"sent":"a1b2"}})"},
    {"mask", "마스크: 같은 그림판의 레이어와 방법(alpha, alpha_inverted, luma, luma_inverted). null이면 없음",
     R"({"layer":"shape-mask","mode":"alpha"})"},
    {"media_kind", "미디어 종류: video, image, audio", R"("video")"},
    {"motion_links", "프로젝트 위치 키와 HTML 이벤트 연결. 시간과 좌표는 마지막 적용값",
     R"([{"source":"mail","scene":"intro","event":"click","label":"전송","time":1,"point":[10,20]}])"},
    {"number", "유한한 실수", "1.5"},
    {"optics", "광학 설정. 적지 않은 칸은 기본값", R"({"bloom":0.25,"grain":0.08})"},
    {"part_kind", "부품 종류 이름. parts(부품 종류 표)에 있는 것만 쓴다", R"("gaussian_blur")"},
    {"part_list", "레이어의 부품 목록: effects, shapes, masks, animators, modifiers", R"("effects")"},
    {"placement", "장면이 겹칠 때: push, overwrite, strict", R"("push")"},
    {"prop_path", "속성 주소. target은 레이어나 부품의 ID. sub는 글 레이어의 글자 범위",
     R"({"target":"title","prop":"opacity","sub":{"type":"chars","start":0,"end":2}})"},
    {"props", "속성 이름 → 값. 정의표에 있는 속성만", R"({"position.x":100,"opacity":0.5})"},
    {"range", "구간 [start, end) 초", R"({"start":0,"end":2})"},
    {"shape", "도형 모양: rect, ellipse", R"("ellipse")"},
    {"string", "글", R"("제목")"},
    {"tangent", "핸들 묶음: broken(따로), aligned(한 직선), mirrored(한 직선, 같은 길이)", R"("mirrored")"},
    {"text_styles",
     "글자 범위 스타일 목록. start·end는 글자 번호 [start,end), start 순서, 겹치지 않음. props는 글자 범위 "
     "스타일 속성만(정의표 text_styles). text.box가 none이 아닐 때만 쓴다",
     R"([{"start":0,"end":2,"props":{"font.weight":700,"fill.color":"#ff6600ff"}}])"},
    {"time", "초. 0~86400. 요청의 snap이 참이면 프레임에 맞춘다", "0.5"},
    {"transform_3d", "3D 변환 속성", R"({"position.z":5})"},
    {"value",
     R"(숫자, 참거짓, 색(#rrggbbaa), 글({"text": …}), 경로(closed, points), 그러데이션(stops) 가운데 하나)",
     R"("#ff8800ff")"},
    {"vertex_edit", "정점 insert, remove, move 또는 선 bend", R"({"type":"move","index":0,"pos":[3,4]})"},
    {"working_space", "작업 공간. linear(기본) 또는 gamma", R"("gamma")"},
};

}  // namespace

// Gives a view of the table without copying it. The array has static storage, so the span and the
// texts in it stay valid for the whole run of the program, and callers may keep them. Readers find
// a row by its word: the help's `types` object uses the word as the key, so a second row with the
// same word would clash there. A type word used by an operation but absent here makes the
// OperationTable test fail.
std::span<const TypeHelp> type_helps() {
    // The span takes its length from the array, so adding a row needs no change here.
    return types;
}

}  // namespace stage
