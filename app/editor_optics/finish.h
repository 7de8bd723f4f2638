// Finishes captured pictures on a graphics card, or on all cores if no card is given. Pictures are opaque,
// with 8 bits each for blue, green, red and alpha, and rows from the top without padding.
#pragma once

#include <vector>

#include "editor_optics/device.h"
#include "stage-core/pixels.h"

namespace app {

// Collects the pictures taken while a frame's shutter is open and makes the frame from them. Not thread-safe.
class SubframeAccumulator {
  public:
    explicit SubframeAccumulator(stage::FrameSize size, std::shared_ptr<OpticsDevice> device = nullptr);
    OpticsResult push(const uint8_t* pixels);
    // Writes the finished mean of all pictures. Call it only once.
    OpticsResult finish(uint8_t* pixels, const OpticsSpec& optics, uint32_t seed);

  private:
    stage::FrameSize size_;
    std::shared_ptr<OpticsDevice> device_;
    OpticsDevice::Sum sum_;  // used only with a device
    std::vector<float> colour_sums_, alpha_sums_;
    uint32_t count_ = 0;
};

// Changes the picture in place. Does nothing if the settings ask for no finishing.
OpticsResult apply_optics_single_frame(stage::FrameSize size, uint8_t* pixels, const OpticsSpec& optics,
                                       uint32_t seed, const std::shared_ptr<OpticsDevice>& device = nullptr);

}  // namespace app
