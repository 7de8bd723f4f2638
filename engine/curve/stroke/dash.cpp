/*
 * Cuts each subpath into open stretches that follow a pattern of dashes and gaps. dash_path makes
 * the pattern even and turns the offset into a phase within one period; dash_subpath walks along
 * the pattern and has a Cutter copy out the parts of the segments under each dash. Where a pattern
 * is unusable or too fine, or one dash covers everything, the path or subpath goes out whole.
 */
#include "curve/stroke/dash.h"

#include <algorithm>
#include <numeric>

#include "curve/measure.h"

namespace stage {

namespace {

constexpr double dash_accuracy = 1e-6;
// The length given to dashes without one, so that their caps know which way the path runs.
constexpr double dot_length = 1e-6;
// Finer patterns look like a solid line, and their sums would stop growing.
constexpr double max_lengths = 1e6;

// Cuts stretches out of a subpath, one after another.
class Cutter {
  public:
    // Gives each segment its place along the subpath, so that lengths run on over corners and
    // along the implied closing line.
    explicit Cutter(PathView subpath) {
        for (const PathSegment& segment : segments(subpath)) {
            MeasuredSegment measured(segment, dash_accuracy);
            // Written so that a length that is not a number is skipped as well.
            if (!(measured.length() > 0)) continue;
            const double begin = length_;
            length_ += measured.length();
            pieces_.push_back({std::move(measured), begin, length_});
        }
    }

    double length() const { return length_; }

    // Appends the stretch as an open subpath.
    void cut(double from, double to, Path& out) {
        while (pieces_[at_].end <= from && at_ + 1 < pieces_.size()) ++at_;
        // A stretch without length would otherwise give t0 == t1 and add nothing.
        if (from == to) return add_dot(pieces_[at_], from, out);
        for (bool first = true;; ++at_) {
            const Piece& piece = pieces_[at_];
            // Parameters are looked up only where the stretch begins or ends inside the piece. On
            // two lines of length 10, the stretch from 8 to 12 takes 0.8 to 1 of the first and 0
            // to 0.2 of the second.
            const double t0 = from <= piece.begin ? 0 : piece.measured.parameter_at(from - piece.begin);
            const double t1 = to >= piece.end ? 1 : piece.measured.parameter_at(to - piece.begin);
            if (t1 > t0) {
                const PathSegment part = sub_segment(piece.measured.segment(), t0, t1);
                if (first) out.move_to(part.start());
                append_segment(out, part);
                first = false;
            }
            // at_ stays on this piece, as the next stretch may begin in it too.
            if (to <= piece.end || at_ + 1 == pieces_.size()) return;
        }
    }

  private:
    struct Piece {
        MeasuredSegment measured;
        double begin, end;  // positions along the subpath
    };

    static void add_dot(const Piece& piece, double where, Path& out) {
        const PathSegment& segment = piece.measured.segment();
        const double t = piece.measured.parameter_at(where - piece.begin);
        const Point middle = evaluate(segment, t), half = segment_tangent(segment, t) * (dot_length / 2);
        out.move_to(middle - half);
        out.line_to(middle + half);
    }

    std::vector<Piece> pieces_;
    // The piece that the last cut ended in. It only moves forward, so stretches must be cut in
    // rising order.
    size_t at_ = 0;
    double length_ = 0;
};

// Moves the first dash to the end of the last one. The first dash has `verbs` verbs and `points` points from
// the given places on.
void join_first_to_last(Path& path, size_t verb, size_t point, size_t verbs, size_t points) {
    const auto verb_at = path.verbs.begin() + ptrdiff_t(verb);
    const auto point_at = path.points.begin() + ptrdiff_t(point);
    std::rotate(verb_at, verb_at + ptrdiff_t(verbs), path.verbs.end());
    std::rotate(point_at, point_at + ptrdiff_t(points), path.points.end());
    // After the rotation the first dash stands last. Its Move and start point go, because the dash
    // before it already ends there: 0,5 0,0 and 0,0 5,0 become 0,5 0,0 5,0.
    path.verbs.erase(path.verbs.end() - ptrdiff_t(verbs));
    path.points.erase(path.points.end() - ptrdiff_t(points));
}

void dash_subpath(PathView subpath, std::span<const double> lengths, double period, double phase, Path& out) {
    Cutter cutter(subpath);
    const double length = cutter.length();
    // The product estimates the steps of the loop below: length 20 with the pattern 4, 4 gives 20
    // / 8 * 2 = 5. A length of 0 must leave here, since the Cutter then has no pieces to cut.
    if (length == 0 || !(length / period * double(lengths.size()) < max_lengths)) return out.append(subpath);

    const size_t verb = out.verbs.size(), point = out.points.size();
    size_t first_verbs = 0, first_points = 0;
    // The pattern starts up to one period before the subpath.
    double begin = -phase;
    for (size_t i = 0; begin < length; i = (i + 1) % lengths.size()) {
        const double end = begin + lengths[i];
        // Even places are dashes. One that ends before the start, or right on it, is skipped,
        // except for a dot that lies exactly at 0.
        const bool dash = i % 2 == 0 && (end > 0 || begin == 0);
        // Cutting would open a closed subpath and give it caps where it has none.
        if (dash && begin <= 0 && end >= length) return out.append(subpath);
        if (dash) {
            cutter.cut(std::max(begin, 0.0), std::min(end, length), out);
            // Remembers how much the dash at the start added, in case another one reaches the end
            // and has to run on into it.
            if (begin <= 0 && subpath.closed()) {
                first_verbs = out.verbs.size() - verb;
                first_points = out.points.size() - point;
            }
            if (end >= length && first_verbs > 0)
                join_first_to_last(out, verb, point, first_verbs, first_points);
        }
        begin = end;
    }
}

}  // namespace

Path dash_path(PathView path, std::span<const double> dashes, double offset) {
    std::vector<double> lengths(dashes.begin(), dashes.end());
    // A single 6 becomes 6, 6, so that even places stay dashes in each round.
    if (lengths.size() % 2) lengths.insert(lengths.end(), dashes.begin(), dashes.end());
    const double period = std::accumulate(lengths.begin(), lengths.end(), 0.0);
    Path out;
    // Also catches values that are not numbers. With a period of 0 the walk along the pattern
    // would never move on.
    if (!(period > 0 && std::isfinite(period) && std::isfinite(offset))) {
        out.append(path);
        return out;
    }
    double phase = std::fmod(offset, period);
    // fmod keeps the sign of the offset: -6 with a period of 8 stays -6 and becomes 2 here.
    if (phase < 0) phase += period;
    for (const PathView& subpath : split_subpaths(path)) dash_subpath(subpath, lengths, period, phase, out);
    return out;
}

}  // namespace stage
