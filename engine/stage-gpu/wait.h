// Waits for an answer from the GPU library.
#pragma once

#include <chrono>
#include <string>

#include "stage-gpu/webgpu.h"

namespace stage {

// Returns false if the time runs out first. If it returns true, the callback has been called.
inline bool gpu_wait(WGPUInstance instance, WGPUFuture future,
                     std::chrono::nanoseconds limit = std::chrono::nanoseconds::max()) {
    WGPUFutureWaitInfo wait{future};
    return wgpuInstanceWaitAny(instance, 1, &wait, uint64_t(limit.count())) == WGPUWaitStatus_Success;
}

inline std::string gpu_text(WGPUStringView text) {
    if (!text.data) return {};
    return text.length == SIZE_MAX ? std::string(text.data) : std::string(text.data, text.length);
}

}  // namespace stage
