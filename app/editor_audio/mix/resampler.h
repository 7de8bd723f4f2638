// From 48 kHz to the rate of a device that has another one.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "stage-media/audio/source_pcm.h"

namespace app {

class Resampler {
  public:
    explicit Resampler(uint32_t device_rate);

    // How many frames of 48 kHz the next so many frames of the device take.
    size_t needed(size_t count) const {
        return count == 0 ? 0 : size_t(to_consume_ + ((phase_ + step_ * (count - 1)) >> 32));
    }
    // What `input` lacks counts as silence.
    void resample_to_device(std::span<const stage::PcmFrame> input, std::span<stage::PcmFrame> output);
    // By how many frames of 48 kHz the output is late.
    double delay() const { return 33 - double(to_consume_) - double(phase_) / 0x1p32; }

    static constexpr size_t taps = 64, phases = 512;
    std::span<const float> phase_taps(size_t phase) const { return {&table_[phase * taps], taps}; }
    uint64_t step() const { return step_; }

  private:
    std::vector<float> table_;                         // one phase more than there are, to look between them
    std::array<stage::PcmFrame, 2 * taps> last_ = {};  // twice, so that any `taps` frames stand in a row
    size_t next_ = 0;
    uint64_t step_;       // frames of 48 kHz for one of the device, times 2^32
    uint64_t phase_ = 0;  // below 2^32
    uint64_t to_consume_ = 0;
};

}  // namespace app
