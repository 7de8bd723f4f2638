// Draws parts as pictures. Small pictures are written as text, one character per pixel: "#" is covered, "."
// isn't, "+" is in between.
#include <gmock/gmock.h>

#include <set>

#include "base/match.h"
#include "curve/measure.h"
#include "stage-paint/painter.h"
#include "stage-shape/sheet/cells.h"

namespace stage {
namespace {

using testing::part;
using Parts = std::vector<PartNode>;

constexpr uint32_t columns = 16, rows = 10;
const double infinity = std::numeric_limits<double>::infinity();

// The buffer starts out transparent. If painting fails, the test is marked as failed but continues
// with these pixels, because ASSERT_TRUE can't be used in a function that returns a value.
std::vector<uint8_t> draw(const DrawList& list, uint32_t width, uint32_t height) {
    std::vector<uint8_t> pixels(size_t(width) * height * 4);
    VectorPainter painter;
    const auto painted = paint_pixels(painter, list, {pixels.data(), width, height, size_t(width) * 4});
    EXPECT_TRUE(painted) << fmt_paint_error(painted.error());
    return pixels;
}

std::string picture(const Parts& parts) {
    const auto list = shape_parts_to_draw_list({}, parts);
    // The error takes the place of the picture, so a failed comparison shows the reason.
    if (!list) return fmt_shape_part_error(list.error());
    const std::vector<uint8_t> pixels = draw(*list, columns, rows);
    std::string text;
    for (size_t i = 0; i < size_t(columns) * rows; ++i) {
        // Only the fourth byte of a pixel counts, so pictures say nothing about colours.
        const uint8_t alpha = pixels[i * 4 + 3];
        // Alpha from 8 to 247 counts as in between. The margins at both ends keep small rounding
        // differences out of the text.
        text += alpha < 8 ? '.' : alpha > 247 ? '#' : '+';
        if (i % columns == columns - 1) text += '\n';
    }
    return text;
}

PartNode shape(Parts children) {
    return part("shape", std::move(children));
}
// Each length becomes a child part, in the given order: dash, gap and so on.
PartNode dash(const char* settings, std::initializer_list<const char*> lengths) {
    Parts children;
    for (const char* length : lengths)
        children.push_back(part(std::string("shape_dash_length length=") + length));
    return part(std::string("shape_dash ") + settings, std::move(children));
}
// Covers (2, 2) to (14, 8).
PartNode rect() {
    return part("shape_rect center.x=8 center.y=5 width=12 height=6");
}

// The expected text has ten lines of sixteen characters, each line ending with a line break, just
// as `picture` writes them.
struct Case {
    const char* name;
    Parts parts;
    const char* expected;
};

// Nearly all edges lie on whole pixels, so that a pixel is either covered or not. For example, a
// stroke of width 2 centred on the edge at x = 2 covers exactly the columns 1 and 2. Only the
// feathered cases expect pixels in between. Their rectangle is 100 high, so its upper and lower
// ends are too far away to be seen.
TEST(DrawShape, SmallPictures) {
    // Strokes the rectangle from `rect`. The children are dashes, if there are any.
    const auto stroked = [](const char* settings, Parts children = {}) {
        return Parts{shape({rect(), part(std::string("shape_stroke ") + settings, std::move(children))})};
    };
    // The rectangle's outline is 36 long and starts at (2, 2), going right. The trim from 0.75 to
    // 0.25 therefore begins at 27, which is (5, 8) on the lower side, passes the start and ends at
    // 9, which is (11, 2). The dashes of 4 and gaps of 2 fit the sides of 12 and 6 without
    // stretching: half a dash lies on each side of a corner, so the upper side is 2 + 2 + 4 + 2 +
    // 2. The last two width points in the middle are so close that the width jumps from 2 to 8 at
    // x = 8.
    const Case cases[] = {
        {"fill",
         {shape({rect(), part("shape_fill")})},
         "................\n"
         "................\n"
         "..############..\n"
         "..############..\n"
         "..############..\n"
         "..############..\n"
         "..############..\n"
         "..############..\n"
         "................\n"
         "................\n"},
        {"trim over the start",
         {shape({rect(), part("shape_trim start=0.75 end=0.25"), part("shape_stroke width=2")})},
         "................\n"
         ".##########.....\n"
         ".##########.....\n"
         ".##.............\n"
         ".##.............\n"
         ".##.............\n"
         ".##.............\n"
         ".####...........\n"
         ".####...........\n"
         "................\n"},
        // A dash goes around each corner in one piece, however long the sides are.
        {"dashes over corners", stroked("width=2", {dash("fit=segment", {"4", "2"})}),
         "................\n"
         ".###..####..###.\n"
         ".###..####..###.\n"
         ".##..........##.\n"
         "................\n"
         "................\n"
         ".##..........##.\n"
         ".###..####..###.\n"
         ".###..####..###.\n"
         "................\n"},
        {"inside", stroked("width=1 align=inside"),
         "................\n"
         "................\n"
         "..############..\n"
         "..#..........#..\n"
         "..#..........#..\n"
         "..#..........#..\n"
         "..#..........#..\n"
         "..############..\n"
         "................\n"
         "................\n"},
        {"sides", stroked("sides=true align=outside width.top=2 width.right=1 width.bottom=0 width.left=2"),
         "###############.\n"
         "###############.\n"
         "##............#.\n"
         "##............#.\n"
         "##............#.\n"
         "##............#.\n"
         "##............#.\n"
         "##............#.\n"
         "................\n"
         "................\n"},
        {"clips",
         {part("shape_clip", {part("shape_rect center.x=8 center.y=5 width=8 height=6")}),
          part("shape_clip inverse=true", {part("shape_rect center.x=8 center.y=5 width=4 height=2")}),
          shape({rect(), part("shape_fill")})},
         "................\n"
         "................\n"
         "....########....\n"
         "....########....\n"
         "....##....##....\n"
         "....##....##....\n"
         "....########....\n"
         "....########....\n"
         "................\n"
         "................\n"},
        // The blur shows on only one side of the border.
        {"feather outside",
         {shape({part("shape_rect center.x=8 width=8 height=100"),
                 part("shape_fill", {part("shape_feather sigma=1 side=outside")})})},
         "..++........++..\n"
         "..++........++..\n"
         "..++........++..\n"
         "..++........++..\n"
         "..++........++..\n"
         "..++........++..\n"
         "..++........++..\n"
         "..++........++..\n"
         "..++........++..\n"
         "..++........++..\n"},
        {"feather inside",
         {shape({part("shape_rect center.x=8 width=8 height=100"),
                 part("shape_fill", {part("shape_feather sigma=1 side=inside")})})},
         "....++####++....\n"
         "....++####++....\n"
         "....++####++....\n"
         "....++####++....\n"
         "....++####++....\n"
         "....++####++....\n"
         "....++####++....\n"
         "....++####++....\n"
         "....++####++....\n"
         "....++####++....\n"},
        {"erased",
         {shape({rect(), part("shape_fill")}), part("shape_freehand tool=erase width=2 path=-5,5;25,5")},
         "................\n"
         "................\n"
         "..############..\n"
         "..############..\n"
         "................\n"
         "................\n"
         "..############..\n"
         "..############..\n"
         "................\n"
         "................\n"},
        {"width points",
         {shape({part("shape_bezier path=0,5;16,5"),
                 part("shape_stroke width=2",
                      {part("shape_width position=0 factor=1"), part("shape_width position=0.5 factor=1"),
                       part("shape_width position=0.500001 factor=4"),
                       part("shape_width position=1 factor=4")})})},
         "................\n"
         "........########\n"
         "........########\n"
         "........########\n"
         "################\n"
         "################\n"
         "........########\n"
         "........########\n"
         "........########\n"
         "................\n"},
    };
    // A failure doesn't stop the loop, so one run reports all pictures that differ.
    for (const Case& c : cases) EXPECT_EQ(picture(c.parts), c.expected) << c.name;
}

// The order of groups decides what a paint affects.
std::string kinds(const DrawList& list) {
    std::string text;
    for (const DrawItem& item : list) {
        // Each word ends with a space, and so do the expected texts. Clips show whether they are
        // inverse, since that is how the two sides of an outline are told apart. Kinds of items
        // that shapes shouldn't produce here appear as a question mark instead of being left out.
        text += match(
            item, [](const PushOpacity&) { return "opacity "; }, [](const PushBlend&) { return "blend "; },
            [](const PushClip& clip) { return clip.inverse ? "inverse " : "clip "; },
            [](const PushBlur&) { return "blur "; }, [](const Pop&) { return "pop "; },
            [](const std::shared_ptr<const ShapeItem>& shape) { return shape->stroke ? "stroke " : "fill "; },
            [](const auto&) { return "? "; });
    }
    return text;
}

TEST(DrawShape, Groups) {
    PartResources photo;
    // The 16 bytes are 2 by 2 pixels with four bytes each.
    photo.pictures["p"] = {std::make_shared<const std::vector<uint8_t>>(16), 2, 2};
    // Groups are listed from the outside in. For the feathered fill, the inverse clip is outside
    // the blur, so the border stays sharp, while the clip to the pattern's image is inside and
    // gets blurred too. For the stroke that is aligned outside, the inverse clip is inside the
    // blur, since it belongs to the stroke's own form. A feather without a sigma only clips. A
    // fill whose path is trimmed to nothing leaves no groups behind, and the first of the repeated
    // copies needs no group, as its opacity is still 1.
    const struct {
        Parts parts;
        std::string expected;
    } cases[] = {
        {{shape({rect(), part("shape_fill")})}, "fill "},
        {{shape({rect(), part("shape_stroke")})}, "stroke "},
        {{shape({rect(), part("shape_fill blend=add opacity=0.5",
                              {part("shape_feather sigma=2 side=outside"),
                               part("shape_pattern image=p mode=fit outside=transparent")})})},
         "blend opacity inverse blur clip fill pop pop pop pop pop "},
        {{shape({rect(), part("shape_stroke", {part("shape_feather side=inside")})})}, "clip fill pop "},
        {{shape({rect(), part("shape_trim end=0"),
                 part("shape_fill opacity=0.5", {part("shape_pattern image=p mode=fit")})})},
         ""},
        {{shape({rect(), part("shape_stroke align=outside", {part("shape_feather sigma=1")})})},
         "blur inverse stroke pop pop "},
        {{shape({rect(), part("shape_repeat copies=2 end_opacity=0.5"), part("shape_fill")})},
         "fill opacity fill pop "},
        {{part("shape_group opacity=0.5",
               {part("shape_clip", {rect()}), part("shape_clip inverse=true", {rect()}),
                shape({rect(), part("shape_fill")})})},
         "opacity clip inverse fill pop pop pop "},
        {{part("shape_freehand tool=clone image=p path=1,1")}, "clip fill pop "},
        {{part("shape_freehand tool=erase opacity=0.5")}, "blend opacity stroke pop pop "},
    };
    for (const auto& c : cases)
        EXPECT_EQ(kinds(shape_parts_to_draw_list(photo, c.parts).value()), c.expected);
}

TEST(DrawShape, Sources) {
    // Everything but the geometry keeps its default, so there is no transform and no reversal.
    const auto path = [](auto geometry) { return build_shape_source_path({std::move(geometry)}); };
    const auto box = [&](auto geometry) { return bounding_box(path(std::move(geometry)).value()); };
    // Radii that are too large all shrink together; if corners are smoothed, each shrinks by its own size.
    const Path rect = path(source::Rect{{50, 25}, 100, 50, {40, 40, 40, 40}}).value();
    // Two radii of 40 need 80 on a side of 50, so all are multiplied by 50 / 80 and become 25. The
    // outline starts where the first corner ends on the upper side.
    EXPECT_EQ(rect.points[0], (Point{25, 0}));
    // The smoothing is too small to change the form, but isn't zero, so it selects the way
    // smoothed corners are built.
    const Path smooth = path(source::Rect{{50, 50}, 100, 100, {80, 40, 0, 0}, 1e-12}).value();
    // The radii 80 and 40 share a side of 100, so they become 66.7 and 33.3. The two corners then
    // meet at x = 66.7, which is why the first two points have the same position.
    EXPECT_NEAR(smooth.points[0].x, 100 * 80.0 / 120, 1e-9);
    EXPECT_NEAR(smooth.points[1].x, 100 * 80.0 / 120, 1e-9);

    const Path polygon = path(source::Polygon{{0, 0}, 3, 10}).value();
    // The first corner points straight up, as y grows downwards.
    EXPECT_LT(distance(polygon.points[0], {0, -10}), 1e-12);
    // The area is positive for shapes in their normal direction. The reversed rectangle below
    // relies on the same sign.
    EXPECT_GT(signed_area(polygon), 0);
    // The fourth value is an inner radius, which makes a star: five outer and five inner corners.
    EXPECT_EQ(path(source::Polygon{{0, 0}, 5, 10, 4}).value().points.size(), 10);

    // Both radii are 10 and the angles, in degrees, begin at 0. `inner` is the size of the hole as
    // a fraction of the radii.
    const auto arc = [&](double sweep, double inner) {
        return path(source::Ellipse{{0, 0}, {10, 10}, 0, sweep, inner}).value();
    };
    // So close to a full turn, the arc counts as a whole ring and has two separate outlines.
    EXPECT_EQ(std::ranges::count(arc(359.9999, 0.5).verbs, Verb::Close), 2);
    // The ring has an area of (100 - 25) * pi, negative here because the sweep is. The tolerance
    // is for the curves, which only come close to a circle.
    EXPECT_NEAR(signed_area(arc(-360, 0.5)), -75 * std::numbers::pi, 0.1);
    // Slightly further from a full turn, it is still an open arc with a single outline: a start,
    // eight pieces along the outside, a connection, eight pieces back along the inside and a
    // close.
    EXPECT_EQ(arc(359.999, 0.5).verbs.size(), 1 + 8 + 1 + 8 + 1);
    // Without a hole this is a quarter of a disc, 100 * pi / 4.
    EXPECT_NEAR(signed_area(arc(90, 0)), 25 * std::numbers::pi, 0.01);
    // Compared exactly, since the arc starts at (10, 0) and doesn't go beyond it.
    EXPECT_EQ(bounding_box(arc(90, 0)).max.x, 10);
    EXPECT_TRUE(arc(0, 0.5).empty());
    // A width of zero is allowed and keeps the height, while a negative width is an error, as
    // shown below.
    EXPECT_EQ(box(source::Rect{{0, 0}, 0, 10}).height(), 10);

    PathSource reversed{source::Rect{{0, 0}, 4, 4}, Affine::scale(2, 1), true};
    // The area of 16 is doubled by the transform, and the reversal makes it negative.
    EXPECT_EQ(signed_area(build_shape_source_path(reversed).value()), -32);

    // Several values are just past a limit, such as a sweep of 361 or 4097 corners. A rectangle
    // with smoothing has a message of its own. The last rectangle has a valid size, and fails only
    // because its coordinates are too large.
    const std::pair<PathSource, const char*> errors[] = {
        {{source::Rect{{0, 0}, -1, 4}}, "사각형 크기 또는 모서리"},
        {{source::Rect{{0, 0}, 1, 4, {infinity}}}, "사각형 크기 또는 모서리"},
        {{source::Rect{{0, 0}, 1, 4, {}, 1.5}}, "사각형 크기, 모서리 또는 스무딩"},
        {{source::Ellipse{{0, 0}, {-1, 4}}}, "타원 반지름"},
        {{source::Ellipse{{0, 0}, {1, 4}, 0, 361}}, "호의 반지름, 각도 또는 안쪽 비율"},
        {{source::Polygon{{0, 0}, 4097, 4}}, "다각형의 꼭짓점 수 또는 반지름"},
        {{source::Polygon{{0, 0}, 2, 4}}, "다각형의 꼭짓점 수 또는 반지름"},
        {{PathValue{false, {{{0, 0}, {infinity, 0}, {}}, {}}}}, "베지어 정점 수 또는 핸들"},
        {{source::Rect{{1e8, 0}, 4, 4}}, "경로 좌표 또는 원소 수 초과"},
    };
    for (const auto& [source, error] : errors)
        EXPECT_EQ(fmt_shape_part_error(build_shape_source_path(source).error()),
                  std::string("도형 입력 오류: ") + error);
}

// The sheet has every kind of part, and everything on it shows something.
TEST(DrawShape, Sheet) {
    std::set<std::string_view> seen;
    // The lambda receives itself in order to visit the children. Its return type must be written
    // out, since it can't be deduced while the lambda calls itself.
    const auto note = [&](const auto& self, const PartNode& node) -> void {
        seen.insert(std::ranges::find(build_shape_part_kinds(), node.kind, &PartKindDef::name)->name);
        for (const PartNode& child : node.children) self(self, child);
    };
    for (const sheet::Section& section : sheet::all_sections()) {
        for (const sheet::Cell& cell : section.cells) {
            // Names the cell in each failure below, also in those from `draw`.
            SCOPED_TRACE(section.name + ": " + cell.name);
            for (const PartNode& node : cell.parts) note(note, node);
            // Moves the origin of the cell's parts to the middle of the picture, which is 100 by
            // 100 pixels.
            const Parts centred{part("shape_group position.x=50 position.y=50", cell.parts)};
            const auto list = shape_parts_to_draw_list(sheet::resources(), centred);
            // Ends the test on an error, because the list is used right after this.
            ASSERT_TRUE(list) << fmt_shape_part_error(list.error());
            const std::vector<uint8_t> pixels = draw(*list, 100, 100);
            // Counts bytes, not pixels: an opaque black pixel adds one and an opaque white one
            // adds four. More than 300 bytes thus means at least 76 pixels.
            const auto covered = std::ranges::count_if(pixels, [](uint8_t byte) { return byte > 100; });
            EXPECT_GT(covered, 300);
        }
    }
    // The set holds each name once, so equal sizes mean that no kind is absent from the sheet.
    EXPECT_EQ(seen.size(), build_shape_part_kinds().size());
}

}  // namespace
}  // namespace stage
