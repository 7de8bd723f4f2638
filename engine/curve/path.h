// A path of lines and Bézier curves, and how paths are filled and stroked.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <span>
#include <vector>

#include "curve/affine.h"

namespace stage {

enum class Verb : uint8_t { Move, Line, Quad, Cubic, Close };

// How many points each verb adds.
constexpr int verb_points(Verb verb) {
    constexpr int points[] = {1, 1, 2, 3, 0};
    return points[int(verb)];
}

struct PathView;

// Every subpath begins with a Move. After a Close the current point is the start of the subpath again.
struct Path {
    std::vector<Verb> verbs;
    std::vector<Point> points;

    bool operator==(const Path&) const = default;
    bool empty() const { return verbs.empty(); }

    void move_to(Point p) { add(Verb::Move, {p}); }
    void line_to(Point p) { add(Verb::Line, {p}); }
    void quad_to(Point c, Point p) { add(Verb::Quad, {c, p}); }
    void cubic_to(Point c1, Point c2, Point p) { add(Verb::Cubic, {c1, c2, p}); }
    void close() { verbs.push_back(Verb::Close); }
    void append(const Path& other);
    void append(PathView other);
    void transform(const Affine& by);

  private:
    void add(Verb verb, std::initializer_list<Point> more) {
        verbs.push_back(verb);
        points.insert(points.end(), more);
    }
};

// A path, or part of one, that belongs to somebody else. Functions that only read a path take this.
struct PathView {
    std::span<const Verb> verbs;
    std::span<const Point> points;

    PathView() = default;
    PathView(std::span<const Verb> v, std::span<const Point> p) : verbs(v), points(p) {}
    PathView(const Path& path) : verbs(path.verbs), points(path.points) {}
    bool empty() const { return verbs.empty(); }
    bool closed() const { return !verbs.empty() && verbs.back() == Verb::Close; }
};

// Returns one view for each Move. Segments that follow a Close without a new Move stay in the same subpath.
std::vector<PathView> split_subpaths(PathView path);
std::vector<PathView> split_subpaths(Path&& path) = delete;  // the views would outlive it
// The same subpaths in the same order, each in the opposite direction.
Path reverse_subpaths(PathView path);

enum class FillRule : uint8_t { NonZero, EvenOdd, Positive };
enum class Join : uint8_t { Bevel, Miter, Round };
enum class Cap : uint8_t { Butt, Square, Round };

struct StrokeStyle {
    std::vector<double> dashes = {};  // lengths of dashes and gaps in turn; empty: a solid line
    double width = 1;
    double miter_limit = 4;
    double dash_offset = 0;
    Join join = Join::Miter;
    Cap cap = Cap::Butt;  // at both ends

    bool operator==(const StrokeStyle&) const = default;
};

}  // namespace stage
