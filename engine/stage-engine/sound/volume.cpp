/*
 * Turns the volume keys of a layer into gain points, timed in seconds from the first sample of the
 * sound. build_volume_curve clips each parent segment to the sound, and key_samples lists the
 * samples at which the gain is read in any case. Between two of those, more points follow only
 * where is_curved finds something other than a hold or a straight line. The limit on points holds
 * across all segments, and going over it fails the whole curve.
 */
#include "stage-engine/sound/volume.h"

#include <algorithm>
#include <cmath>

namespace stage {
namespace {

constexpr size_t max_points = 1'000'000;  // so that a single layer can't take all memory
// A millisecond in samples. It must stay above zero, or the loop that adds curve points would
// never advance.
constexpr int64_t curve_step = sample_rate / 1000;

int64_t to_sample(double seconds) {
    return std::llround(seconds * double(sample_rate));
}

// A stretch of document time, and the layer's time along it.
struct Stretch {
    const TimeSegment& segment;
    int64_t first, last;  // samples

    double length() const { return std::max(segment.doc_end - segment.doc_start, 0.0); }
    double inner_time(double sample) const {
        const double part = (sample / double(sample_rate) - segment.doc_start) / length();
        return segment.src_start + (segment.src_end - segment.src_start) * std::clamp(part, 0.0, 1.0);
    }
    // The inverse of inner_time, but not clamped. It also works for reversed segments: with source
    // 1 to 0 over document 2 to 4, time 0.25 gives part 0.75 and so 3.5 seconds.
    int64_t sample_of(double time) const {
        const double part = (time - segment.src_start) / (segment.src_end - segment.src_start);
        return to_sample(segment.doc_start + length() * part);
    }
};

// Both ends, and each key with the samples next to it, so that a jump takes only one sample.
std::vector<int64_t> key_samples(const CheckedChannel& volume, const Stretch& stretch) {
    const auto [low, high] = std::minmax(stretch.segment.src_start, stretch.segment.src_end);
    std::vector<int64_t> samples = {stretch.first, stretch.last};
    for (double time : volume.times) {
        if (time < low || time > high) continue;
        const int64_t at = stretch.sample_of(time);
        for (int64_t sample : {at - 1, at, at + 1}) {
            if (sample >= stretch.first && sample <= stretch.last) samples.push_back(sample);
        }
    }
    // Keys close together or near an end give the same sample twice, and a reversed segment gives
    // them in falling order.
    std::ranges::sort(samples);
    const auto repeated = std::ranges::unique(samples);
    samples.erase(repeated.begin(), repeated.end());
    return samples;
}

bool is_curved(const CheckedChannel& volume, double time) {
    const Interp* interp = interp_at(volume, time);
    return interp && !std::holds_alternative<interp::Hold>(*interp) &&
           !std::holds_alternative<interp::Linear>(*interp);
}

}  // namespace

Result<std::vector<VolumePoint>, EngineError> build_volume_curve(const CheckedChannel& volume,
                                                                 const TimeSegments& parents,
                                                                 const SampleSpan& sound) {
    std::vector<VolumePoint> points;
    auto add = [&](const Stretch& stretch, int64_t sample) -> Result<void, EngineError> {
        if (points.size() == max_points) return invalid("음량 곡선이 100만 점을 넘는다");
        const double gain = TRY(sample_number_checked(volume, stretch.inner_time(double(sample))));
        points.push_back({double(sample - sound.first) / double(sample_rate), gain});
        return {};
    };
    for (const TimeSegment& parent : parents) {
        const Stretch stretch = {parent, std::max(to_sample(parent.doc_start), sound.first),
                                 std::min(to_sample(parent.doc_end), sound.end) - 1};
        // Past this check doc_end is above doc_start and the source times differ, so neither
        // inner_time nor sample_of divides by zero.
        if (stretch.last < stretch.first || parent.src_start == parent.src_end) continue;
        const std::vector<int64_t> samples = key_samples(volume, stretch);
        for (size_t i = 0; i < samples.size(); ++i) {
            TRY(add(stretch, samples[i]));
            if (i + 1 == samples.size()) break;
            // Two interpolations can meet at a key, so the middle between the samples decides.
            const double middle = (double(samples[i]) + double(samples[i + 1])) / 2;
            if (!is_curved(volume, stretch.inner_time(middle))) continue;
            // With a step of 48, samples 1000 and 1100 get 1048 and 1096 between them; the outer
            // loop adds 1100 itself.
            for (int64_t at = samples[i] + curve_step; at < samples[i + 1]; at += curve_step) {
                TRY(add(stretch, at));
            }
        }
    }
    return points;
}

}  // namespace stage
