// Finishing of captured pictures, on the graphics card where there is a real one. Both ways look much the
// same, but aren't equal to the byte: a film is finished by one of them alone.
//
// Pictures are opaque: blue, green, red and alpha, 8 bits each, rows from the top without padding.
#pragma once

#include <memory>
#include <variant>
#include <vector>

#include "editor_optics/optics.h"
#include "stage-core/pixels.h"

namespace app {

class OpticsDevice;  // none: the processor
// The graphics card, if there is one. Found once; none from the moment on in which it is lost.
std::shared_ptr<OpticsDevice> optics_device();
std::string optics_device_name(const OpticsDevice& device);

using OpticsResult = stage::Result<void, std::string>;
inline constexpr std::string_view optics_lost = "그래픽 카드가 응답하지 않아요";  // the only error

// The moments of a frame while its shutter is open, then the frame itself. One thread at a time.
class SubframeAccumulator {
  public:
    SubframeAccumulator(std::shared_ptr<OpticsDevice> device, stage::FrameSize size);
    void push(const uint8_t* pixels);
    // Their mean, finished. Once.
    OpticsResult finish(uint8_t* pixels, const OpticsSpec& optics, uint32_t seed);

  private:
    stage::FrameSize size_;
    std::vector<float> colour_sums_, alpha_sums_;
    uint32_t count_ = 0;
};

// In place. Nothing happens where the settings ask for nothing.
OpticsResult apply_optics_single_frame(const std::shared_ptr<OpticsDevice>& device, stage::FrameSize size,
                                       uint8_t* pixels, const OpticsSpec& optics, uint32_t seed);

}  // namespace app
