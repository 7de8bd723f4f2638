/*
 * Builds a table of low-pass filters, one for each of 512 positions between two input frames plus
 * one more, and weighs the last 64 input frames with them. The position advances by `step_` for
 * each output frame: its whole part says how many input frames to take in next, and its fraction
 * which two filters to blend. This state carries over between calls, so one resampler serves one
 * continuous stream.
 */
#include "editor_audio/mix/resampler.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "editor_audio/mix/voices.h"

namespace app {

namespace {

// The modified Bessel function of order 0.
double bessel_i0(double y) {
    double term = 1, sum = 1;
    for (int n = 1; term > 1e-12 * sum; ++n) {
        term *= (y / 2 / n) * (y / 2 / n);
        sum += term;
    }
    return sum;
}

double windowed_sinc(double x, double cutoff) {
    constexpr double beta = 9;
    const double angle = std::numbers::pi * cutoff * x;
    // Avoids 0 / 0 at the centre, where the limit is `cutoff`.
    const double sinc = std::abs(x) < 1e-9 ? cutoff : cutoff * std::sin(angle) / angle;
    const double u = std::min(std::abs(x) / (Resampler::taps / 2), 1.0);
    return sinc * bessel_i0(beta * std::sqrt(1 - u * u)) / bessel_i0(beta);
}

}  // namespace

Resampler::Resampler(uint32_t device_rate)
    : table_((phases + 1) * taps), step_(uint64_t(std::round(double(mix_rate) / device_rate * 0x1p32))) {
    // Narrows the band for a slower device, which would otherwise alias: 44.1 kHz gives 0.919 *
    // 0.92 = 0.845.
    const double cutoff = std::min(double(device_rate) / mix_rate, 1.0) * 0.92;
    for (size_t phase = 0; phase <= phases; ++phase) {
        std::array<double, taps> values;
        for (size_t i = 0; i < taps; ++i) {
            values[i] = windowed_sinc(double(i) - 31 - double(phase) / phases, cutoff);
        }
        // Makes the taps of each phase add up to 1, so that the level doesn't vary with the phase.
        const double sum = std::accumulate(values.begin(), values.end(), 0.0);
        for (size_t i = 0; i < taps; ++i) table_[phase * taps + i] = float(values[i] / sum);
    }
}

void Resampler::resample_to_device(std::span<const PcmFrame> input, std::span<PcmFrame> output) {
    for (PcmFrame& out : output) {
        for (; to_consume_ > 0; --to_consume_) {
            last_[next_] = last_[next_ + taps] = input.empty() ? PcmFrame() : input.front();
            if (!input.empty()) input = input.subspan(1);
            next_ = (next_ + 1) % taps;
        }
        // Stays below 512, so `phase + 1` reaches the extra phase at most.
        const double at = double(phase_) / 0x1p32 * phases;
        const size_t phase = size_t(at);
        const float share = float(at - double(phase));
        const float *low = phase_taps(phase).data(), *high = phase_taps(phase + 1).data();
        out = {};
        for (size_t i = 0; i < taps; ++i) {
            const float tap = low[i] + (high[i] - low[i]) * share;
            out.left += tap * last_[next_ + i].left;
            out.right += tap * last_[next_ + i].right;
        }
        phase_ += step_;
        to_consume_ = phase_ >> 32;
        phase_ &= 0xffff'ffff;
    }
}

}  // namespace app
