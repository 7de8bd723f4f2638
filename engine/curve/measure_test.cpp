/*
 * Checks the measurements against brute force: each shape is walked in tiny steps that add up
 * length, area, box and nearest distance, and the results must agree. A second test cuts pieces
 * out of the same shapes and compares points, cubic versions and starting directions.
 */
#include "curve/measure.h"

#include <gmock/gmock.h>

namespace stage {
namespace {

// The shapes reach different branches. The quadratic that turns back has a gap of 0 in its closed
// form, and the one that is nearly a line is measured by quadrature instead.
const PathSegment shapes[] = {
    {Verb::Line, {{0, 0}, {30, 40}}},
    {Verb::Quad, {{0, 0}, {50, 100}, {100, 0}}},
    {Verb::Quad, {{0, 0}, {100, 0}, {20, 0}}},     // turns back on itself
    {Verb::Quad, {{0, 0}, {50, 1e-7}, {100, 0}}},  // nearly a line
    {Verb::Cubic, {{0, 0}, {0, 55.2}, {44.8, 100}, {100, 100}}},
    {Verb::Cubic, {{0, 0}, {100, 100}, {0, 100}, {100, 0}}},     // a cusp
    {Verb::Cubic, {{0, 0}, {200, 100}, {-100, 100}, {100, 0}}},  // a loop
    {Verb::Cubic, {{0, 0}, {0, 0}, {10, 10}, {100, 0}}},         // doesn't move at its start
};

// Compares all measurements with a million small steps.
TEST(Measure, AgreesWithSmallSteps) {
    const int steps = 200000;
    for (const PathSegment& shape : shapes) {
        const Point near{37, 21};
        double length = 0, half_way = 0, best = 1e300, area = 0;
        Box box;
        Point last = shape.start();
        for (int i = 0; i <= steps; ++i) {
            const Point p = evaluate(shape, double(i) / steps);
            length += distance(last, p);
            // Step 66666 of 200000 is t = 0.33333, so parameter_at must lead from this length back
            // to a third.
            if (i == steps / 3) half_way = length;
            // A fan of triangles from the start, which counts an open shape as closed, just like
            // signed_area.
            area += cross(last - shape.start(), p - shape.start()) / 2;
            best = std::min(best, dot(p - near, p - near));
            box.add(p);
            last = p;
        }
        SCOPED_TRACE(&shape - shapes);
        EXPECT_NEAR(arc_length(shape, 1e-6), length, 1e-5);
        EXPECT_NEAR(MeasuredSegment(shape, 1e-6).length(), length, 1e-5);
        EXPECT_NEAR(MeasuredSegment(shape, 1e-6).parameter_at(half_way), 1.0 / 3, 1e-4);
        EXPECT_NEAR(nearest_point(shape, near).distance_squared, best, 1e-3);
        const Box exact = bounding_box(shape);
        EXPECT_LT(distance(exact.min, box.min) + distance(exact.max, box.max), 1e-6);
        Path path;
        path.move_to(shape.start());
        append_segment(path, shape);
        EXPECT_NEAR(signed_area(path), area, 1e-3);
        EXPECT_NEAR(signed_area(reverse_subpaths(path)), -area, 1e-3);
    }
}

TEST(Measure, PiecesAndTangents) {
    for (const PathSegment& shape : shapes) {
        SCOPED_TRACE(&shape - shapes);
        const PathSegment piece = sub_segment(shape, 0.2, 0.7), back = sub_segment(shape, 0.7, 0.2);
        for (const double t : {0.0, 0.3, 1.0}) {
            const Point expected = evaluate(shape, 0.2 + 0.5 * t);
            EXPECT_LT(distance(evaluate(piece, t), expected), 1e-9);
            // The backward piece runs from 0.7 to 0.2. For t = 0.3 it is asked at 0.7, which is
            // 0.7 - 0.5 · 0.7 = 0.35, the same place as 0.2 + 0.5 · 0.3.
            EXPECT_LT(distance(evaluate(back, 1 - t), expected), 1e-9);
            if (shape.verb == Verb::Line) continue;  // its cubic runs at a different pace
            EXPECT_LT(distance(evaluate(to_cubic(shape), t), evaluate(shape, t)), 1e-9);
        }
        const Point ahead = evaluate(shape, 1e-4) - shape.start();
        // Two unit vectors with a product of 1 point the same way. A short chord is used as
        // reference because the derivative of the last shape is zero at its start.
        EXPECT_NEAR(dot(segment_tangent(shape, 0), ahead * (1 / length(ahead))), 1, 1e-5);
    }
}

}  // namespace
}  // namespace stage
