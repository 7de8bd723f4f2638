// Finishes pictures on a graphics card. The result looks like the processor's but differs in some bytes, so
// each film uses only one of the two.
#pragma once

#include <mutex>

#include "editor_optics/optics.h"
#include "stage-core/pixels.h"
#include "stage-gpu/readback.h"

namespace app {

// An error means that the card is lost.
using OpticsResult = stage::Result<void, std::string>;
inline constexpr std::string_view optics_lost = "그래픽 카드가 응답하지 않아요";

// Can be used from any thread. Frames are handled one at a time.
class OpticsDevice {
  public:
    // Returns the graphics card of this machine, or nothing if there is no real one or it was lost.
    static std::shared_ptr<OpticsDevice> find();
    explicit OpticsDevice(stage::SharedGpu gpu) : gpu_(std::move(gpu)) {}

    std::string name() const { return gpu_->adapter_name + " (Vulkan)"; }

    // The sum of the pictures that make up one frame.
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
