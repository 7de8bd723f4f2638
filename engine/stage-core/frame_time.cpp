/*
 * Converts between frame numbers and seconds for a rational frame rate, wraps times into a loop
 * and spreads the samples for motion blur. Times are first turned into fractional frames; a small
 * tolerance then absorbs the rounding of doubles, so that a time computed from a frame leads back
 * to that frame.
 */
#include "stage-core/frame_time.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "base/message.h"
#include "stage-core/value/key.h"

namespace stage {

Result<FpsParts, std::string> FpsParts::make(uint32_t num, uint32_t den) {
    if (num == 0 || den == 0)
        return fail(fill("프레임률의 분자와 분모는 1 이상이어야 한다: {}/{}", num, den));
    uint32_t divisor = std::gcd(num, den);
    // In lowest terms, equal rates also compare as equal: 60000/2000 becomes 30/1.
    return FpsParts(num / divisor, den / divisor);
}

namespace {

constexpr double frame_tolerance = 0.000001;  // in frames

double frames(FpsParts fps, double time) {
    return time * fps.num() / fps.den();
}

// A plain cast of NaN or of a number out of range would be undefined.
int64_t to_frame(double frame) {
    return std::isnan(frame) ? 0 : int64_t(std::clamp(frame, -9.0e18, 9.0e18));
}

}  // namespace

double time_of_frame(FpsParts fps, int64_t frame) {
    return double(frame) * fps.den() / fps.num();
}

int64_t frame_of_bound(FpsParts fps, double time) {
    return to_frame(std::ceil(frames(fps, time) - frame_tolerance));
}

int64_t frame_at(FpsParts fps, double time) {
    // Without the tolerance, a frame's own start could come out as 29.9999999 and show frame 29 a
    // second time.
    return to_frame(std::floor(frames(fps, time) + frame_tolerance));
}

double snap_to_frame(FpsParts fps, double time) {
    return fps.den() * std::round(frames(fps, time)) / fps.num();
}

double wrap_into_loop(double start, double end, double time) {
    if (time >= start && end - time > key_time_tolerance) return time;
    const double length = end - start;
    // fmod keeps the sign of the time, so for a loop from 1 to 3 the time 0 gives -1, then 1 after
    // adding the length. The end must be after the start.
    double into = std::fmod(time - start, length);
    if (into < 0) into += length;
    // If rounding leaves it just before the end, the next round has begun.
    return length - into <= key_time_tolerance ? start : start + into;
}

std::vector<double> shutter_sample_times(uint8_t shutter_samples, FpsParts fps, int64_t frame,
                                         float shutter_angle) {
    double angle = std::clamp(shutter_angle, 0.0f, 360.0f);
    int count = angle > 0 && shutter_samples > 1 ? std::min<int>(shutter_samples, 16) : 1;
    double start = time_of_frame(fps, frame);
    double span = double(fps.den()) / fps.num() * angle / 360;

    std::vector<double> times(count, start);
    // Dividing by the count, not by one less, keeps the last sample before the moment when the
    // shutter closes.
    for (int i = 1; i < count; ++i) times[i] = start + span * i / count;
    return times;
}

}  // namespace stage
