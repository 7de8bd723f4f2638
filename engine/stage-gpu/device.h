// The GPU device that a renderer draws with.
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

// Both may be called on any thread, and neither may call the GPU.
struct GpuEvents {
    std::function<void(const std::string& reason)> lost;  // the device is gone: make another one
    std::function<void(const std::string& text)> error;   // an error that no scope caught
};

struct GpuPool;

// One device with its queue. It is used by one thread at a time; several devices work side by side.
struct StageGpu {
    GpuHandle<WGPUInstance> instance;
    GpuHandle<WGPUAdapter> adapter;
    GpuHandle<WGPUDevice> device;
    GpuHandle<WGPUQueue> queue;
    std::string adapter_name;
    std::string driver;
    uint64_t identity = 0;  // never the same for two devices of a process
    WGPULimits limits;
    bool software = false;  // a driver that draws on the processor: loops of our own are ten times faster
    std::chrono::nanoseconds patience = std::chrono::seconds(30);  // until ordered pixels are there

    std::shared_ptr<GpuPool> pool;  // see objects.h
    std::shared_ptr<struct GpuWatch> watch;

    StageGpu() = default;
    StageGpu(const StageGpu&) = delete;
    ~StageGpu();
};
using SharedGpu = std::shared_ptr<StageGpu>;

// Blocks until the GPU library has answered. Without a GPU it finds the software driver by itself, which is
// used like a graphics card when STAGE_AS_CARD is set: machines without one so test what others run.
Result<SharedGpu, GpuError> create_stage_gpu(GpuEvents events = {});

// Why the device was lost, or nothing while it works.
std::optional<std::string> gpu_loss(const StageGpu& gpu);

// Waits until everything that was submitted is done. False when the time ran out first.
bool gpu_finish(StageGpu& gpu, std::chrono::nanoseconds limit);
// Whether it is done already; it may take a moment to notice.
bool gpu_queue_empty(StageGpu& gpu);

}  // namespace stage
