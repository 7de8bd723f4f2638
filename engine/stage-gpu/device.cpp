/*
 * Opens a WebGPU device on Vulkan and keeps track of its loss. create_stage_gpu finds an adapter,
 * describes it and opens the device, in that order, because each step uses what the one before
 * stored in the StageGpu. If the plain search finds no adapter, known software driver files are
 * tried in turn. Reports from the library go to a GpuWatch, which the StageGpu shares with the
 * loss callback. The destructor marks the watch before it destroys the device, so an intended end
 * isn't reported as a loss.
 */
#include "stage-gpu/device.h"

#include <unistd.h>

#include <array>
#include <atomic>
#include <cstdlib>
#include <mutex>

#include "base/match.h"
#include "base/message.h"
#include "base/process/environment.h"
#include "stage-gpu/objects.h"
#include "stage-gpu/pool.h"
#include "stage-gpu/wait.h"

namespace stage {

// Collects what the library reports about a device, even after its StageGpu is gone.
struct GpuWatch {
    // Set before the device is opened and not changed afterwards, so the callbacks read it without
    // the lock. The lock guards loss and closing.
    GpuEvents events;
    std::mutex lock;
    std::optional<std::string> loss;
    bool closing = false;
};

namespace {

// Distributions install the software driver that comes with Chromium in these places.
constexpr const char* software_drivers[] = {
    "/usr/lib/chromium/vk_swiftshader_icd.json",
    "/usr/lib64/chromium-browser/vk_swiftshader_icd.json",
    "/usr/lib/chromium-browser/vk_swiftshader_icd.json",
    "/opt/google/chrome/vk_swiftshader_icd.json",
};

// The driver loader reads its choice from the environment, and only while it looks for drivers.
struct NamedDriver {
    // Sets both names, because older Vulkan loaders know only VK_ICD_FILENAMES.
    explicit NamedDriver(const char* file)
        : files("VK_DRIVER_FILES", file), older("VK_ICD_FILENAMES", file) {}
    OwnVariable files, older;
};

GpuHandle<WGPUInstance> create_instance() {
    // Waits with a time limit above zero need this feature on the instance.
    WGPUInstanceFeature timed_waits = WGPUInstanceFeature_TimedWaitAny;
    WGPUInstanceDescriptor descriptor{.featureCount = 1, .features = &timed_waits};
    return GpuHandle(wgpuCreateInstance(&descriptor));
}

template <class Object>
struct Answer {
    // Stays empty if the request failed; the message then says why.
    GpuHandle<Object> object;
    std::string message;
};

template <class Callback, class Object>
WGPUCallbackInfo<Callback> answer_into(Answer<Object>& answer) {
    // The callback gets the address of the answer, so the answer must stay in place until the
    // callback has run. The lambda captures nothing, since the library takes a plain function
    // pointer.
    WGPUCallbackInfo<Callback> info;
    info.callback = [](WGPURequestStatus, Object object, WGPUStringView message, void* to, void*) {
        *static_cast<Answer<Object>*>(to) = {GpuHandle(object), gpu_text(message)};
    };
    info.userdata1 = &answer;
    return info;
}

Answer<WGPUAdapter> request_adapter(WGPUInstance instance) {
    Answer<WGPUAdapter> answer;
    // Without a named backend, a dummy device that draws nothing would answer on machines without a GPU.
    WGPUAdapterOptions options{.backend = WGPUBackend_Vulkan};
    gpu_wait(instance,
             wgpuInstanceRequestAdapter(instance, &options, answer_into<WGPUAdapterCallback>(answer)));
    return answer;
}

Result<void, GpuError> find_adapter(StageGpu& gpu) {
    // The environment belongs to the whole process, so two searches at once could see each other's
    // driver. The lock also guards found_driver.
    static std::mutex one_search;
    static const char* found_driver = nullptr;  // the software driver that worked last time
    std::lock_guard guard(one_search);
    Answer<WGPUAdapter> answer;
    // Once a software driver has worked, later searches skip the plain attempt and go straight to
    // the driver files.
    if (!found_driver) {
        gpu.instance = create_instance();
        answer = request_adapter(gpu.instance);
    }
    for (const char* driver : software_drivers) {
        // After a success the remaining files are passed over, which also keeps gpu.instance the
        // one that the adapter came from.
        if (answer.object || access(driver, R_OK) != 0) continue;
        // Must live until the adapter has been requested, so that the loader sees the variables.
        // Each driver gets a new instance, as an existing one has already looked for its drivers.
        NamedDriver named(driver);
        gpu.instance = create_instance();
        answer = request_adapter(gpu.instance);
        if (answer.object) found_driver = driver;
    }
    if (!answer.object) return fail(GpuError{GpuError::NoAdapter{answer.message}});
    gpu.adapter = answer.object;
    return {};
}

void describe_adapter(StageGpu& gpu) {
    WGPUAdapterInfo info;
    wgpuAdapterGetInfo(gpu.adapter, &info);
    gpu.adapter_name = gpu_text(info.device);
    gpu.driver = gpu_text(info.description);
    // With STAGE_AS_CARD set, a software adapter counts as a card, so create_compositor picks the
    // GPU executor for it. The longer patience below goes by the real type and still applies.
    gpu.software = info.type == WGPUAdapterType_CPU && !std::getenv("STAGE_AS_CARD");
    // Cards can hang; a software driver only waits for its share of a busy processor.
    if (info.type == WGPUAdapterType_CPU) gpu.patience = std::chrono::minutes(10);
    // The strings in info belong to the library, so they are copied above before this frees them.
    wgpuAdapterInfoFreeMembers(info);
}

void device_lost(const WGPUDevice*, WGPUDeviceLostReason reason, WGPUStringView message, void* data, void*) {
    // This is the last report about the device, so the watch that it held is released.
    std::unique_ptr<std::shared_ptr<GpuWatch>> watch(static_cast<std::shared_ptr<GpuWatch>*>(data));
    GpuWatch& to = **watch;
    {
        std::lock_guard guard(to.lock);
        // Destroying the device on purpose also ends up here and is no loss. A failed creation is
        // already reported through the answer to the request.
        if (to.closing || reason == WGPUDeviceLostReason_FailedCreation) return;
        to.loss = gpu_text(message);
    }
    // Called after the lock is released, so that the handler can call gpu_loss without a deadlock.
    if (to.events.lost) to.events.lost(*to.loss);
}

void uncaught_error(const WGPUDevice*, WGPUErrorType, WGPUStringView message, void* data, void*) {
    const GpuWatch& watch = *static_cast<GpuWatch*>(data);
    if (watch.events.error) watch.events.error(gpu_text(message));
}

Result<void, GpuError> open_device(StageGpu& gpu) {
    WGPUDeviceDescriptor descriptor{.label = "stage", .queue = {.label = "stage"}};
    // The loss may be reported at any moment and on any thread, not just during a wait, which is
    // why GpuWatch has a lock.
    descriptor.lost.mode = WGPUCallbackMode_AllowSpontaneous;
    descriptor.lost.callback = device_lost;
    // A separate shared pointer on the heap, owned by the callback. It keeps the watch alive when
    // the report comes after the StageGpu is gone.
    descriptor.lost.userdata1 = new std::shared_ptr<GpuWatch>(gpu.watch);
    descriptor.error.callback = uncaught_error;
    // A plain pointer is enough here, as the loss callback's share keeps the watch alive until the
    // last report.
    descriptor.error.userdata1 = gpu.watch.get();

    Answer<WGPUDevice> answer;
    gpu_wait(gpu.instance,
             wgpuAdapterRequestDevice(gpu.adapter, &descriptor, answer_into<WGPUDeviceCallback>(answer)));
    if (!answer.object) return fail(GpuError{GpuError::NoDevice{answer.message}});
    gpu.device = answer.object;
    gpu.queue = GpuHandle(wgpuDeviceGetQueue(gpu.device));
    wgpuDeviceGetLimits(gpu.device, &gpu.limits);
    return {};
}

}  // namespace

Result<SharedGpu, GpuError> create_stage_gpu(GpuEvents events) {
    // Counts up before use, so identities start at 1 and differ even when devices are created on
    // several threads.
    static std::atomic<uint64_t> identities = 0;
    auto gpu = std::make_shared<StageGpu>();
    gpu->identity = ++identities;
    gpu->pool = std::make_shared<GpuPool>();
    gpu->watch = std::make_shared<GpuWatch>();
    // Must be in place before open_device, since reports can arrive as soon as the device exists.
    gpu->watch->events = std::move(events);
    TRY(find_adapter(*gpu));
    describe_adapter(*gpu);
    TRY(open_device(*gpu));
    return gpu;
}

StageGpu::~StageGpu() {
    // Creation can fail before there is a device, and then there is nothing to destroy.
    if (!device) return;
    {
        // Destroying the device can call device_lost at once, and that takes the same lock. So
        // closing is set first and the lock is released before the call.
        std::lock_guard guard(watch->lock);
        watch->closing = true;
    }
    wgpuDeviceDestroy(device);
}

std::optional<std::string> gpu_loss(const StageGpu& gpu) {
    std::lock_guard guard(gpu.watch->lock);
    return gpu.watch->loss;
}

// Returns whether the work submitted so far was done within the limit. The callback is empty
// because only the outcome of the wait matters.
bool gpu_finish(StageGpu& gpu, std::chrono::nanoseconds limit) {
    WGPUCallbackInfo<WGPUWorkDoneCallback> info;
    info.callback = [](WGPURequestStatus, WGPUStringView, void*, void*) {};
    return gpu_wait(gpu.instance, wgpuQueueOnSubmittedWorkDone(gpu.queue, info), limit);
}

// A limit of zero asks without waiting.
bool gpu_queue_empty(StageGpu& gpu) {
    return gpu_finish(gpu, std::chrono::nanoseconds(0));
}

// Each kind of error has its own sentence here, so a new kind needs a branch too.
std::string fmt_gpu_error(const GpuError& error) {
    return match(
        error.what,
        [](const GpuError::NoAdapter& e) { return fill("쓸 수 있는 GPU를 찾지 못했다: {}", e.reason); },
        [](const GpuError::NoDevice& e) { return fill("GPU 장치를 만들지 못했다: {}", e.reason); },
        [](const GpuError::UnreadableFormat& e) {
            return fill("이 텍스처 형식은 픽셀을 읽어 올 수 없다: {}", texture_format_name(e.format));
        },
        [](const GpuError::UnreadableTexture& e) {
            return fill("이 텍스처는 픽셀을 읽어 올 수 없다: {}", e.reason);
        },
        [](const GpuError::Readback& e) { return fill("픽셀을 읽어 오지 못했다: {}", e.reason); });
}

}  // namespace stage
