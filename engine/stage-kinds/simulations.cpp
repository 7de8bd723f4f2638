// The parts of simulations: particle systems, break-ups, water, hair and rigid bodies.
#include "stage-kinds/simulations.h"

#include "stage-kinds/rows.h"

namespace stage {
namespace {

using namespace rows;

// One row for the kinds that draw random numbers, so that a seed has the same name, default and
// range in each of them. The shape parts have seed rows of their own, which start at 0 and end at
// 1e9.
PropDef seed() {
    // The upper end is 2^32 - 1, the largest value that fits in 32 unsigned bits. A larger range
    // would need a wider type wherever the seed is stored as such a number.
    return fixed(number("seed", "난수 시드", 1, None, 0, 4294967295));
}

// Turns off animation for a whole kind after its rows have been put together. sim_body, sim_corner
// and sim_joint go through it, so a row added to one of them is covered without a wrapper of its
// own. The kind comes in by value: the change is made to that copy, which is then returned.
PartKindDef without_keys(PartKindDef kind) {
    // The reference matters here. Without it the loop would change copies of the rows and the kind
    // would come back as it was.
    for (PropDef& row : kind.props) row.animatable = false;
    return kind;
}

// clang-format off: one row a line.
Rows position() {
    // Shared by the emitters, sim_vertex and sim_plane. All three axes are there, so a part that
    // is meant to stay flat keeps z at its default of 0.
    return join(number("position.x", "위치 X", 0, Pixels, anywhere),
                number("position.y", "위치 Y", 0, Pixels, anywhere),
                number("position.z", "위치 Z", 0, Pixels, anywhere));
}
// How single particles vary and move. sim_particles takes these rows directly, and the preset
// kinds get them through preset(), so a change here reaches both families.
Rows look() {
    // Apart from frequency, these rows start at 0, so a new part shows no variation until someone
    // asks for it. The unit of spin is None because it is a rate: its label says that it counts
    // per second, which Degrees alone would not tell.
    return join(number("size_variation", "크기 편차", 0, Ratio, 0, 1),
                number("spin", "초당 회전각", 0, None, anywhere),
                number("scatter", "위치 편차", 0, Pixels, 0, 1e6),
                number("twist", "100픽셀당 비틀림", 0, Degrees, anywhere),
                number("wobble", "좌우 흔들림", 0, Pixels, anywhere),
                number("frequency", "흔들림 주파수", 1, None, 0, 60));
}
// Both sides start at 1, so a grid has at least one cell and a size can be divided by its columns
// and rows. The default is 16 x 16 = 256 cells. The limit holds for one side and not for the
// product: 4096 x 4096 gives 16,777,216 cells.
Rows grid() {
    return join(fixed(number("columns", "열 수", 16, None, 1, max_grid_side)),
                fixed(number("rows", "행 수", 16, None, 1, max_grid_side)));
}
// The row is named "layer" in every kind that calls this, so a kind can call it once. Further
// references need names of their own: sim_caustics has this one, "ground" from water() and
// "surface".
PropDef layer_reference() {
    return fixed(text("layer", "참조 레이어 ID"));
}
// The base of the ready-made effects, which are tuned by factors and not by absolute values. The
// factors are 1 and the corrections 0 by default, so an untouched part plays as its kind defines
// it. With speed at 2, for example, particles go twice as fast whatever speed the kind has.
Rows preset() {
    // This blend list has the extra word "preset", which sim_particles lacks because it has no
    // preset to follow. Amount, speed and size may go down to 0, but the lifetime factor stops at
    // 1e-6, so a lifetime can't be scaled to nothing.
    return join(seed(), fixed(choice("blend", "혼합 방식", one_of<"preset", "normal", "add">)),
                number("amount", "방출량 배율", 1, Ratio, 0, 100),
                number("speed", "속력 배율", 1, Ratio, 0, 100), number("size", "지름 배율", 1, Ratio, 0, 100),
                color("color", "입자 색", "#ffffffff"), number("opacity", "불투명도", 1, Ratio, 0, 1), look(),
                number("offset.x", "위치 보정 X", 0, Pixels, anywhere),
                number("offset.y", "위치 보정 Y", 0, Pixels, anywhere),
                number("angle", "진행 각도 보정", 0, Degrees, anywhere),
                number("lifetime", "수명 배율", 1, Ratio, 1e-6, 100));
}
// Rain, snow, bubbles and foam have exactly these rows. Their part names are therefore what tells
// them apart, and a row that suits one of them only should be added at that kind.
Rows weather() {
    return join(preset(), number("depth", "방출 깊이", 0, Pixels, 0, 1e6),
                number("wind", "수평 바람 가속도", 0, None, anywhere));
}
// The rows of all six emitters: point, line, box, sphere, path and grid. Those that need an
// extent, a radius or an end point add it after these.
Rows emitter() {
    // With the defaults, 120 particles a second that live for 2 seconds make about 240 alive at
    // once. The lifetime starts above 0 so that an age can be divided by it. The spread is half of
    // the opening angle, so 180 covers every direction and 0 gives a straight jet.
    return join(position(), number("rate", "초당 방출량", 120, None, 0, 1e6),
                number("lifetime", "수명", 2, Seconds, 1e-6, 1e6),
                number("direction", "방위각", 0, Degrees, anywhere),
                number("elevation", "고도각", 0, Degrees, anywhere),
                number("spread", "퍼짐 반각", 0, Degrees, 0, 180), number("speed", "초속", 100, None, 0, 1e6),
                number("variation", "속력 편차", 0, Ratio, 0, 1));
}
// Shared by sim_attractor and sim_vortex, which adds an axis. The strength takes either sign, so
// one kind can both pull and push, and at its default of 0 it exerts no force.
Rows attractor() {
    return join(number("center.x", "중심 X", 0, Pixels, anywhere),
                number("center.y", "중심 Y", 0, Pixels, anywhere),
                number("center.z", "중심 Z", 0, Pixels, anywhere),
                number("strength", "힘의 세기", 0, None, anywhere));
}
// Shared by sim_waves, sim_drizzle and sim_caustics. The speed is capped at 84, far below the 1e6
// of an emitter, so ranges can't be copied from one to the other.
Rows water() {
    return join(number("speed", "초당 전파 거리", 60, None, 0, 84),
                number("drag", "초당 감쇠율", 0, None, 0, 1e6), fixed(flag("reflect", "가장자리 반사", true)),
                fixed(text("ground", "고정 지면 레이어")));
}
// How a water surface is turned into a picture. sim_waves and sim_drizzle use it, while
// sim_caustics has rows of its own instead. Gamma starts at 0.01, so it can be used as an exponent
// or a divisor without meeting 0.
Rows view() {
    return join(fixed(choice("view", "출력 방식", one_of<"relief", "height">)),
                number("brightness", "높이 기준 밝기", 0.5, Ratio, anywhere),
                number("contrast", "대비", 0.5, Ratio, anywhere),
                number("gamma", "감마", 1, Ratio, 0.01, 100));
}
// Gives sim_polly and sim_shatter the same rows with a different pattern to start from, "grid" and
// "glass". The argument must be one of the four words in the pattern list below.
Rows break_up(std::string pattern) {
    // The default is replaced on the bare choice first, and fixed then wraps the finished row. The
    // origin is a share of the size, so 0.5 and 0.5 put the burst in the middle at any size. The
    // depth factor may be negative, which turns the direction along z around.
    return join(
        grid(), seed(), number("strength", "폭발 초속", 100, None, anywhere),
        number("gravity", "중력 가속도", 160, None, anywhere), layer_reference(),
        fixed(with_default(choice("pattern", "분할 모양", one_of<"grid", "glass", "brick", "map">), pattern)),
        number("origin.x", "폭발 중심 X 비율", 0.5, Ratio, anywhere),
        number("origin.y", "폭발 중심 Y 비율", 0.5, Ratio, anywhere),
        number("spin", "회전 초속", 420, None, anywhere),
        number("depth", "깊이 방향 속력 배율", -0.4, Ratio, anywhere),
        number("scatter", "방향 편차", 0.4, Ratio, 0, 1), number("variation", "속력 편차", 0.5, Ratio, 0, 1),
        number("drag", "초당 감쇠율", 0, None, 0, 1e6), fixed(flag("collisions", "조각끼리 충돌")),
        number("bounce", "반발률", 0.45, Ratio, 0, 1));
}

// Effects that work by themselves. The library shows them.
std::vector<PartKindDef> effects() {
    // These kinds go into the final table as they are, while those of pieces() are marked as not
    // offered. Moving a kind from one list to the other is thus what shows or hides it. The
    // default light of sim_mercury has length 1: 0.36² + 0.48² + 0.8² = 0.1296 + 0.2304 + 0.64.
    return {
        parent("sim_particles", "입자 시스템", seed(),
               fixed(choice("blend", "혼합 방식", one_of<"normal", "add">)), look()),
        parent("sim_rain", "비", weather()),
        parent("sim_snow", "눈", weather()),
        parent("sim_bubbles", "거품", weather()),
        parent("sim_foam", "포말", weather()),
        parent("sim_stars", "별 폭발", preset(), grid(), layer_reference(),
               fixed(flag("grid", "원본 격자 사용")), number("phase", "위상", 0, Degrees, anywhere)),
        parent("sim_systems", "입자 시스템 II", preset()),
        parent("sim_world", "입자 세계", preset()),
        parent("sim_playground", "입자 놀이터", preset()),
        parent("sim_form", "입자 형태", preset(), grid(), number("amplitude", "파고", 12, Pixels, anywhere),
               number("wavelength", "파장", 150, Pixels, 1e-6, 1e6)),
        parent("sim_mercury", "수은", preset(), number("threshold", "밀도 경계", 0.42, Ratio, 1e-6, 100),
               number("light.x", "조명 방향 X", -0.36, None, anywhere),
               number("light.y", "조명 방향 Y", -0.48, None, anywhere),
               number("light.z", "조명 방향 Z", 0.8, None, anywhere),
               number("gloss", "광택", 18, Ratio, 0.01, 1000), number("gain", "광량", 1, Ratio, 0, 100)),
    };
}

// What others consist of, and effects that need more than the library can give them.
std::vector<PartKindDef> pieces() {
    // Lower ends differ for a reason here. A sim_box may have an extent of 0, which makes it flat,
    // but sim_grid spreads its cells over the extent and starts at 1e-6. Directions start with
    // length 1, such as (0, 0, 1) for the vortex axis and (0, -1, 0) for the plane's normal, so
    // they point somewhere before anyone sets them.
    return {
        leaf("sim_flow", "흐름 지도", layer_reference(),
             number("strength", "최대 가속도", 100, None, anywhere)),
        parent("sim_balls", "공 액션", preset(), grid(), layer_reference()),
        leaf("sim_point", "점 방출기", emitter()),
        leaf("sim_line", "선 방출기", emitter(), number("end.x", "상대 끝점 X", 0, Pixels, anywhere),
             number("end.y", "상대 끝점 Y", 0, Pixels, anywhere),
             number("end.z", "상대 끝점 Z", 0, Pixels, anywhere)),
        leaf("sim_box", "상자 방출기", emitter(), number("extent.x", "크기 X", 100, Pixels, 0, 1e6),
             number("extent.y", "크기 Y", 100, Pixels, 0, 1e6),
             number("extent.z", "크기 Z", 100, Pixels, 0, 1e6)),
        leaf("sim_sphere", "구 방출기", emitter(), number("radius", "반지름", 100, Pixels, 1e-6, 1e6)),
        parent("sim_path", "경로 방출기", emitter()),
        leaf("sim_grid", "격자 방출기", emitter(), number("extent.x", "크기 X", 100, Pixels, 1e-6, 1e6),
             number("extent.y", "크기 Y", 100, Pixels, 1e-6, 1e6), grid(), layer_reference()),
        leaf("sim_vertex", "꼭짓점", position()),
        leaf("sim_burst", "순간 방출", fixed(number("time", "시각", 0, Seconds, 0, 1e6)),
             fixed(number("count", "개수", 100, None, 0, 1e6))),
        leaf("sim_gravity", "중력", number("gravity.x", "중력 가속도 X", 0, None, anywhere),
             number("gravity.y", "중력 가속도 Y", 0, None, anywhere),
             number("gravity.z", "중력 가속도 Z", 0, None, anywhere)),
        leaf("sim_wind", "바람", number("wind.x", "바람 가속도 X", 0, None, anywhere),
             number("wind.y", "바람 가속도 Y", 0, None, anywhere),
             number("wind.z", "바람 가속도 Z", 0, None, anywhere)),
        leaf("sim_drag", "공기 저항", number("drag", "초당 감쇠율", 0, None, 0, 1e6)),
        leaf("sim_turbulence", "난류", number("wavelength", "파장", 100, Pixels, 1e-6, 1e6),
             number("strength", "힘의 세기", 0, None, anywhere)),
        leaf("sim_stop", "수명 곡선 멈춤", fixed(number("offset", "수명 비율", 0, Ratio, 0, 1)),
             number("size", "지름", 3, Pixels, 0, 1e6), color("color", "입자 색", "#ffffffff"),
             number("opacity", "불투명도", 1, Ratio, 0, 1), number("rotation", "회전", 0, Degrees, anywhere)),
        leaf("sim_dot", "발광 점"),
        leaf("sim_circle", "원"),
        leaf("sim_streak", "줄무늬", number("trail", "잔상 길이", 0.04, Seconds, 0, 1e6)),
        leaf("sim_layer", "레이어 입자", layer_reference()),
        leaf("sim_fragment", "조각 입자", layer_reference(), grid()),
        leaf("sim_attractor", "끌개와 밀개", attractor()),
        leaf("sim_vortex", "소용돌이", attractor(), number("axis.x", "회전축 X", 0, None, anywhere),
             number("axis.y", "회전축 Y", 0, None, anywhere),
             number("axis.z", "회전축 Z", 1, None, anywhere)),
        leaf("sim_plane", "충돌 평면", number("bounce", "반발률", 0.5, Ratio, 0, 1),
             number("slide", "미끄럼 보존율", 1, Ratio, 0, 1), position(),
             number("normal.x", "법선 X", 0, None, anywhere),
             number("normal.y", "법선 Y", -1, None, anywhere),
             number("normal.z", "법선 Z", 0, None, anywhere)),
        leaf("sim_floor", "바닥", number("bounce", "반발률", 0.5, Ratio, 0, 1),
             number("slide", "미끄럼 보존율", 1, Ratio, 0, 1),
             number("floor", "바닥 높이", 0, Pixels, anywhere)),
        leaf("sim_cards", "카드 춤", grid(), layer_reference(),
             number("strength", "회전 각도", 60, Degrees, anywhere),
             number("offset.x", "지도 이동 X", 0, Pixels, anywhere),
             number("offset.y", "지도 이동 Y", 0, Pixels, anywhere),
             number("offset.z", "지도 이동 Z", 0, Pixels, anywhere),
             number("angles.x", "지도 회전 X", 0, Degrees, anywhere),
             number("angles.y", "지도 회전 Y", 0, Degrees, anywhere),
             number("angles.z", "지도 회전 Z", 0, Degrees, anywhere),
             number("scale.x", "지도 가로 배율", 0, Ratio, anywhere),
             number("scale.y", "지도 세로 배율", 0, Ratio, anywhere)),
        leaf("sim_polly", "픽셀 폴리", break_up("grid")),
        leaf("sim_shatter", "산산조각", break_up("glass")),
        parent("sim_waves", "파동 세계", water(), view()),
        parent("sim_drizzle", "빗방울 무늬", water(), view(), seed(),
               number("rate", "초당 빗방울", 12, None, 0, 120),
               number("radius", "최소 물방울 반지름", 2, Pixels, 1e-6, 1e6),
               number("amplitude", "충격 진폭", 2, Pixels, anywhere)),
        parent("sim_caustics", "집광", water(), layer_reference(),
               number("depth", "수심", 6, Pixels, anywhere), fixed(text("surface", "외부 수면 레이어")),
               number("height", "외부 지도 파고", 1, Pixels, anywhere)),
        leaf("sim_drop", "수면 충격", number("x", "중심 X", 0, Pixels, anywhere),
             number("y", "중심 Y", 0, Pixels, anywhere), number("radius", "반지름", 6, Pixels, 1e-6, 1e6),
             number("amplitude", "진폭", 2, Pixels, anywhere),
             number("frequency", "반복 주파수", 0, None, 0, 60),
             number("phase", "위상", 0, Degrees, anywhere),
             fixed(number("time", "시작 시각", 0, Seconds, 0, 1e6))),
        leaf("sim_hair", "털", seed(), layer_reference(),
             fixed(number("count", "가닥 수", 1000, None, 0, 100000)),
             number("length", "길이", 24, Pixels, 1e-6, 1e6), number("width", "굵기", 2, Pixels, 1e-6, 1e6),
             number("wind", "휘어짐", 10, Pixels, anywhere),
             number("direction", "털 방향", 0, Degrees, anywhere),
             number("inherit", "원본 색 상속", 0, Ratio, 0, 1),
             number("influence", "지도 길이 영향", 0, Ratio, 0, 1), color("color", "입자 색", "#ffffffff")),
        parent("sim_rigid", "2D 강체 물리", number("gravity.x", "중력 X", 0, None, anywhere),
               number("gravity.y", "중력 Y", 280, None, anywhere)),
        without_keys(parent(
            "sim_body", "강체", layer_reference(),
            choice("shape", "충돌 모양", one_of<"circle", "box", "polygon">),
            number("radius", "반지름", 10, Pixels, 1e-6, 1e6), number("width", "폭", 20, Pixels, 1e-6, 1e6),
            number("height", "높이", 20, Pixels, 1e-6, 1e6), number("x", "중심 X", 0, Pixels, anywhere),
            number("y", "중심 Y", 0, Pixels, anywhere), number("vx", "초속 X", 0, None, anywhere),
            number("vy", "초속 Y", 0, None, anywhere), number("angle", "회전각", 0, Degrees, anywhere),
            number("spin", "초당 회전각", 0, None, anywhere),
            number("mass", "질량 (0은 고정)", 1, None, 0, 1e6), number("bounce", "반발률", 0.5, Ratio, 0, 1),
            number("friction", "마찰", 0.4, Ratio, 0, 1))),
        without_keys(leaf("sim_corner", "다각형 정점", number("x", "로컬 X", 0, Pixels, anywhere),
                          number("y", "로컬 Y", 0, Pixels, anywhere))),
        without_keys(leaf("sim_joint", "강체 연결", text("a", "첫 강체 ID"), text("b", "둘째 강체 ID"),
                          choice("type", "연결 방식", one_of<"pin", "distance", "spring">),
                          number("a.x", "첫 기준점 X", 0, Pixels, anywhere),
                          number("a.y", "첫 기준점 Y", 0, Pixels, anywhere),
                          number("b.x", "둘째 기준점 X", 0, Pixels, anywhere),
                          number("b.y", "둘째 기준점 Y", 0, Pixels, anywhere),
                          number("length", "평형 길이", 40, Pixels, 0, 1e6),
                          number("stiffness", "스프링 강성", 80, None, 0, 1e6),
                          number("damping", "스프링 감쇠", 5, None, 0, 1e6))),
    };
}
// clang-format on

}  // namespace

// Joins both lists into one table, which later calls return again by reference. The offered
// effects come first and the pieces after them.
const std::vector<PartKindDef>& build_sim_part_kinds() {
    // The lambda is called on the spot, so that several steps can fill a const variable. It runs
    // once, on the first call.
    static const std::vector<PartKindDef> kinds = [] {
        std::vector<PartKindDef> all = effects();
        // The list that pieces() returns is a temporary, but a range-for keeps it alive until the
        // loop ends. What is added is the result of not_offered and not the piece itself, so
        // skipping that call would put the building blocks among the offered effects.
        for (const PartKindDef& piece : pieces()) all.push_back(not_offered(piece));
        // The list isn't needed any more after this, so it is moved into placed and not copied.
        return placed(std::move(all), "effects");
    }();
    return kinds;
}

}  // namespace stage
