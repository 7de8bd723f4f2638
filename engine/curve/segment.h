// Goes through the lines and curves of a path one by one, each with its start point.
#pragma once

#include "curve/path.h"

namespace stage {

struct PathSegment {
    Verb verb = Verb::Line;  // Line, Quad or Cubic
    Point p[4];              // start, control points, end

    Point start() const { return p[0]; }
    Point end() const { return p[verb_points(verb)]; }
};

// for (const PathSegment& segment : segments(path)) visits every line and curve. A Close gives the line back
// to the start of the subpath, unless the path is there already. Copies nothing and allocates nothing.
class SegmentRange {
  public:
    struct End {};
    class Iterator {
      public:
        explicit Iterator(PathView path)
            : verb_(path.verbs.data()), end_(verb_ + path.verbs.size()), point_(path.points.data()) {
            advance();
        }
        const PathSegment& operator*() const { return segment_; }
        const PathSegment* operator->() const { return &segment_; }
        Iterator& operator++() { return advance(), *this; }
        bool operator==(End) const { return done_; }

      private:
        void advance();

        const Verb* verb_;
        const Verb* end_;
        const Point* point_;
        PathSegment segment_;
        Point start_, current_;
        bool done_ = false;
    };

    explicit SegmentRange(PathView path) : path_(path) {}
    Iterator begin() const { return Iterator(path_); }
    End end() const { return {}; }

  private:
    PathView path_;
};
inline SegmentRange segments(PathView path) {
    return SegmentRange(path);
}
SegmentRange segments(Path&& path) = delete;  // it would be destroyed before the first segment

// Adds a Line, Quad or Cubic that starts at the path's current point.
void append_segment(Path& path, const PathSegment& segment);

PathSegment line_segment(Point from, Point to);
// The same curve as a cubic. The control points of a line are at its ends.
PathSegment to_cubic(const PathSegment& segment);

Point evaluate(const PathSegment& segment, double t);
// The derivative with respect to t.
Point derivative(const PathSegment& segment, double t);
// The unit tangent at t. If the curve's speed is 0 there, the direction to the next different control point,
// else along the chord. It is 0 only if the whole segment is a single point.
Point segment_tangent(const PathSegment& segment, double t);
// The piece from t0 to t1, which is reversed if t0 > t1.
PathSegment sub_segment(const PathSegment& segment, double t0, double t1);
PathSegment reverse_segment(const PathSegment& segment);

inline void SegmentRange::Iterator::advance() {
    for (; verb_ != end_; ++verb_) {
        const Verb verb = *verb_;
        if (verb == Verb::Move) {
            start_ = current_ = *point_++;
        } else if (verb != Verb::Close) {
            const int count = verb_points(verb);
            segment_.verb = verb;
            segment_.p[0] = current_;
            for (int i = 0; i < count; ++i) segment_.p[i + 1] = point_[i];
            point_ += count;
            current_ = point_[-1];
            ++verb_;
            return;
        } else if (current_ != start_) {
            segment_.verb = Verb::Line;
            segment_.p[0] = current_;
            segment_.p[1] = current_ = start_;
            ++verb_;
            return;
        }
    }
    done_ = true;
}

}  // namespace stage
