// The parts of shapes: path sources, fills, strokes, brushes and path operators.
#include "stage-kinds/shapes.h"

#include "stage-kinds/rows.h"

namespace stage {
namespace {

using namespace rows;

// The words that both ends of a stroke accept. shape_stroke passes this one list to start_cap and
// to end_cap, so a word added here reaches both rows at once. The plain cap row of the same kind
// has its own shorter list of butt, round and square. The span owns nothing and points at the
// words that one_of holds. As a constexpr variable it can only be set from storage that lasts for
// the whole program, so handing it to the rows below leaves nothing dangling.
constexpr std::span<const std::string_view> line_ends =
    one_of<"same", "butt", "round", "square", "arrow_lines", "arrow_equilateral", "triangle_filled",
           "circle_filled", "diamond_filled">;

// The path that a new shape_bezier or shape_freehand starts with: an open line from (0, 0) to
// (100, 0). With two different points it has a length, so a new part has something to draw before
// anyone edits its path. Each call returns a value of its own, so the two kinds don't share one
// path.
PathValue line_path() {
    // Designated initializers must follow the order in which the members are declared, so closed
    // has to stay before points. Each point is three groups, and the first holds its coordinates.
    // The two empty groups after it are initialized from empty braces, which leaves the line with
    // nothing but its two positions filled in.
    return {.closed = false, .points = {{{0, 0}, {}, {}}, {{100, 0}, {}, {}}}};
}
// The stops that the four gradient brushes start with: linear, radial, conic and diamond. They
// share this value so that switching between fresh brushes changes the form of the gradient and
// not its colors. With the default ends of shape_linear, 0 and 100 pixels, black sits at x = 0 and
// white at x = 100.
GradientValue black_to_white() {
    // A stop is a place from 0 to 1 followed by its color. The places are given in rising order
    // and cover both ends of the range. The fourth number of each color is 1, so both stops are
    // opaque and the default gradient differs in color alone.
    return {{{0, Rgba{0, 0, 0, 1}}, {1, Rgba{1, 1, 1, 1}}}};
}

// clang-format off: one row a line.
Rows transform() {
    // The defaults add up to no change at all: nothing is moved, turned or skewed, and both scales
    // are 1. So a new shape_group or shape_transform leaves what it acts on where it was. A skew
    // shifts by the tangent of its angle, which has no finite value at 90 degrees. The range
    // therefore ends at 89.99, where the tangent is already about 5730. shape_repeat and
    // shape_wiggle_transform spell out rows with similar names themselves, so a change here
    // doesn't reach them.
    return join(number("position.x", "가로 위치", 0, Pixels), number("position.y", "세로 위치", 0, Pixels),
                number("anchor.x", "가로 기준점", 0, Pixels), number("anchor.y", "세로 기준점", 0, Pixels),
                number("scale.x", "가로 배율", 1, Ratio), number("scale.y", "세로 배율", 1, Ratio),
                number("rotation", "회전", 0, Degrees), number("skew", "기울기", 0, Degrees, -89.99, 89.99));
}
// The rows that shape_fill and shape_stroke have in common. The fill consists of these alone, and
// the stroke adds its width, caps, joins and side widths after them. A row added here turns up in
// both kinds, so its name must not be one that the stroke already uses, such as width, join or
// align. shape_freehand doesn't call this. It repeats color, opacity and space on its own, and a
// new word for space has to be added there too if both are to accept it.
Rows paint() {
    // The default color has eight hex digits, four channels of two digits, so it carries an alpha
    // of its own beside the opacity row. The blend row gets its words from two lists, normal,
    // multiply and screen in the first and add and erase in the second. A new mode has to go into
    // the right one of the two, because blends takes them as separate arguments.
    return join(
        color("color", "색", "#000000ff"), number("opacity", "불투명도", 1, Ratio, 0, 1),
        choice("rule", "채움 규칙", one_of<"non_zero", "even_odd">), flag("below", "앞선 칠 아래에 합성"),
        choice("space", "색 보간 공간", one_of<"project", "linear", "gamma">),
        choice("blend", "혼합 모드", blends<one_of<"normal", "multiply", "screen">, one_of<"add", "erase">>),
        choice("interp", "그러데이션 알파 보간", one_of<"premultiplied", "straight">));
}
// The rows that shape_offset and shape_offset_copies share. The second kind adds the number of
// copies and the step between them. The join and miter_limit rows have the same words, default and
// range as those of shape_stroke, but they are written out in both places and have to be changed
// in both to stay alike.
Rows offset_path() {
    // The amount may be negative as well as positive, so a path can be moved to either side, while
    // stroke widths start at 0. It starts at 0, which leaves the path where it is. The miter limit
    // has no unit because it is a ratio and not a length in pixels.
    return join(number("amount", "거리", 0, Pixels, -1e6, 1e6),
                choice("join", "이음", one_of<"miter", "round", "bevel">),
                number("miter_limit", "마이터 한도", 4, None, 0, 1e7));
}
// clang-format on

}  // namespace

// The table is built on the first call and kept until the program ends, so callers may hold on to
// the reference. The language makes that first call wait-free of races: threads that arrive
// together get one finished table. A kind's arguments may be single rows or whole groups such as
// paint(). Counts that make geometry, such as points, copies, ridges and detail, stop at
// max_shape_pieces, so a polygon has 3 to 4096 corners. Some ranges leave out a value at their
// edge: a radial radius starts at 1e-5 and not at 0, and highlight stays inside -1 and 1.
const std::vector<PartKindDef>& build_shape_part_kinds() {
    // clang-format off: one row a line.
    static const std::vector<PartKindDef> kinds = placed(
        {
            parent("shape_group", "도형 그룹", transform(), number("opacity", "불투명도", 1, Ratio, 0, 1)),
            parent("shape", "도형"),
            parent("shape_clip", "클립", choice("rule", "채움 규칙", one_of<"non_zero", "even_odd">),
                   flag("inverse", "반전")),
            leaf("shape_transform", "경로 또는 붓 변형", transform()),
            parent("shape_rect", "사각형", number("center.x", "가로 중심", 0, Pixels),
                   number("center.y", "세로 중심", 0, Pixels), number("width", "너비", 100, Pixels, 0, 1e7),
                   number("height", "높이", 100, Pixels, 0, 1e7),
                   number("corners.tl", "왼쪽 위 반지름", 0, Pixels, 0, 1e7),
                   number("corners.tr", "오른쪽 위 반지름", 0, Pixels, 0, 1e7),
                   number("corners.br", "오른쪽 아래 반지름", 0, Pixels, 0, 1e7),
                   number("corners.bl", "왼쪽 아래 반지름", 0, Pixels, 0, 1e7),
                   number("smoothing", "모서리 스무딩", 0, Ratio, 0, 1), flag("reverse", "진행 방향 뒤집기")),
            parent("shape_ellipse", "타원", number("center.x", "가로 중심", 0, Pixels),
                   number("center.y", "세로 중심", 0, Pixels),
                   number("radius.x", "가로 반지름", 50, Pixels, 0, 1e7),
                   number("radius.y", "세로 반지름", 50, Pixels, 0, 1e7),
                   number("arc.start", "호 시작 각도", 0, Degrees),
                   number("arc.sweep", "호 각도", 360, Degrees, -360, 360),
                   number("arc.inner", "안쪽 반지름 비율", 0, Ratio, 0, 1),
                   flag("reverse", "진행 방향 뒤집기")),
            parent("shape_polygon", "다각형", number("center.x", "가로 중심", 0, Pixels),
                   number("center.y", "세로 중심", 0, Pixels),
                   number("points", "꼭짓점 수", 5, None, 3, max_shape_pieces),
                   number("radius", "반지름", 50, Pixels, 0, 1e7), number("rotation", "회전", 0, Degrees),
                   flag("reverse", "진행 방향 뒤집기")),
            parent("shape_star", "별", number("center.x", "가로 중심", 0, Pixels),
                   number("center.y", "세로 중심", 0, Pixels),
                   number("points", "꼭짓점 수", 5, None, 3, max_shape_pieces),
                   number("outer", "바깥 반지름", 50, Pixels, 0, 1e7),
                   number("inner", "안쪽 반지름", 25, Pixels, 0, 1e7), number("rotation", "회전", 0, Degrees),
                   flag("reverse", "진행 방향 뒤집기")),
            parent("shape_bezier", "자유 경로", of_kind("path", "경로", line_path()),
                   flag("reverse", "진행 방향 뒤집기")),
            parent("shape_expression", "식 경로",
                   number("samples", "표본 수", 64, None, 2, max_expression_samples), flag("closed", "닫힘"),
                   flag("smooth", "부드러운 연결"), fixed(text("x", "가로 식", "value * 100")),
                   fixed(text("y", "세로 식", "0")), flag("reverse", "진행 방향 뒤집기")),
            parent("shape_effects", "공유 효과"),
            leaf("shape_guide", "분할 안내선", choice("axis", "축", one_of<"x", "y">),
                 number("source", "원래 위치", 0, Pixels), number("target", "결과 위치", 0, Pixels)),
            parent("shape_fill", "채우기", paint()),
            parent("shape_stroke", "선", paint(), number("width", "굵기", 1, Pixels, 0, 1e7),
                   choice("cap", "선 끝", one_of<"butt", "round", "square">),
                   choice("join", "이음", one_of<"miter", "round", "bevel">),
                   number("miter_limit", "마이터 한도", 4, None, 0, 1e7),
                   choice("align", "선 위치", one_of<"center", "inside", "outside">),
                   choice("start_cap", "시작 끝 모양", line_ends), choice("end_cap", "끝 모양", line_ends),
                   choice("open_align", "열린 선 안팎 정렬", one_of<"error", "figma">),
                   flag("sides", "면별 굵기 사용"), number("width.top", "위 굵기", 1, Pixels, 0, 1e7),
                   number("width.right", "오른쪽 굵기", 1, Pixels, 0, 1e7),
                   number("width.bottom", "아래 굵기", 1, Pixels, 0, 1e7),
                   number("width.left", "왼쪽 굵기", 1, Pixels, 0, 1e7)),
            parent("shape_dash", "점선", number("offset", "시작 위치", 0, Pixels),
                   choice("fit", "점선 맞춤", one_of<"path", "segment">)),
            leaf("shape_dash_length", "점선 구간", number("length", "길이", 1, Pixels, 0, 1e7)),
            leaf("shape_width", "굵기 조절점", number("position", "길이 비율", 0, Ratio, 0, 1),
                 number("factor", "굵기 배율", 1, Ratio, 0, 1e7)),
            leaf("shape_profile", "테이퍼와 물결", number("start.length", "시작 길이", 0, Ratio, 0, 1),
                 number("start.width", "시작 굵기", 0, Ratio, 0, 1e7),
                 number("start.ease", "시작 완화", 0, Ratio, 0, 1),
                 number("end.length", "끝 길이", 0, Ratio, 0, 1),
                 number("end.width", "끝 굵기", 0, Ratio, 0, 1e7),
                 number("end.ease", "끝 완화", 0, Ratio, 0, 1), number("amount", "물결 크기", 0, Ratio, 0, 1),
                 number("wavelength", "파장", 100, Pixels, 1e-6, 1e7), number("phase", "위상", 0, Degrees)),
            leaf("shape_feather", "가장자리 흐림", number("sigma", "표준편차", 0, Pixels, 0, 1e7),
                 number("offset.x", "가로 이동", 0, Pixels), number("offset.y", "세로 이동", 0, Pixels),
                 flag("local", "도형 좌표 사용", true),
                 choice("side", "흐릴 쪽", one_of<"both", "inside", "outside">)),
            leaf("shape_solid", "단색 붓", color("color", "색", "#000000ff")),
            leaf("shape_linear", "선형 그러데이션", of_kind("gradient", "색 멈춤", black_to_white()),
                 number("start.x", "시작 가로", 0, Pixels), number("start.y", "시작 세로", 0, Pixels),
                 number("end.x", "끝 가로", 100, Pixels), number("end.y", "끝 세로", 0, Pixels)),
            leaf("shape_radial", "방사형 그러데이션", of_kind("gradient", "색 멈춤", black_to_white()),
                 number("center.x", "가로 중심", 0, Pixels), number("center.y", "세로 중심", 0, Pixels),
                 number("radius", "반지름", 50, Pixels, 1e-5, 1e7),
                 choice("focus_mode", "초점 지정", one_of<"point", "highlight">),
                 number("focus.x", "가로 초점", 0, Pixels), number("focus.y", "세로 초점", 0, Pixels),
                 number("highlight", "하이라이트 길이", 0, Ratio, -0.99999, 0.99999),
                 number("angle", "하이라이트 방향", 0, Degrees)),
            leaf("shape_conic", "원뿔 그러데이션", of_kind("gradient", "색 멈춤", black_to_white()),
                 number("center.x", "가로 중심", 0, Pixels), number("center.y", "세로 중심", 0, Pixels),
                 number("angle", "시작 방향", 0, Degrees)),
            leaf("shape_diamond", "마름모 그러데이션", of_kind("gradient", "색 멈춤", black_to_white()),
                 number("center.x", "가로 중심", 0, Pixels), number("center.y", "세로 중심", 0, Pixels),
                 number("radius", "반지름", 50, Pixels, 1e-5, 1e7), number("angle", "회전", 0, Degrees)),
            leaf("shape_pattern", "이미지 붓", fixed(text("image", "이미지 또는 그림판 ID")),
                 choice("mode", "반복 방식", one_of<"repeat", "mirror", "fit", "pad">),
                 choice("outside", "fit·pad 이미지 밖", one_of<"pad", "transparent">)),
            parent("shape_freehand", "페인트 획", of_kind("path", "경로", line_path()),
                   number("width", "굵기", 8, Pixels, 1e-6, 1e7),
                   number("opacity", "불투명도", 1, Ratio, 0, 1), color("color", "색", "#000000ff"),
                   choice("space", "색 보간 공간", one_of<"project", "linear", "gamma">),
                   choice("tool", "도구", one_of<"brush", "clone", "erase">),
                   fixed(text("image", "이미지 또는 그림판 ID")),
                   number("source.x", "복제 가로 위치", 0, Pixels),
                   number("source.y", "복제 세로 위치", 0, Pixels)),
            parent("shape_mesh", "이미지 메시", fixed(text("image", "이미지 또는 그림판 ID")),
                   number("cell", "격자 간격", 16, None, 1, 1e7),
                   number("threshold", "알파 문턱", 0, None, 0, 255)),
            leaf("shape_vertex", "메시 정점", number("uv.x", "원본 가로", 0, Pixels),
                 number("uv.y", "원본 세로", 0, Pixels), number("position.x", "결과 가로", 0, Pixels),
                 number("position.y", "결과 세로", 0, Pixels)),
            leaf("shape_triangle", "메시 삼각형", fixed(text("a", "첫 정점 ID")),
                 fixed(text("b", "둘째 정점 ID")), fixed(text("c", "셋째 정점 ID"))),
            parent("shape_slice", "분할 확대"),
            leaf("shape_trim", "경로 자르기", number("start", "시작", 0, Ratio, 0, 1),
                 number("end", "끝", 1, Ratio, 0, 1), number("offset", "시작 위치", 0, Degrees),
                 choice("mode", "여러 경로", one_of<"simultaneous", "sequential">)),
            leaf("shape_repeat", "반복", number("position.x", "가로 이동", 0, Pixels),
                 number("position.y", "세로 이동", 0, Pixels), number("rotation", "회전", 0, Degrees),
                 number("copies", "복사 수", 1, None, 0, max_shape_pieces),
                 number("offset", "복사 위치", 0, None), number("anchor.x", "가로 기준점", 0, Pixels),
                 number("anchor.y", "세로 기준점", 0, Pixels), number("scale.x", "가로 배율", 1, Ratio),
                 number("scale.y", "세로 배율", 1, Ratio),
                 number("start_opacity", "처음 불투명도", 1, Ratio, 0, 1),
                 number("end_opacity", "끝 불투명도", 1, Ratio, 0, 1),
                 flag("above", "다음 복사본을 위에 놓기", true)),
            parent("shape_round", "둥근 모서리", number("radius", "반지름", 0, Pixels, 0, 1e7),
                   choice("method", "모서리 계산", one_of<"cut", "figma">),
                   number("smoothing", "모서리 스무딩", 0, Ratio, 0, 1)),
            leaf("shape_round_radius", "꼭짓점 반지름",
                 fixed(number("vertex", "꼭짓점 번호", 0, None, 0, 1e7)),
                 number("radius", "반지름", 0, Pixels, 0, 1e7)),
            leaf("shape_round_alternating", "별 안팎 둥글림",
                 number("outer", "바깥 둥글림", 0, Pixels, 0, 1e7),
                 number("inner", "안쪽 둥글림", 0, Pixels, 0, 1e7)),
            leaf("shape_offset", "경로 오프셋", offset_path()),
            leaf("shape_offset_copies", "오프셋 복사", offset_path(),
                 number("copies", "복사 수", 1, None, 0, max_shape_pieces),
                 number("step", "간격", 0, Pixels)),
            leaf("shape_merge", "경로 병합", choice("rule", "채움 규칙", one_of<"non_zero", "even_odd">),
                 choice("mode", "병합 방식",
                        one_of<"compound", "clockwise", "union", "subtract", "intersect", "exclude">)),
            leaf("shape_pucker", "퍼커와 블로트", number("amount", "크기", 0, Ratio)),
            leaf("shape_twist", "비틀기", number("center.x", "가로 중심", 0, Pixels),
                 number("center.y", "세로 중심", 0, Pixels), number("angle", "각도", 0, Degrees),
                 number("radius", "반지름", 50, Pixels, 1e-6, 1e7)),
            leaf("shape_zigzag", "지그재그", number("size", "크기", 0, Pixels),
                 number("ridges", "마디 수", 1, None, 1, max_shape_pieces),
                 choice("corners", "마디 모양", one_of<"sharp", "smooth">)),
            leaf("shape_wiggle", "경로 흔들기", number("size", "크기", 0, Pixels, 0, 1e7),
                 number("detail", "분할 수", 1, None, 1, max_shape_pieces),
                 fixed(number("seed", "시드", 0, None, 0, 1e9)), number("phase", "위상", 0, None),
                 choice("corners", "마디 모양", one_of<"sharp", "smooth">)),
            leaf("shape_wiggle_transform", "변형 흔들기", number("position.x", "가로 이동", 0, Pixels),
                 number("position.y", "세로 이동", 0, Pixels), number("rotation", "회전", 0, Degrees),
                 number("scale.x", "가로 배율 변화", 0, Ratio), number("scale.y", "세로 배율 변화", 0, Ratio),
                 fixed(number("seed", "시드", 0, None, 0, 1e9)), number("phase", "위상", 0, None)),
        },
        "shapes", {"shape"});
    // clang-format on
    return kinds;
}

}  // namespace stage
