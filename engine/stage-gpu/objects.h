// What passes are made of: textures, parameter blocks and commands, each checked when it is made.
#pragma once

#include <cstddef>
#include <span>
#include <string_view>
#include <vector>

#include "stage-gpu/device.h"

namespace stage {

struct GpuResourceError {
    struct Invalid {
        std::string message;
    };  // refused before the GPU saw it
    struct Allocation {
        std::string message;
    };  // out of memory, or an internal error
    struct Validation {
        std::string message;
    };
    std::variant<GpuError, Invalid, Allocation, Validation> what;

    template <class T>
    requires std::constructible_from<decltype(what), T> GpuResourceError(T why) : what(std::move(why)) {}
};
std::string fmt_gpu_resource_error(const GpuResourceError& error);

// The names in messages: Rgba16Float, TEXTURE_BINDING.
std::string_view texture_format_name(WGPUTextureFormat format);
std::string texture_usage_names(WGPUFlags usage);
uint32_t texel_bytes(WGPUTextureFormat format);  // 0 for formats that the engine doesn't draw into

// An error text of the GPU library.
struct GpuFault {
    bool validation = false;
    std::string text;
};
GpuResourceError gpu_scope_error(std::string_view context, const GpuFault& fault);

// Catches the errors of everything made until it is closed. A microsecond each, so every object has its own
// and the message can name it.
class GpuScope {
  public:
    explicit GpuScope(StageGpu& gpu);
    ~GpuScope() { close(); }
    GpuScope(const GpuScope&) = delete;

    std::optional<GpuFault> close();  // the first error

  private:
    StageGpu* gpu_;
};

struct GpuTexture {
    GpuHandle<WGPUTexture> texture{};
    GpuHandle<WGPUTextureView> view{};  // of the whole texture
    uint32_t width = 0, height = 0;
    uint32_t layers = 1;  // or the depth
    uint32_t samples = 1;
    WGPUTextureDimension dimension = WGPUTextureDimension_2D;
    WGPUTextureFormat format = WGPUTextureFormat_RGBA16Float;
    WGPUFlags usage = 0;
    uint64_t device = 0;  // the identity of its StageGpu
};
using StageTexture = std::shared_ptr<const GpuTexture>;

constexpr WGPUFlags stage_texture_usage = WGPUTextureUsage_CopySrc | WGPUTextureUsage_CopyDst |
                                          WGPUTextureUsage_TextureBinding | WGPUTextureUsage_RenderAttachment;

// For drawing into, reading in shaders and copies. Making one costs a software driver as much as a pass, so
// textures go back to the device's pool: a new one holds whatever was left in it. Draw or write all of it.
// `more_usage`: WGPUTextureUsage_StorageBinding for those that compute shaders write.
Result<StageTexture, GpuResourceError> create_stage_texture(
    StageGpu& gpu, std::string_view label, uint32_t width, uint32_t height,
    WGPUTextureFormat format = WGPUTextureFormat_RGBA16Float, WGPUFlags more_usage = 0);
// After each frame: lets go of pooled textures and pixel memory that the last frames didn't need.
void age_gpu_pool(StageGpu& gpu);

// A single-sample 2D texture of that format with at least these usages?
Result<void, GpuResourceError> check_texture_format_usage(const GpuTexture& texture, WGPUTextureFormat format,
                                                          WGPUFlags usage = WGPUTextureUsage_TextureBinding);
// "캔버스 크기 …": each side 1 to the device's limit.
Result<void, GpuResourceError> check_canvas_size(const StageGpu& gpu, uint32_t width, uint32_t height);

// A buffer that shaders read. Blocks for a single pass go to GpuCommands::parameters instead.
struct GpuBuffer {
    GpuHandle<WGPUBuffer> buffer;
    uint64_t offset = 0, size = 0;
};
Result<GpuBuffer, GpuResourceError> create_stage_params_buffer(StageGpu& gpu,
                                                               std::span<const std::byte> bytes,
                                                               WGPUFlags usage);

template <class T>
std::span<const std::byte> bytes_of(const T& block) {
    return std::as_bytes(std::span(&block, 1));
}

// Commands for one submission. It holds the textures that they use, so that the pool can't hand them out
// before the commands are on their way.
class GpuCommands {
  public:
    explicit GpuCommands(StageGpu& gpu);

    StageGpu& gpu;
    GpuHandle<WGPUCommandEncoder> encoder;

    // A parameter block (uniform) or an array (read-only storage) that lives as long as the submission. All
    // of them share one buffer, written once.
    Result<GpuBuffer, GpuResourceError> parameters(std::span<const std::byte> bytes);
    void hold(StageTexture texture) { held_.push_back(std::move(texture)); }
    void copy(const StageTexture& from, WGPUOrigin from_at, const StageTexture& to, WGPUOrigin to_at,
              uint32_t width, uint32_t height);

    // Nothing may be recorded afterwards. `context` names the work in a message.
    Result<void, GpuResourceError> submit(std::string_view context);
    Result<void, GpuResourceError> submit();  // "GPU" and the device's identity

  private:
    struct Chunk {
        GpuHandle<WGPUBuffer> buffer;
        std::vector<std::byte> bytes;
        uint64_t capacity;
    };
    std::vector<StageTexture> held_;
    std::vector<Chunk> chunks_;
};

}  // namespace stage
