// The basics of all voices: envelopes, waves and a filter. Everything runs at 48 kHz in single precision.
#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "editor_synth/generator.h"
#include "stage-media/audio/source_pcm.h"

namespace app {

using Samples = std::vector<float>;           // one channel
using Frames = std::vector<stage::PcmFrame>;  // left and right

inline constexpr float rate = float(stage::sample_rate);
inline constexpr float pi = std::numbers::pi_v<float>;

// ---- Envelopes

inline float smooth_step(float x) {
    const float y = std::clamp(x, 0.f, 1.f);
    return y * y * (3 - 2 * y);
}
// If the length is 0, it is complete immediately.
inline float rise(float t, float length) {
    return length > 0 ? smooth_step(t / length) : 1;
}
inline float linear_rise(float t, float speed) {
    return std::min(speed * t, 1.f);
}

// Returns exp(-t / time) for one sample after another. Multiplying in double precision is as exact as calling
// exp() for each, and ten times as fast.
class Decay {
  public:
    explicit Decay(double time) : factor_(std::exp(-1 / (time * rate))) {}
    float next() {
        const double now = value_;
        value_ *= factor_;
        return float(now);
    }

  private:
    double value_ = 1, factor_;
};

// ---- Waves

// Returns sin(2 pi * frequency * t), in the same way.
class Sine {
  public:
    explicit Sine(double frequency)
        : turn_x_(std::cos(2 * std::numbers::pi * frequency / rate)),
          turn_y_(std::sin(2 * std::numbers::pi * frequency / rate)) {}
    float next() {
        const double now = y_, x = x_;
        x_ = x * turn_x_ - now * turn_y_;
        y_ = x * turn_y_ + now * turn_x_;
        return float(now);
    }

  private:
    double x_ = 1, y_ = 0, turn_x_, turn_y_;
};

// A sine whose frequency changes. Returns the angle, since some voices modify it.
struct Swing {
    float phase = 0;
    float next(float frequency) {
        phase += frequency / rate;
        phase -= std::trunc(phase);
        return 2 * pi * phase;
    }
};

// Smooths a jump of 2 at phase 0, which would otherwise add frequencies that don't belong to the wave.
inline float soften_step(float phase, float step) {
    if (phase < step) {
        const float x = phase / step;
        return 2 * x - x * x - 1;
    }
    if (phase > 1 - step) {
        const float x = (phase - 1) / step;
        return x * x + 2 * x + 1;
    }
    return 0;
}

struct Saw {
    float phase = 0;
    float next(float step) {  // in periods per sample
        phase += step;
        if (phase >= 1) phase -= 1;
        return 2 * phase - 1 - soften_step(phase, step);
    }
};

// ---- Filter

// The left and right channel as one value.
typedef float Pair __attribute__((vector_size(8)));
inline Pair both(float value) {
    return Pair{value, value};
}

template <class Value>
struct Filtered {
    Value low, band, high;
};

// A two-pole filter that stays accurate while its frequency changes.
template <class Value = float>
struct Filter {
    float g = 0, k, a = 0;
    Value s1{}, s2{};

    Filter(float frequency, float q) : k(1 / q) { tune(frequency); }
    void tune(float frequency) {
        g = std::tan(pi * std::clamp(frequency, 10.f, 20000.f) / rate);
        a = 1 / (1 + g * (g + k));
    }
    Filtered<Value> operator()(Value x) {
        const Value band = a * (s1 + g * (x - s2)), low = s2 + g * band;
        s1 = 2 * band - s1;
        s2 = 2 * low - s2;
        return {low, band, x - k * band - low};
    }
    Value low(Value x) { return (*this)(x).low; }
    Value high(Value x) { return (*this)(x).high; }
    Value band(Value x) { return k * (*this)(x).band; }  // as loud as the input at the filter's own frequency
};

}  // namespace app
