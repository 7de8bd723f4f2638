// The objects that passes are made of: textures, parameters and commands. Each is checked when it is created.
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
    };  // refused before it reached the GPU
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

// The names for messages: Rgba16Float, TEXTURE_BINDING.
std::string_view texture_format_name(WGPUTextureFormat format);
std::string texture_usage_names(WGPUFlags usage);
uint32_t texel_bytes(WGPUTextureFormat format);  // 0 for formats that the engine never draws into

// An error text from the GPU library.
struct GpuFault {
    bool validation = false;
    std::string text;
};
GpuResourceError gpu_scope_error(std::string_view context, const GpuFault& fault);

// Catches errors of everything created until it is closed. It takes only a microsecond, so every object has
// its own scope and its message can name the object.
class GpuScope {
  public:
    explicit GpuScope(StageGpu& gpu);
    ~GpuScope() { close(); }
    GpuScope(const GpuScope&) = delete;

    std::optional<GpuFault> close();  // returns the first error

  private:
    StageGpu* gpu_;
};

struct GpuTexture {
    GpuHandle<WGPUTexture> texture{};
    GpuHandle<WGPUTextureView> view{};  // for the whole texture
    uint32_t width = 0, height = 0;
    uint32_t layers = 1;  // or the depth
    uint32_t samples = 1;
    WGPUTextureDimension dimension = WGPUTextureDimension_2D;
    WGPUTextureFormat format = WGPUTextureFormat_RGBA16Float;
    WGPUFlags usage = 0;
    uint64_t device = 0;  // identity of its StageGpu
};
using StageTexture = std::shared_ptr<const GpuTexture>;

constexpr WGPUFlags stage_texture_usage = WGPUTextureUsage_CopySrc | WGPUTextureUsage_CopyDst |
                                          WGPUTextureUsage_TextureBinding | WGPUTextureUsage_RenderAttachment;

// Creates a texture to draw into, read in shaders and copy. For a software driver this costs as much as a
// pass, so textures are returned to the device's pool and reused. A new texture may contain anything, so draw
// or write all of it. `more_usage`: WGPUTextureUsage_StorageBinding if compute shaders write to it.
Result<StageTexture, GpuResourceError> create_stage_texture(
    StageGpu& gpu, std::string_view label, uint32_t width, uint32_t height,
    WGPUTextureFormat format = WGPUTextureFormat_RGBA16Float, WGPUFlags more_usage = 0);
// Call this after each frame. Frees pooled textures and pixel memory that recent frames didn't need.
void age_gpu_pool(StageGpu& gpu);

// Checks for a single-sample 2D texture with this format and at least these usages.
Result<void, GpuResourceError> check_texture_format_usage(const GpuTexture& texture, WGPUTextureFormat format,
                                                          WGPUFlags usage = WGPUTextureUsage_TextureBinding);
// Each side must be between 1 and the device's limit. The message begins with "캔버스 크기".
Result<void, GpuResourceError> check_canvas_size(const StageGpu& gpu, uint32_t width, uint32_t height);

// A buffer that shaders read. For the parameters of a single pass, use GpuCommands::parameters instead.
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

// Commands for one submission. Keeps the textures that they use, so that the pool can't give them out again
// before the commands are submitted.
class GpuCommands {
  public:
    explicit GpuCommands(StageGpu& gpu);

    StageGpu& gpu;
    GpuHandle<WGPUCommandEncoder> encoder;

    // Adds parameters (uniform) or an array (read-only storage) that exist until the work is done. All of
    // them share one buffer, which is written only once.
    Result<GpuBuffer, GpuResourceError> parameters(std::span<const std::byte> bytes);
    void hold(StageTexture texture) { held_.push_back(std::move(texture)); }
    void copy(const StageTexture& from, WGPUOrigin from_at, const StageTexture& to, WGPUOrigin to_at,
              uint32_t width, uint32_t height);

    // Nothing may be recorded after this. `context` names the work in error messages.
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
