// The GPU device that a renderer uses.
#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <variant>

#include "base/result.h"
#include "stage-gpu/handle.h"

namespace stage {

struct GpuError {
    struct NoAdapter {
        std::string reason;
    };
    struct NoDevice {
        std::string reason;
    };
    struct UnreadableFormat {
        WGPUTextureFormat format;
    };
    struct UnreadableTexture {
        std::string reason;
    };
    struct Readback {
        std::string reason;
    };
    std::variant<NoAdapter, NoDevice, UnreadableFormat, UnreadableTexture, Readback> what;
};
std::string fmt_gpu_error(const GpuError& error);

// These may be called on any thread and must not call the GPU.
struct GpuEvents {
    std::function<void(const std::string& reason)> lost;  // the device is gone and must be replaced
    std::function<void(const std::string& text)> error;   // an error that no scope has caught
};

struct GpuPool;

// A device and its queue. Only one thread may use it at a time, but several devices can work side by side.
struct StageGpu {
    GpuHandle<WGPUInstance> instance;
    GpuHandle<WGPUAdapter> adapter;
    GpuHandle<WGPUDevice> device;
    GpuHandle<WGPUQueue> queue;
    std::string adapter_name;
    std::string driver;
    uint64_t identity = 0;  // unique among all devices of the process
    WGPULimits limits;
    bool software = false;  // the driver draws on the processor, where our own loops are ten times faster
    std::chrono::nanoseconds patience = std::chrono::seconds(30);  // until ordered pixels are there

    std::shared_ptr<GpuPool> pool;  // see objects.h
    std::shared_ptr<struct GpuWatch> watch;

    StageGpu() = default;
    StageGpu(const StageGpu&) = delete;
    ~StageGpu();
};
using SharedGpu = std::shared_ptr<StageGpu>;

// Blocks until the GPU library has answered. If there is no GPU, the software driver is found automatically.
// With STAGE_AS_CARD set, it is used like a graphics card, so that machines without one can test what others
// run.
Result<SharedGpu, GpuError> create_stage_gpu(GpuEvents events = {});

// Why the device was lost, or nothing if it still works.
std::optional<std::string> gpu_loss(const StageGpu& gpu);

// Waits until all submitted work is done. Returns false if the time runs out first.
bool gpu_finish(StageGpu& gpu, std::chrono::nanoseconds limit);
// Whether all work is done. May take a moment to notice.
bool gpu_queue_empty(StageGpu& gpu);

}  // namespace stage
