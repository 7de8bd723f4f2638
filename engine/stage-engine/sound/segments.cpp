/*
 * Carries pieces of document time through a layer's time mapping to times of its source.
 * map_segment_through_layer cuts a parent piece to the visible part of the layer, splits it at
 * keys and approximates curves with short straight pieces. unroll_loops then turns looped pieces
 * into plain ones, which can serve as parents for the layers of a nested artboard. Both add their
 * results through push_time_segment, which checks them and drops what can't be heard.
 */
#include "stage-engine/sound/segments.h"

#include <algorithm>
#include <cmath>

namespace stage {
namespace {

constexpr size_t max_segments = 1'000'000;
constexpr double pieces_per_second = 1000;  // for a curve

double to_sample(double seconds) {
    return std::round(seconds * double(sample_rate));
}

// Maps one time axis to another along a straight line.
struct TimeLine {
    double from, to;  // on the first axis
    double start, length;

    // With from 2, to 6, start 10 and length 2, the time 3 gives 10.5. The first axis may run
    // backwards, but from and to must differ.
    double at(double x) const { return start + (x - from) / (to - from) * length; }
};
double length_of(const TimeSegment& segment) {
    return std::max(segment.doc_end - segment.doc_start, 0.0);
}

// The times at which the speed of the source may change: both ends, and the keys between them.
std::vector<double> break_points(const CheckedChannel* remap, double first, double last) {
    std::vector<double> points = {first};
    if (remap) {
        // The strict comparisons keep a key at either end from being added twice. Keys at 0, 1, 2
        // and 3 with a range from 0 to 2.5 give 0, 1, 2, 2.5.
        std::ranges::copy_if(remap->times, std::back_inserter(points),
                             [&](double time) { return first < time && time < last; });
    }
    points.push_back(last);
    return points;
}

// How many straight pieces approximate the source's time between two neighbouring points. Returns 0 if the
// source stands still.
Result<size_t, EngineError> count_pieces(const CheckedChannel* remap, double p, double q, double seconds) {
    // The middle is safely between two keys, whereas an end lies on a key and could pick the wrong
    // neighbour.
    const Interp* interp = remap ? interp_at(*remap, (p + q) / 2) : nullptr;
    if (!interp || std::holds_alternative<interp::Linear>(*interp)) return 1;
    if (std::holds_alternative<interp::Hold>(*interp)) return 0;
    // The seconds are those of the document, not of the source: a curve that lasts 0.25 seconds
    // gets 250 pieces, however fast the source runs.
    const double pieces = std::max(std::ceil(seconds * pieces_per_second), 1.0);
    if (pieces > max_segments) return invalid("소리 곡선이 100만 구간을 넘는다");
    return size_t(pieces);
}

}  // namespace

// The key on the left decides. A time within the tolerance before a key already counts as being on
// it. With keys at 0, 1 and 2, the time 1.5 gives the interpolation of the key at 1, and the time
// 2 gives null.
const Interp* interp_at(const CheckedChannel& channel, double time) {
    auto next = std::ranges::upper_bound(channel.times, time + key_time_tolerance);
    if (next == channel.times.begin() || next == channel.times.end()) return nullptr;
    return &channel.keys[size_t(next - channel.times.begin()) - 1].interp;
}

Result<void, EngineError> push_time_segment(TimeSegments& segments, const TimeSegment& segment) {
    const auto& [looped, loop_start, loop_end, doc_start, doc_end, src_start, src_end] = segment;
    const bool is_finite = std::isfinite(src_start) && std::isfinite(src_end) && std::isfinite(doc_start) &&
                           std::isfinite(doc_end);
    // A looped piece may have negative source times, since they are wrapped into the loop later.
    if (!is_finite || doc_end < doc_start || (!looped && std::min(src_start, src_end) < 0)) {
        return invalid("소리 시간 대응이 유한하지 않거나 반복 없는 음수 시각이다");
    }
    // Dropping comes after the checks, so a bad piece is reported even if it is too short, and
    // before the limit, so dropped pieces don't count towards it. A source that stands still makes
    // no sound.
    if (to_sample(doc_end) <= to_sample(doc_start) || src_start == src_end) return {};
    if (segments.size() == max_segments) return invalid("소리 시간 대응이 100만 구간을 넘는다");
    segments.push_back(segment);
    return {};
}

Result<void, EngineError> map_segment_through_layer(TimeSegments& segments, const TimeSegment& parent,
                                                    const SoundLayer& layer) {
    // The parent may run backwards, so its ends are sorted before they are cut to the visible
    // range. Its loop fields aren't read: a looped parent has to be unrolled first.
    const auto [low, high] = std::minmax(parent.src_start, parent.src_end);
    const double first = std::max(low, layer.visible.start), last = std::min(high, layer.visible.end);
    if (first >= last) return {};
    const LayerTimeMapping& mapping = layer.mapping;
    const auto* remap = std::get_if<CheckedChannel>(&mapping.map);
    std::vector<double> points = break_points(remap, first, last);
    // Keeps the pieces in document order, because a backwards parent reaches the later points
    // first.
    if (parent.src_end < parent.src_start) std::ranges::reverse(points);

    const TimeLine outer = {parent.src_start, parent.src_end, parent.doc_start, length_of(parent)};
    const TimeRange loop = mapping.loop.value_or(TimeRange());
    auto source_at = [&](double time) { return compute_layer_source_time(mapping, layer.start, time); };
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        const double p = points[i], q = points[i + 1];
        const size_t count = TRY(count_pieces(remap, p, q, outer.at(q) - outer.at(p)));
        double from = p;
        for (size_t piece = 1; piece <= count; ++piece) {
            // The last piece ends exactly at q, so rounding leaves no gap before the next point.
            const double to = piece == count ? q : p + (q - p) * double(piece) / double(count);
            TRY(push_time_segment(segments, {.looped = mapping.loop.has_value(),
                                             .loop_start = loop.start,
                                             .loop_end = loop.end,
                                             .doc_start = outer.at(from),
                                             .doc_end = outer.at(to),
                                             .src_start = TRY(source_at(from)),
                                             .src_end = TRY(source_at(to))}));
            from = to;
        }
    }
    return {};
}

