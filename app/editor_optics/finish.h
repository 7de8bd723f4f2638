// Finishing of captured pictures, on all cores. They are opaque: blue, green, red and alpha, 8 bits each,
// rows from the top without padding.
#pragma once

#include <vector>

#include "editor_optics/optics.h"
#include "stage-core/pixels.h"

namespace app {

// The moments of a frame while its shutter is open, then the frame itself. One thread at a time.
class SubframeAccumulator {
  public:
    explicit SubframeAccumulator(stage::FrameSize size);
    void push(const uint8_t* pixels);
    // Their mean, finished. Once.
    void finish(uint8_t* pixels, const OpticsSpec& optics, uint32_t seed);

  private:
    stage::FrameSize size_;
    std::vector<float> colour_sums_, alpha_sums_;
    uint32_t count_ = 0;
};

// In place. Nothing happens where the settings ask for nothing.
void apply_optics_single_frame(stage::FrameSize size, uint8_t* pixels, const OpticsSpec& optics,
                               uint32_t seed);

}  // namespace app
