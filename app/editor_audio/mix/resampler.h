// Converts 48 kHz sound to the sample rate of a device.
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

    // Returns how many 48 kHz frames are needed for the device's next `count` frames.
    size_t needed(size_t count) const {
        return count == 0 ? 0 : size_t(to_consume_ + ((phase_ + step_ * (count - 1)) >> 32));
    }
    // Missing input counts as silence.
    void resample_to_device(std::span<const stage::PcmFrame> input, std::span<stage::PcmFrame> output);
    // Returns the output's delay in 48 kHz frames.
    double delay() const { return 33 - double(to_consume_) - double(phase_) / 0x1p32; }

    static constexpr size_t taps = 64, phases = 512;
    std::span<const float> phase_taps(size_t phase) const { return {&table_[phase * taps], taps}; }
    uint64_t step() const { return step_; }

  private:
    std::vector<float> table_;                         // has one extra phase, for interpolation
    std::array<stage::PcmFrame, 2 * taps> last_ = {};  // twice, so that any `taps` frames are contiguous
    size_t next_ = 0;
    uint64_t step_;       // 48 kHz frames per device frame, times 2^32
    uint64_t phase_ = 0;  // below 2^32
    uint64_t to_consume_ = 0;
};

}  // namespace app
