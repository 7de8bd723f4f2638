// Keeps the mix below full scale. Looks 5 ms ahead, so that the volume is already lowered when a peak
// arrives.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "stage-media/audio/source_pcm.h"

namespace app {

inline constexpr size_t limiter_delay = 240;  // frames

class Limiter {
  public:
    Limiter() { smoothing_.fill(1); }
    // Works in place. The output is `limiter_delay` frames late.
    void process(std::span<stage::PcmFrame> block);

  private:
    float least_gain(float target);  // over the last `limiter_delay` frames
    float smoothed(float gain);

    struct Entry {
        uint64_t frame = 0;
        float gain = 1;
    };
    std::array<stage::PcmFrame, limiter_delay> delayed_ = {};
    std::array<Entry, limiter_delay + 2> window_ = {};  // a ring buffer, sorted by gain
    size_t first_ = 0, count_ = 0;
    std::array<float, limiter_delay> smoothing_;
    double sum_ = limiter_delay;
    uint64_t frame_ = 0, unity_run_ = limiter_delay;
    float gain_ = 1;
};

}  // namespace app
