// Finishing of captured pictures: by a device, or on all cores where none is given. They are opaque: blue,
// green, red and alpha, 8 bits each, rows from the top without padding.
#pragma once

#include <vector>

#include "editor_optics/device.h"
#include "stage-core/pixels.h"

namespace app {

// The moments of a frame while its shutter is open, then the frame itself. One thread at a time.
class SubframeAccumulator {
  public:
    explicit SubframeAccumulator(stage::FrameSize size, std::shared_ptr<OpticsDevice> device = nullptr);
    OpticsResult push(const uint8_t* pixels);
    // Their mean, finished. Once.
    OpticsResult finish(uint8_t* pixels, const OpticsSpec& optics, uint32_t seed);

  private:
    stage::FrameSize size_;
    std::shared_ptr<OpticsDevice> device_;
    OpticsDevice::Sum sum_;  // its own
    std::vector<float> colour_sums_, alpha_sums_;
    uint32_t count_ = 0;
};

// In place. Nothing happens where the settings ask for nothing.
OpticsResult apply_optics_single_frame(stage::FrameSize size, uint8_t* pixels, const OpticsSpec& optics,
                                       uint32_t seed, const std::shared_ptr<OpticsDevice>& device = nullptr);

}  // namespace app
