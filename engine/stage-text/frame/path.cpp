// Places text along a path.
#include <algorithm>
#include <cmath>

#include "stage-text/check/ranges.h"
#include "stage-text/frame/frame.h"

namespace stage {
namespace {

constexpr double accuracy = 0.01;  // pixels

// Finds points on a path by their distance from its start.
class PathWay {
  public:
    explicit PathWay(const PathValue& path) : closed_(path.closed) {
        const size_t count = path.points.size();
        // Four points make three curves on an open path and four on a closed one, whose last curve
        // leads back to the first point.
        for (size_t i = 0; i + 1 < count + path.closed; ++i) {
            const PathPoint &from = path.points[i], &to = path.points[(i + 1) % count];
            const PathSegment curve{Verb::Cubic,
                                    {from.pos, from.pos + from.handle_out, to.pos + to.handle_in, to.pos}};
            segments_.emplace_back(curve, accuracy);
            length_ += segments_.back().length();
            ends_.push_back(length_);
        }
    }

    double length() const { return length_; }

    // Beyond its ends, an open path continues straight on and a closed one starts over.
    std::pair<Point, Point> place_and_direction(double at) const {
        // On a closed path of length 100, -30 becomes 70. The length must not be 0, which
        // place_on_path checks beforehand.
        if (closed_) at -= std::floor(at / length_) * length_;
        const double inside = std::clamp(at, 0.0, length_);
        // Finds the first curve that ends at or after the distance. With ends at 40 and 100, a
        // distance of 50 is 10 into the second curve.
        const size_t index =
            std::min(size_t(std::ranges::lower_bound(ends_, inside) - ends_.begin()), ends_.size() - 1);
        const MeasuredSegment& segment = segments_[index];
        const double t = segment.parameter_at(inside - (ends_[index] - segment.length()));
        const Point direction = segment_tangent(segment.segment(), t);
        return {evaluate(segment.segment(), t) + direction * (at - inside), direction};
    }

  private:
    std::vector<MeasuredSegment> segments_;
    std::vector<double> ends_;
    double length_ = 0;
    bool closed_;
};

}  // namespace

Result<std::vector<PathPlace>, TextError> place_on_path(const TextPathSpec& path,
                                                        const TextBlockLayout& block) {
    if (block.lines.size() != 1)
        return fail(TextError{TextError::Kind::Layout, "경로 글자가 한 줄로 배치되지 않았다"});
    const PathWay way(path.path);
    const double length = way.length() * (path.trim_end - path.trim_start);
    // Also rejects a trimmed range that ends before it starts.
    if (!(length > 0)) return invalid_text("글자를 놓을 경로의 길이가 0이다");

    const BlockLine& line = block.lines.front();
    const double room = length - path.first_margin - path.last_margin;
    // On a path of 200 trimmed to 0.25 and 0.75, a centred line of 40 without margins or offset
    // starts at 50 + 30 = 80. Subtracting line.x cancels the position already contained in the
    // boxes.
    const double start = way.length() * path.trim_start + path.first_margin + path.offset * length +
                         line.align * (room - line.width) - line.x;
    std::vector<PathPlace> places;
    for (const CharPlacement& placement : block.placements) {
        // Characters are anchored at the middle of their width, so they turn evenly about the
        // path.
        const double x = placement.box.centre().x;
        const auto [place, direction] = way.place_and_direction(start + x);
        // The first part moves the character's anchor on the baseline to the path; the second is
        // its angle in radians.
        places.push_back({place - Point{x, placement.baseline}, std::atan2(direction.y, direction.x)});
    }
    return places;
}

}  // namespace stage
