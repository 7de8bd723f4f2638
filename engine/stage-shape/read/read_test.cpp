// Tests which parts are refused, and with which message.
#include <gmock/gmock.h>

#include <functional>
#include <map>
#include <set>

#include "base/message.h"
#include "stage-shape/read/reader.h"
#include "stage-shape/testing.h"

namespace stage {
namespace {

using testing::part;
using Parts = std::vector<PartNode>;

// Most cases need this wrapper, since sources, operators and paints aren't accepted directly at
// the root.
PartNode shape(Parts children) {
    return part("shape", std::move(children));
}
// Takes the part by value, like the two helpers below, so that a shared sample in a test isn't
// changed by deriving a case from it.
PartNode disabled(PartNode node) {
    node.enabled = false;
    return node;
}
// Adds the property or replaces it, so it can make both an unknown property and a bad value.
PartNode with(PartNode node, std::string_view prop, PropValue value) {
    node.props.insert_or_assign(prop, std::move(value));
    return node;
}
// Makes a part that lacks a property, which the property syntax given to part can't do, as that
// fills in defaults.
PartNode without(PartNode node, std::string_view prop) {
    node.props.erase(prop);
    return node;
}
// Counts the innermost group, so 32 gives 32 groups in all. Levels must be at least 1, because the
// loop decrements before it tests.
PartNode nested_groups(int levels) {
    PartNode node = part("shape_group");
    while (--levels) node = part("shape_group", {std::move(node)});
    return node;
}
// Settings are appended to the kind as text, while the lengths become child parts, one for each
// number.
PartNode dash(std::string_view settings, std::initializer_list<double> lengths) {
    Parts children;
    for (const double length : lengths) children.push_back(with(part("shape_dash_length"), "length", length));
    return part("shape_dash " + std::string(settings), std::move(children));
}

// Repeats one pixel over the whole picture. The default has every channel equal to alpha, which is
// valid for premultiplied colour.
ShapePicture picture(uint32_t width, uint32_t height, std::vector<uint8_t> pixel = {9, 9, 9, 9}) {
    std::vector<uint8_t> pixels;
    for (size_t i = 0; i < size_t(width) * height; ++i)
        pixels.insert(pixels.end(), pixel.begin(), pixel.end());
    return {std::make_shared<const std::vector<uint8_t>>(std::move(pixels)), width, height};
}
PartResources resources() {
    PartResources all;
    all.pictures["photo"] = picture(100, 50);
    // Red is 10 with an alpha of 5, which can't occur in premultiplied pixels. The mesh test uses
    // this picture to provoke that error.
    all.pictures["odd"] = picture(4, 4, {10, 0, 0, 5});
    // An open path of three points, so samples=3 matches it and samples=4 doesn't.
    all.expression_paths["e3"] = {false, std::vector<PathPoint>(3)};
    return all;
}

// Runs the same two stages for every case: the check of the part tree, then the reader. Returns
// the first message, or an empty string if the parts are accepted.
std::string read(const Parts& parts) {
    // Disabled parts skip the check, so even a kind nobody knows is accepted while it is switched
    // off.
    for (const PartNode& node : parts)
        if (node.enabled)
            if (const auto checked = check_shape_part_tree(node); !checked)
                return fmt_shape_part_error(checked.error());
    const auto tree = read_shape_tree(resources(), parts);
    return tree ? "" : fmt_shape_part_error(tree.error());
}

// One part and the message expected for it.
struct Case {
    PartNode part;
    std::string error;  // what follows "도형 부품 오류: "; empty: accepted
};

// Adds the common prefix, so cases hold only what differs. The index is printed because cases have
// no names.
void check(std::span<const Case> cases) {
    for (size_t i = 0; i < cases.size(); ++i)
        EXPECT_EQ(read({cases[i].part}), cases[i].error.empty() ? "" : "도형 부품 오류: " + cases[i].error)
            << "case " << i;
}

TEST(ReadShape, Structure) {
    // The kind is replaced after the part is built, so the ID stays shape. The expected message
    // shows both, as ID and then kind in brackets.
    PartNode unknown = part("shape");
    unknown.kind = "cloud_3d";
    // An ID that differs from the kind shows which of the two the message puts first.
    const PartNode group = part("shape_group id=g1");
    const Case cases[] = {
        {nested_groups(32), ""},
        {nested_groups(33), "shape_group (shape_group): 부품 깊이 초과"},
        {unknown, "shape (cloud_3d): 알 수 없는 도형 부품"},
        {disabled(unknown), ""},
        {shape({part("shape_trim", {part("shape_rect")})}), "shape_trim (shape_trim): 자식을 둘 수 없다"},
        {shape({part("shape_trim", {disabled(part("shape_rect"))})}), ""},
        {with(group, "width", 1.0), "g1 (shape_group): 모르는 속성 width"},
        {without(group, "opacity"), "g1 (shape_group): 기본값을 포함한 모든 속성이 필요하다"},
        {part("shape_rect"), "shape_rect (shape_rect): 그룹이나 루트에 직접 둘 수 없다"},
        {part("shape_clip", {part("shape_fill")}), "shape_fill (shape_fill): 경로 원천이 아니다"},
    };
    // The first two cases fix the depth limit from both sides: 32 nested groups pass and 33 don't.
    check(cases);
    // Properties are checked in the order of their names.
    EXPECT_THAT(read({with(with(group, "skew", 90.0), "opacity", 2.0)}), ::testing::HasSubstr("opacity"));
}

TEST(ReadShape, Sources) {
    const Case cases[] = {
        {shape({part("shape_bezier path=1,1")}), "shape_bezier (shape_bezier): 베지어 정점 수"},
        {shape({part("shape_expression")}), "shape_expression (shape_expression): 계산된 식 경로가 없다"},
        {shape({part("shape_expression id=e3 samples=3")}), ""},
        {shape({part("shape_expression id=e3 samples=4")}),
         "e3 (shape_expression): 식 경로 표본 수 또는 닫힘 불일치"},
        {shape({part("shape_rect", {part("shape_transform"), disabled(part("shape_transform"))})}), ""},
        {shape({part("shape_rect", {part("shape_transform"), part("shape_transform id=t2")})}),
         "t2 (shape_transform): shape_rect의 자식으로 쓸 수 없다"},
    };
    // The transform cases show that a disabled duplicate doesn't count, while an enabled second
    // one is blamed by its own ID, t2.
    check(cases);

    // This check comes before any other and rounds in its own way.
    const auto samples = [](double count, bool closed) {
        // Samples is passed as a number and not as text, so that fractions and negative values
        // reach the reader unchanged.
        const PartNode node = with(with(part("shape_expression"), "samples", count), "closed", closed);
        return read_expression_path(node).has_value();
    };
    // An open path needs two samples and a closed one three. 2.5 passes for a closed path because
    // it rounds up to 3, and 65536.4 rounds down to the upper limit.
    EXPECT_TRUE(samples(2, false) && samples(2.5, true) && samples(65536.4, true));
    // One step outside each limit: two samples are too few for a closed path, 1.4 rounds to 1,
    // 65537 is too many, and -3 must not wrap to a large count.
    EXPECT_FALSE(samples(2, true) || samples(1.4, false) || samples(65537, false) || samples(-3, false));
}

TEST(ReadShape, Operators) {
    const Case cases[] = {
        {shape({part("shape_feather")}), "shape_feather (shape_feather): 경로 연산이 아니다"},
        {shape({part("shape_round_radius")}),
         "shape_round_radius (shape_round_radius): shape_round의 자식으로만 쓴다"},
        {shape({part("shape_round smoothing=0.5")}),
         "shape_round (shape_round): 스무딩은 figma 방식에서만 쓴다"},
        {shape({part("shape_round", {part("shape_guide")})}),
         "shape_guide (shape_guide): shape_round의 자식으로 쓸 수 없다"},
    };
    // The second case reaches read_round_radius, whose sole purpose is this message.
    check(cases);
    // Takes the value without checking, so an unexpected refusal also fails the test.
    const auto read_op = [](const PartNode& node) { return read_path_op(node).value(); };
    // Without smoothing, figma or single radii the simpler operation must be chosen; the next
    // check changes just the method and gets the other one.
    EXPECT_TRUE(std::holds_alternative<path_op::Round>(read_op(part("shape_round radius=8"))));
    EXPECT_TRUE(
        std::holds_alternative<path_op::RoundCorners>(read_op(part("shape_round radius=8 method=figma"))));
    // A child for one vertex is enough to switch to RoundCorners. Its vertex number 2.5 also shows
    // that a half rounds up to 3.
    const PathOp one = read_op(part("shape_round", {part("shape_round_radius vertex=2.5 radius=4")}));
    EXPECT_EQ(std::get<path_op::RoundCorners>(one).vertices.at(0).vertex, 3);
    // The matching case for rounding down: 2.4 copies become 2.
    EXPECT_EQ(std::get<path_op::OffsetCopies>(read_op(part("shape_offset_copies copies=2.4"))).copies, 2);
}

TEST(ReadShape, Paints) {
    // The message puts the parent's kind directly in front of this text, so each case joins the
    // two.
    const std::string refused = "에서 중복되거나 허용되지 않는 자식";
    const auto stroke = [](Parts children) { return shape({part("shape_stroke", std::move(children))}); };
    const auto fill = [](Parts children) { return shape({part("shape_fill", std::move(children))}); };
    const Case cases[] = {
        {fill({dash("", {1})}), "shape_dash (shape_dash): shape_fill" + refused},
        {fill({part("shape_solid"), part("shape_linear")}),
         "shape_linear (shape_linear): shape_fill" + refused},
        {stroke({part("shape_width"), part("shape_profile")}),
         "shape_profile (shape_profile): shape_stroke" + refused},
        {stroke({part("shape_profile"), part("shape_width")}),
         "shape_width (shape_width): shape_stroke" + refused},
        {stroke({part("shape_width position=0.2"), part("shape_width position=0.2")}),
         "shape_stroke (shape_stroke): 굵기 조절점 순서"},
        {stroke({part("shape_width position=0.2"), part("shape_width position=0.5")}), ""},
        {stroke({dash("", {0, 0})}), "shape_dash (shape_dash): 점선에 양수 길이가 필요하다"},
        {stroke({part("shape_dash", {part("shape_width")})}),
         "shape_width (shape_width): shape_dash의 자식으로 쓸 수 없다"},
        {fill({part("shape_linear end.x=0.000001")}),
         "shape_linear (shape_linear): 두 끝점이 겹친 선형 그러데이션"},
        {fill({part("shape_linear end.x=0.00001")}), ""},
        {fill({part("shape_linear end.x=0 gradient=0:#ff0000ff")}), ""},
        {fill({part("shape_radial radius=10 focus.x=10")}),
         "shape_radial (shape_radial): 반지름 밖의 방사형 초점"},
        {fill({part("shape_pattern image=Photo")}),
         "shape_pattern (shape_pattern): ID에 쓸 수 없는 글자가 있다: Photo"},
        {fill({part("shape_pattern image=other")}), "shape_pattern (shape_pattern): 이미지 other 없음"},
        {shape({part("shape_effects", {dash("", {1}), dash("id=d2", {1})}), part("shape_stroke")}),
         "d2 (shape_dash): 공유 점선 중복"},
    };
    // Width and profile are tried in both orders, since each branch in Children has to look for
    // the other. The two linear cases lie on either side of the least distance: 1e-12 squared is
    // refused and 1e-10 passes. The one with a single stop passes with both ends in the same place
    // because its geometry isn't read.
    check(cases);
}

// A dash in shape_effects applies to the strokes of the shape. It needs at least one stroke, and
// none that has a dash of its own.
TEST(ReadShape, SharedDash) {
    const PartNode stroke = part("shape_stroke"),
                   effects = part("shape_effects", {dash("fit=segment", {3, 2})});
    // These errors concern the shape as a whole, so the messages carry no part name and the common
    // prefix of check doesn't fit.
    const auto error = [](Parts children) { return read({shape(std::move(children))}); };
    EXPECT_EQ(error({effects, part("shape_fill")}), "도형 입력 오류: 공유 점선을 적용할 선이 없다");
    EXPECT_EQ(error({effects, part("shape_stroke", {dash("", {1})})}),
              "도형 입력 오류: 공유 점선과 개별 점선이 겹친다");

    // A thousand lengths in a single shared dash. The limit is about copies of this list, not
    // about its own size.
    const PartNode thousand =
        part("shape_effects", {part("shape_dash", Parts(1000, part("shape_dash_length")))});
    // 1000 strokes with 1000 lengths each make 1,000,000, which is accepted. One more stroke makes
    // 1,001,000 and goes over the limit.
    Parts many(1000, stroke);
    // Stands after the strokes, so this also shows that a shared dash reaches strokes listed
    // before it.
    many.push_back(thousand);
    EXPECT_EQ(error(many), "");
    many.push_back(stroke);
    EXPECT_EQ(error(many), "도형 입력 오류: 공유 점선 길이 목록 한도 초과");

    // The effects part stands between two paints but is no paint itself, so the stroke has index 1
    // and not 2.
    const ShapeSpec spec = read_shape({}, shape({part("shape_fill"), effects, stroke})).value();
    EXPECT_EQ(spec.paints.at(1).stroke->style.dashes, (std::vector<double>{3, 2}));
    // Shows that the fit setting is shared along with the lengths.
    EXPECT_TRUE(spec.paints[1].stroke->extras.fit_dashes);
}

TEST(ReadShape, OrderAndColours) {
    // Opacity serves as a label here: each paint has its own value, so the order can be read back
    // from it.
    const ShapeSpec spec =
        read_shape({}, shape({part("shape_fill opacity=0.1"), part("shape_fill opacity=0.2 below=true"),
                              part("shape_stroke opacity=0.3"), part("shape_fill opacity=0.4 below=true")}))
            .value();
    std::vector<float> order;
    for (const PaintSpec& paint : spec.paints) order.push_back(paint.opacity);
    // Paints marked below go in front of the list, a later one ahead of an earlier one: 0.2 goes
    // first, then 0.4 before it. The others keep their order behind them.
    EXPECT_EQ(order, (std::vector{0.4f, 0.2f, 0.1f, 0.3f}));

    PartResources gamma;
    // Changes only the project's setting. The brush names no space in these tests, so a different
    // result shows that the project's choice is used by default.
    gamma.gamma = true;
    // Reads through a whole fill, since interp belongs to the paint and a brush read alone would
    // keep its two stops.
    const auto stops = [&](const PartResources& with, const char* gradient) {
        const PartNode brush = part(std::string("shape_linear gradient=") + gradient);
        const ReadPaint read = read_paint(with, part("shape_fill interp=straight", {brush})).value();
        return std::get<LinearBrush>(read.paint.brush).stops;
    };
    // Both stops are opaque, so nothing has to be inserted.
    EXPECT_EQ(stops({}, "0:#ff0000ff;1:#0000ffff").size(), 2);
    // The same gradient from opaque red to transparent blue, mixed in linear light and as encoded
    // values.
    const auto linear = stops({}, "0:#ff0000ff;1:#0000ff00"),
               encoded = stops(gamma, "0:#ff0000ff;1:#0000ff00");
    // The two originals and 31 between them. An assertion is used because the checks below index
    // into the list.
    ASSERT_EQ(linear.size(), 33);
    // Index 16 is the step with t = 16 / 32, so red, blue, alpha and offset are all exactly 0.5.
    EXPECT_EQ(encoded[16], (PaintStop{0.5f, 0, 0.5f, 0.5f, 0.5f, 1}));
    // Linear 0.5 encodes to about 0.7354, clearly apart from the 0.5 above.
    EXPECT_NEAR(linear[16].r, 0.7354, 0.0001);

    // Half the radius of 10 along angle 0 puts the focus at 5,0.
    const PartNode highlight = part("shape_radial radius=10 focus_mode=highlight highlight=0.5");
    EXPECT_EQ(std::get<RadialBrush>(read_brush_part({}, highlight).value()).focus, (Point{5, 0}));
}

TEST(ReadShape, Meshes) {
    // The fixed ID m tells errors about the mesh from those about its children, which use their
    // own IDs.
    const auto mesh = [](Parts children) { return part("shape_mesh id=m image=photo", std::move(children)); };
    const auto guide = [](const char* settings) { return part(std::string("shape_guide ") + settings); };
    // In the picture of 100 by 50, b and c have source points on its far edge, which must still be
    // allowed.
    const PartNode a = part("shape_vertex id=a"), b = part("shape_vertex id=b uv.x=100 uv.y=50"),
                   c = part("shape_vertex id=c uv.x=100");
    const Case cases[] = {
        {mesh({part("shape_triangle a=a b=b c=c"), a, b, c}), ""},
        {mesh({a, a}), "a (shape_vertex): 정점 ID 중복 또는 정점 수 초과"},
        {mesh({part("shape_vertex id=d uv.x=100.001")}), "d (shape_vertex): 이미지 밖의 원본 좌표"},
        {mesh({a, b, c}), "m (shape_mesh): 직접 만든 메시에는 정점과 삼각형만 필요하다"},
        {mesh({a, part("shape_triangle a=a b=b c=c")}), "shape_triangle (shape_triangle): 정점 b 없음"},
        {mesh({a, b, part("shape_triangle a=a b=b c=a")}),
         "shape_triangle (shape_triangle): 삼각형의 정점 중복"},
        {mesh({part("shape_slice"), part("shape_slice id=s2")}),
         "s2 (shape_slice): shape_mesh의 자식으로 쓸 수 없다"},
        {part("shape_mesh image=odd"),
         "shape_mesh (shape_mesh): 도형 입력 오류: 메시 원본의 크기 또는 미리 곱한 알파"},
    };
    // In the first case the triangle comes before its vertices and is accepted. The third misses
    // the picture by 0.001, just past the edge. The last uses the picture with impossible
    // premultiplied pixels.
    check(cases);
    // The two guides share one slice, so the second call can differ from the first in a single
    // number.
    const auto slice_error = [&](const char* first, const char* second) {
        return read({mesh({part("shape_slice", {guide(first), guide(second)})})});
    };
    // Two guides with the same source are refused, as their order isn't strict.
    EXPECT_EQ(slice_error("source=9", "source=9 target=1"), "도형 입력 오류: 분할 확대 안내선 순서 또는 값");
    // The source 101 lies beyond the picture, which is 100 wide.
    EXPECT_EQ(slice_error("source=9", "source=101 target=1"), "도형 입력 오류: 이미지 밖 안내선");

    const PartNode sliced = mesh({part("shape_slice", {guide("source=30 target=40")})});
    const MeshSpec spec = read_mesh(resources(), sliced).value();
    // Three columns, at 0, the guide and the right edge, times two rows, at the top and the
    // bottom.
    ASSERT_EQ(spec.vertices.size(), 6);
    EXPECT_EQ(spec.vertices[5].uv, (Point{100, 50}));
    // The part right of the guide keeps its width of 70, so its edge moves from 100 to 40 + 70 =
    // 110. The height stays at 50.
    EXPECT_EQ(spec.vertices[5].position, (Point{110, 50}));
    // Vertices are numbered row by row, so the first cell has corners 0, 1, 4 and 3. Each cell is
    // split along the diagonal from its first corner: 0 to 4 and 1 to 5.
    EXPECT_EQ(spec.triangles,
              (std::vector<std::array<uint32_t, 3>>{{0, 1, 4}, {0, 4, 3}, {1, 2, 5}, {1, 5, 4}}));
}

TEST(ReadShape, PaintStrokes) {
    // Most cases fail on the freehand part itself. The feather case is the exception, as there the
    // child is blamed.
    const std::string id = "shape_freehand (shape_freehand): ";
    const Case cases[] = {
        {part("shape_freehand path=1,1"), ""},
        {part("shape_freehand path=1,1;2,2;z"), id + "페인트 획은 핸들이 없는 열린 점 목록이어야 한다"},
        {part("shape_freehand path=1,1/0,0/1,0;2,2"), id + "페인트 획은 핸들이 없는 열린 점 목록이어야 한다"},
        {part("shape_freehand tool=erase", {part("shape_solid")}), id + "붓은 그리기 도구에만 하나 넣는다"},
        {part("shape_freehand", {part("shape_solid"), part("shape_solid")}),
         id + "붓은 그리기 도구에만 하나 넣는다"},
        {part("shape_freehand", {part("shape_feather")}), "shape_feather (shape_feather): 붓이 아니다"},
        {part("shape_freehand tool=clone"), id + "ID가 비어 있다"},
    };
    // A single point is a valid stroke. The second path is closed by z and the third has a handle
    // that isn't zero; both get the same message.
    check(cases);
}

// Calls `visit` for the part and everything in it.
void each_part(PartNode& node, const std::function<void(PartNode&)>& visit) {
    // The part comes before its children, so a visitor has finished with a part, and can have
    // restored it, before the walk goes deeper.
    visit(node);
    for (PartNode& child : node.children) each_part(child, visit);
}

// A property that can be left out isn't read, so it is a control without effect. Each choice must be known to
// the reader as well.
TEST(ReadShape, EveryPropertyAndChoiceIsRead) {
    // Starts with each property as kind.name and each choice as kind.name=choice. Entries are
    // struck off once a sample proves that they matter, and whatever is left is a failure.
    std::set<std::string> unread;
    // Keeps the allowed words by property, because the parts in the samples hold only the current
    // value.
    std::map<std::string, std::span<const std::string_view>> choices;
    for (const PartKindDef& kind : build_shape_part_kinds())
        for (const PropDef& prop : kind.props) {
            const std::string name = fill("{}.{}", kind.name, prop.name);
            unread.insert(name);
            choices[name] = prop.choices;
            for (std::string_view choice : prop.choices) unread.insert(fill("{}={}", name, choice));
        }

    // The transform is inside the source so that its properties are visited too.
    const PartNode rect = part("shape_rect", {part("shape_transform")});
    // Some settings exclude each other, so several samples of one kind are needed: a stroke with
    // width points and one with a profile, a mesh for each of its three ways, and a freehand
    // stroke with and without a picture. Sides is on so that the four side widths are read.
    Parts samples = {
        part("shape_group"),
        part("shape_clip", {rect}),
        shape({rect, part("shape_ellipse"), part("shape_polygon"), part("shape_star"), part("shape_bezier"),
               part("shape_expression id=e3 samples=3")}),
        shape({part("shape_stroke sides=true", {dash("", {1}), part("shape_width"), part("shape_feather")}),
               part("shape_stroke", {part("shape_profile")})}),
        part("shape_mesh image=photo"),
        part("shape_mesh image=photo", {part("shape_slice", {part("shape_guide source=30 target=40")})}),
        part("shape_mesh image=photo", {part("shape_vertex id=a"), part("shape_vertex id=b"),
                                        part("shape_vertex id=c"), part("shape_triangle a=a b=b c=c")}),
        part("shape_freehand path=1,1"),
        part("shape_freehand path=1,1 tool=clone image=photo"),
    };
    // The radial gradient appears twice because focus is read in one mode, and angle and highlight
    // in the other.
    for (const char* brush :
         {"shape_solid", "shape_linear", "shape_radial", "shape_radial focus_mode=highlight", "shape_conic",
          "shape_diamond", "shape_pattern image=photo"})
        samples.push_back(shape({part("shape_fill", {part(brush)})}));
    // These operators are read without children, so their defaults are enough.
    for (const char* op : {"trim", "repeat", "round_alternating", "offset", "offset_copies", "merge",
                           "pucker", "twist", "zigzag", "wiggle", "wiggle_transform"})
        samples.push_back(shape({part(fill("shape_{}", op))}));
    // Kept apart from the list because the properties of the child have to be visited as well.
    samples.push_back(shape({part("shape_round method=figma", {part("shape_round_radius")})}));

    for (PartNode& sample : samples) {
        // The sample must be accepted as it stands. Otherwise every removal below would seem to
        // cause an error, and the property would wrongly count as read.
        ASSERT_EQ(read({sample}), "");
        // The visitor changes a node in place inside the sample, and the whole sample is then read
        // again.
        each_part(sample, [&](PartNode& node) {
            // A copy to iterate over, since the loop changes and erases entries in node.props
            // itself.
            const PropMap all = node.props;
            for (const auto& [prop, value] : all) {
                const std::string name = fill("{}.{}", node.kind, prop);
                // Empty for a property without fixed words, so the loop is skipped.
                for (std::string_view choice : choices[name]) {
                    node.props[prop] = std::string(choice);
                    // Success in one sample is enough. A tool of clone, for instance, is refused
                    // where no picture is named but accepted in the sample that has one.
                    if (read_shape_tree(resources(), {&sample, 1})) unread.erase(fill("{}={}", name, choice));
                }
                // Leaves the property out altogether, where a wrong value could be refused for
                // other reasons.
                node.props.erase(prop);
                // Calls the reader directly, without the tree check that read runs first, so the
                // failure has to come from reading the property. Expression parts get a second
                // chance because read_expression_path reads some of their properties separately.
                const bool is_needed = !read_shape_tree(resources(), {&sample, 1}) ||
                                       (node.kind == "shape_expression" && !read_expression_path(node));
                if (is_needed) unread.erase(name);
                // Restores the node before the next property is tried and before the walk goes on
                // to its children.
                node.props = all;
            }
        });
    }
    // On failure this prints the names left over, which shows directly what nobody reads.
    EXPECT_THAT(unread, ::testing::IsEmpty());
}

TEST(ReadShape, Transform) {
    // Applies the transform to a point, so the test depends on the result and not on how the
    // matrix is stored.
    const auto moved = [](const char* props, Point p) {
        return read_part_transform(part(std::string("shape_transform ") + props)).value() * p;
    };
    // A positive angle turns the x axis towards the y axis. The tolerance is needed because the
    // cosine of 90 degrees isn't exactly 0 in floating point.
    EXPECT_LT(distance(moved("rotation=90", {1, 0}), {0, 1}), 1e-12);
    // Fixes the order of the steps. Less the anchor, 3,1 becomes 1,1; scaling gives 3,1; the skew
    // of 45 degrees adds y to x for 4,1; the rotation gives -1,4; and the position moves it to
    // 4,4. Skewing before scaling would end at 4,6.
    EXPECT_LT(distance(moved("position.x=5 anchor.x=2 scale.x=3 skew=45 rotation=90", {3, 1}), {4, 4}),
              1e-12);
}

}  // namespace
}  // namespace stage
