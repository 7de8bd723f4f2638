/*
 * Dashes an open and a closed path with sides of length 10 and compares the results as text, then
 * measures dashes along curves. The text holds rounded coordinates, which hides small measuring
 * errors and the tiny length of dots, so the expected dashes can be worked out by hand.
 */
#include "curve/stroke/dash.h"

#include <gmock/gmock.h>

#include "curve/measure.h"

namespace stage {
namespace {

// Writes each dash as "x0,y0 x1,y1 …".
std::string text(const Path& path) {
    std::string out;
    for (const PathView& dash : split_subpaths(path)) {
        if (!out.empty()) out += " | ";
        for (const Point& p : dash.points) {
            if (out.size() && out.back() != ' ') out += ' ';
            // Rounded rather than cut off, so that 3.9999999 gives 4 and not 3.
            out += std::to_string(int(std::lround(p.x))) + "," + std::to_string(int(std::lround(p.y)));
        }
        if (dash.closed()) out += " closed";
    }
    return out;
}

TEST(Dash, RunsOnOverCorners) {
    Path open, closed;
    open.move_to({0, 0});
    open.line_to({10, 0});
    open.line_to({10, 10});
    closed = open;
    closed.line_to({0, 10});
    // The side from (0, 10) back to the start is implied by the Close and is dashed as well, so
    // the pattern runs over a length of 40.
    closed.close();
    // In the case over the start, the offset 5 puts the first dash at -5 to 5, of which 0 to 5
    // remains. The last one covers 35 to 40, and the two become one dash. With offset 15 the start
    // falls into a gap and nothing is joined.
    const struct {
        const char* name;
        const Path& path;
        std::vector<double> dashes;
        double offset;
        const char* expected;
    } cases[] = {
        {"corner", open, {4, 4}, 0, "0,0 4,0 | 8,0 10,0 10,2 | 10,6 10,10"},
        {"offset", open, {4, 4}, 2, "0,0 2,0 | 6,0 10,0 | 10,4 10,8"},
        {"offset below 0", open, {4, 4}, -6, "0,0 2,0 | 6,0 10,0 | 10,4 10,8"},
        {"odd number", open, {6}, 0, "0,0 6,0 | 10,2 10,8"},
        {"closed, over its start", closed, {10, 10}, 5, "10,5 10,10 5,10 | 0,5 0,0 5,0"},
        {"closed, start in a gap", closed, {10, 10}, 15, "5,0 10,0 10,5 | 5,10 0,10 0,5"},
        {"longer than the path", closed, {100, 1}, 0, "0,0 10,0 10,10 0,10 closed"},
        {"dots", open, {0, 10}, 0, "0,0 0,0 | 10,0 10,0"},
        {"no length", open, {0, 0}, 0, "0,0 10,0 10,10"},
    };
    for (const auto& c : cases) EXPECT_EQ(text(dash_path(c.path, c.dashes, c.offset)), c.expected) << c.name;
}

TEST(Dash, MeasuresAlongCurves) {
    Path path;
    path.move_to({0, 0});
    path.cubic_to({0, 300}, {20, -200}, {100, 100});
    // A second curve, so that the pattern also has to run on from one curve to the next.
    path.quad_to({150, 250}, {300, 0});
    const double length = arc_length(path, 1e-9);
    const Path dashes = dash_path(path, std::vector{7.0, 3.0}, 0);
    const auto pieces = split_subpaths(dashes);
    // A dash begins every 7 + 3 = 10 units from 0 on. A length of 95 would give ten, the last one
    // from 90 to 95.
    EXPECT_EQ(pieces.size(), size_t(std::ceil(length / 10)));
    // Leaves out the last dash, which the end of the path may cut short.
    for (size_t i = 0; i + 1 < pieces.size(); ++i) EXPECT_NEAR(arc_length(pieces[i], 1e-9), 7, 1e-5);
}

}  // namespace
}  // namespace stage