Result<void, EngineError> unroll_loops(TimeSegments& segments, const TimeSegment& looped) {
    if (!looped.looped) return push_time_segment(segments, looped);
    const double first = looped.src_start, last = looped.src_end;
    const double low = looped.loop_start, high = looped.loop_end;
    // Limits the rounds before the loop below starts to produce them.
    if (std::abs(last - first) / (high - low) > 1'000'000) {
        return invalid("그림판 소리 반복이 100만 회를 넘는다");
    }
    const bool forwards = last > first;
    const TimeLine outer = {first, last, looped.doc_start, length_of(looped)};
    double phase = wrap_into_loop(low, high, first);
    // Going backwards from the start of the loop means entering it from its end. Otherwise the
    // first round would have no length.
    if (!forwards && phase - low <= key_time_tolerance) phase = high;
    // The position runs along the unwrapped source, the phase within the loop. For a loop from 0
    // to 1 and a source from 2 back to 0.5, the first round plays 1 to 0 and the second 1 to 0.5.
    // The loop ends exactly, because the last step returns `last` itself.
    for (double at = first; at != last;) {
        // Goes to the end of this round of the loop, or to the end of the piece.
        const double end =
            forwards ? std::min(at + (high - phase), last) : std::max(at - (phase - low), last);
        // A round too small to change the position would otherwise repeat forever.
        if (end == at) return invalid("그림판 반복 구간이 너무 짧다");
        // Rounding in the long sum may carry the phase slightly past the loop.
        const double to = std::clamp(phase + (end - at), low, high);
        TRY(push_time_segment(
            segments,
            {.doc_start = outer.at(at), .doc_end = outer.at(end), .src_start = phase, .src_end = to}));
        at = end;
        phase = forwards ? low : high;
    }
    return {};
}

}  // namespace stage
