/*
 * Lowers the gain ahead of peaks by delaying the sound while the gain is computed from the
 * undelayed input. For a peak of 2, the target 0.97 / 2 = 0.485 is held long enough to fill the
 * whole moving average by the time the peak leaves the delay line.
 */
#include "editor_audio/mix/limiter.h"

#include <algorithm>
#include <cmath>

namespace app {

namespace {
constexpr float most = 0.97f;
constexpr float recovery = 1.0f / 2400;  // per frame: from silence to full volume in 50 ms
}  // namespace

float Limiter::least_gain(float target) {
    const auto entry = [&](size_t i) -> Entry& { return window_[(first_ + i) % window_.size()]; };
    while (count_ > 0 && entry(count_ - 1).gain >= target) --count_;
    entry(count_++) = {frame_, target};
    while (entry(0).frame + limiter_delay < frame_) {
        first_ = (first_ + 1) % window_.size();
        --count_;
    }
    return entry(0).gain;
}

float Limiter::smoothed(float gain) {
    float& oldest = smoothing_[frame_ % limiter_delay];
    sum_ += double(gain) - double(oldest);
    oldest = gain;
    unity_run_ = gain < 1 ? 0 : unity_run_ + 1;
    // After 240 gains of 1 in a row, the result is exactly 1.
    if (unity_run_ < limiter_delay) return float(sum_ / limiter_delay);
    sum_ = limiter_delay;  // removes rounding errors
    return 1;
}

void Limiter::process(std::span<stage::PcmFrame> block) {
    for (stage::PcmFrame& frame : block) {
        const float peak = std::max(std::abs(frame.left), std::abs(frame.right));
        gain_ = std::min(least_gain(peak > most ? most / peak : 1), gain_ + recovery);
        const float gain = smoothed(gain_);
        std::swap(frame, delayed_[frame_++ % limiter_delay]);
        frame.left *= gain;
        frame.right *= gain;
    }
}

}  // namespace app
