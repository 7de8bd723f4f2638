// The same finishing on a graphics card. Both ways look much the same, but aren't equal to the byte: a film
// is finished by one of them alone.
#pragma once

#include <mutex>

#include "editor_optics/optics.h"
#include "stage-core/pixels.h"
#include "stage-gpu/readback.h"

namespace app {

// Fails only when the card is lost.
using OpticsResult = stage::Result<void, std::string>;
inline constexpr std::string_view optics_lost = "그래픽 카드가 응답하지 않아요";

// Any thread may call it: one frame after the other is worked on.
class OpticsDevice {
  public:
    // Of this machine. None where there is no real one, and from the moment on in which it is lost.
    static std::shared_ptr<OpticsDevice> find();
    explicit OpticsDevice(stage::SharedGpu gpu) : gpu_(std::move(gpu)) {}

    std::string name() const { return gpu_->adapter_name + " (Vulkan)"; }

    // The moments of a frame.
    struct Sum {
        stage::StageTexture light = nullptr;
        uint32_t count = 0;
    };
    OpticsResult add(Sum& sum, stage::FrameSize size, const uint8_t* pixels);
    OpticsResult finish(const Sum& sum, stage::FrameSize size, uint8_t* pixels, const OpticsParams& params);

  private:
    using Done = stage::Result<void, stage::GpuResourceError>;
    Done add_moment(Sum& sum, stage::FrameSize size, const uint8_t* pixels);
    Done finish_frame(const Sum& sum, stage::FrameSize size, uint8_t* pixels, const OpticsParams& params);

    std::mutex lock_;
    const stage::SharedGpu gpu_;
    std::optional<stage::PixelReadback> readback_;
};

}  // namespace app
