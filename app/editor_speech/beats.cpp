/*
 * Estimates tempo and the start of a bar from how the loudness rises. detect_beats reduces the
 * samples to 100 frames per second and adds the rises of bass and treble into one onset series.
 * Autocorrelation of that series gives a rough tempo, and two passes of refine_tempo fit beat
 * grids to it for the exact tempo and phase. find_bar then compares four beats by bass alone.
 * Positions stay in frames until the result is built.
 */
#include "editor_speech/beats.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "base/parallel.h"
#include "editor_speech/sound.h"

namespace app {

using namespace stage;

namespace {

constexpr double frame_rate = 100;  // values per second in all series below
using Series = std::vector<float>;

// Moves a fixed share of the way to each new sample, about 0.06 for 160 Hz at 16,000 samples per
// second. It remembers its last value, so each signal needs its own object and samples in order.
struct LowPass {
    explicit LowPass(double frequency)
        : share(float(1 - std::exp(-2 * std::numbers::pi * frequency / speech_rate))) {}
    float operator()(float sample) { return value += (sample - value) * share; }
    float share, value = 0;
};

struct Envelopes {
    Series low, high;  // drums and basses; clicks and hisses
};

Envelopes measure_envelopes(std::span<const int16_t> samples) {
    constexpr size_t frame = speech_rate / size_t(frame_rate);
    // The filters outlive the frames, since a restart in each one would cause a jump. Two in a row
    // cut off the bass more steeply than one.
    LowPass first(160), second(160), bright(2500);
    Envelopes envelopes;
    for (size_t at = 0; at < samples.size(); at += frame) {
        const auto part = samples.subspan(at, std::min(frame, samples.size() - at));
        float low = 0, high = 0;
        for (const int16_t value : part) {
            const float sample = float(value) / 32768;
            const float bass = second(first(sample)), rest = sample - bright(sample);
            low += bass * bass;
            high += rest * rest;
        }
        // Silence gives exactly 0, thanks to the added 1. Dividing by the part's own size keeps a
        // short last frame comparable.
        const auto loudness = [&](float sum) {
            return std::log(1 + 2000 * std::sqrt(sum / float(part.size())));
        };
        envelopes.low.push_back(loudness(low));
        envelopes.high.push_back(loudness(high));
    }
    return envelopes;
}

// Returns how much louder each frame is than two frames before.
Series envelope_rise(const Series& envelope) {
    Series rise = envelope;
    for (size_t i = 2; i < rise.size(); ++i) rise[i] = std::max(envelope[i] - envelope[i - 2], 0.0f);
    return rise;
}

// Interpolates between frames: position 52.25 takes 0.75 of frame 52 and 0.25 of frame 53. Frames
// past the end count as 0, but the position must not be negative.
float value_at(const Series& series, double position) {
    const size_t at = size_t(position);
    const float share = float(position - double(at));
    const auto value = [&](size_t i) { return i < series.size() ? series[i] : 0; };
    return value(at) * (1 - share) + value(at + 1) * share;
}

// Returns the mean of the series at the beats of a grid.
float grid_score(const Series& series, double phase, double period) {
    // With 1,000 frames, phase 10 and period 50, this is floor(988 / 50) = 19 beats. At least one
    // is counted, so the division below can't be by zero.
    const double count = std::max(std::floor((double(series.size()) - 2 - phase) / period), 1.0);
    float sum = 0;
    for (double beat = 0; beat < count; ++beat) sum += value_at(series, phase + beat * period);
    return sum / float(count);
}

// Returns how similar the series is to itself when shifted by each number of frames.
std::vector<double> autocorrelation(const Series& series, size_t lags) {
    return parallel_map<double>(lags, [&](size_t lag) {
        double sums[4] = {};
        for (size_t i = 0; i + lag < series.size(); ++i) sums[i % 4] += series[i] * series[i + lag];
        return (sums[0] + sums[1] + sums[2] + sums[3]) / double(series.size());
    });
}

double find_coarse_tempo(const Series& onsets) {
    constexpr double slowest = 60, fastest = 180, usual = 115;
    constexpr double longest = 4 * 60 * frame_rate / slowest;
    // The longest lag read is four beats at 60 BPM, 400 frames. Interpolation there also reads
    // entry 401, hence two more entries.
    const std::vector<double> alike = autocorrelation(onsets, size_t(longest) + 2);
    const auto at = [&](double lag) {
        const size_t whole = size_t(lag);
        return std::lerp(alike[whole], alike[whole + 1], lag - double(whole));
    };
    double best = 0, best_score = -INFINITY;
    for (double bpm = slowest; bpm <= fastest; bpm += 0.5) {
        const double period = 60 * frame_rate / bpm;
        // A rhythm also resembles itself at half or double tempo, so tempos near 115 are favoured:
        // the factor is about 0.41 at 60 BPM and 0.65 at 180.
        const double octaves = std::log2(bpm / usual) / 0.7;
        const double score =
            (at(period) + 0.5 * at(2 * period) + 0.25 * at(4 * period)) * std::exp(-0.5 * octaves * octaves);
        if (score > best_score) best = bpm, best_score = score;
    }
    return best;
}

struct Grid {
    double bpm = 0, phase = 0;  // the phase is in frames
    float score = -INFINITY;
    double period() const { return 60 * frame_rate / bpm; }
};

// Tries `steps` tempos on each side of `around` and returns the best.
Grid refine_tempo(const Series& onsets, double around, int steps, double step) {
    const auto grids = parallel_map<Grid>(size_t(2 * steps + 1), [&](size_t i) {
        // The cast to int keeps the offset signed, so that it runs from -steps to +steps.
        Grid best = {.bpm = around + (int(i) - steps) * step};
        for (double phase = 0; phase < best.period(); ++phase) {
            const float score = grid_score(onsets, phase, best.period());
            if (score > best.score) best.phase = phase, best.score = score;
        }
        return best;
    });
    return *std::ranges::max_element(grids, {}, &Grid::score);  // the first if several are equal
}

// Returns the frame where a bar begins: the one of four beats with the loudest bass, or the last if several
// are equal.
double find_bar(const Series& low_onsets, const Grid& grid) {
    double best = 0;
    float best_score = -INFINITY;
    for (int beat = 0; beat < 4; ++beat) {
        const double start = grid.phase + beat * grid.period();
        const float score = grid_score(low_onsets, start, 4 * grid.period());
        if (score >= best_score) best = start, best_score = score;
    }
    return best;
}

}  // namespace

std::optional<BeatEstimate> detect_beats(std::span<const int16_t> samples) {
    const Envelopes envelopes = measure_envelopes(samples);
    const Series low = envelope_rise(envelopes.low), high = envelope_rise(envelopes.high);
    Series onsets(low.size());
    double sum = 0, power = 0;
    for (size_t i = 0; i < onsets.size(); ++i) sum += onsets[i] = low[i] + 0.5f * high[i];
    const double count = double(onsets.size()), mean = sum / std::max(count, 1.0);
    // Stops at near silence and below 400 frames, which is four seconds. Past this point the
    // divisions by count are by at least 400.
    if (mean < 0.0001 || count < 4 * frame_rate) return std::nullopt;
    for (float& onset : onsets) {
        onset -= float(mean);
        power += double(onset) * double(onset);
    }
    // The first pass covers 1.5 BPM on each side, the second 0.12 in steps of 0.01. Small errors
    // add up: 0.1 BPM at 120 shifts the grid by about 15 frames after three minutes.
    const Grid coarse = refine_tempo(onsets, find_coarse_tempo(onsets), 15, 0.1);
    const Grid grid = refine_tempo(onsets, coarse.bpm, 12, 0.01);
    // The onsets now have a mean of 0, so a grid whose beats lie two standard deviations above it
    // gives 1. A deviation of 0.4 and a score of 0.6 give 0.75.
    const double sure = double(grid.score) / (2 * std::sqrt(power / count));
    return BeatEstimate{.bpm = std::round(grid.bpm * 100) / 100,
                        .offset = std::max(find_bar(low, grid) / frame_rate - 0.005, 0.0),
                        .sure = std::clamp(sure, 0.0, 1.0)};
}

}  // namespace app
