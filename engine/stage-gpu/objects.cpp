/*
 * Makes the GPU resources that passes draw with and turns the library's asynchronous errors into
 * returned results. Textures and buffers are created inside a GpuScope, whose close waits for the
 * answers, so a failure is known before the object is handed out. Finished textures carry a
 * deleter that puts them back into the device's pool, where create_stage_texture looks before
 * making a new one. GpuCommands gathers parameter bytes on the CPU and keeps textures alive while
 * passes are recorded; submit uploads the bytes, queues the commands and then lets the textures
 * go.
 */
#include "stage-gpu/objects.h"

#include <cstring>

#include "base/match.h"
#include "base/message.h"
#include "stage-gpu/pool.h"
#include "stage-gpu/wait.h"

namespace stage {
namespace {

struct FormatRow {
    WGPUTextureFormat format;
    std::string_view name;
    uint32_t bytes;
};
// A format without a row here is reported as "Undefined" with 0 bytes per texel.
constexpr FormatRow formats[] = {
    {WGPUTextureFormat_R8Unorm, "R8Unorm", 1},           {WGPUTextureFormat_RG8Unorm, "Rg8Unorm", 2},
    {WGPUTextureFormat_RGBA8Unorm, "Rgba8Unorm", 4},     {WGPUTextureFormat_BGRA8Unorm, "Bgra8Unorm", 4},
    {WGPUTextureFormat_R16Float, "R16Float", 2},         {WGPUTextureFormat_RG16Float, "Rg16Float", 4},
    {WGPUTextureFormat_RGBA16Float, "Rgba16Float", 8},   {WGPUTextureFormat_R32Uint, "R32Uint", 4},
    {WGPUTextureFormat_R32Float, "R32Float", 4},         {WGPUTextureFormat_RGBA32Float, "Rgba32Float", 16},
    {WGPUTextureFormat_Depth32Float, "Depth32Float", 4},
};

const FormatRow* find_format(WGPUTextureFormat format) {
    for (const FormatRow& row : formats)
        if (row.format == format) return &row;
    return nullptr;
}

constexpr std::pair<WGPUFlags, std::string_view> usages[] = {
    {WGPUTextureUsage_CopySrc, "COPY_SRC"},
    {WGPUTextureUsage_CopyDst, "COPY_DST"},
    {WGPUTextureUsage_TextureBinding, "TEXTURE_BINDING"},
    {WGPUTextureUsage_StorageBinding, "STORAGE_BINDING"},
    {WGPUTextureUsage_RenderAttachment, "RENDER_ATTACHMENT"},
};

constexpr uint64_t parameter_chunk = 64 << 10;

std::string device_context(const StageGpu& gpu) {
    return fill("GPU {}", gpu.identity);
}

// Stamps the texture with the current frame for the pool's ageing. The deleter holds only a weak
// reference, so textures in use don't keep the pool alive.
StageTexture share(const StageGpu& gpu, std::unique_ptr<PooledTexture> texture) {
    texture->used = gpu.pool->frame;
    return StageTexture(texture.release(), [pool = std::weak_ptr(gpu.pool)](const GpuTexture* texture) {
        // The pointer was released from a PooledTexture above, so it can be cast back to one. If
        // the pool is gone, this unique_ptr deletes the texture.
        std::unique_ptr<PooledTexture> back(static_cast<PooledTexture*>(const_cast<GpuTexture*>(texture)));
        if (auto to = pool.lock()) to->textures.put(std::move(back));
    });
}

}  // namespace

std::string fmt_gpu_resource_error(const GpuResourceError& error) {
    return match(
        error.what, [](const GpuError& e) { return fmt_gpu_error(e); },
        [](const GpuResourceError::Invalid& e) { return e.message; },
        [](const GpuResourceError::Allocation& e) { return fill("GPU 자원을 만들지 못했다. {}", e.message); },
        [](const GpuResourceError::Validation& e) {
            return fill("GPU 자원 검증에 실패했다. {}", e.message);
        });
}

std::string_view texture_format_name(WGPUTextureFormat format) {
    const FormatRow* row = find_format(format);
    return row ? row->name : "Undefined";
}

uint32_t texel_bytes(WGPUTextureFormat format) {
    const FormatRow* row = find_format(format);
    return row ? row->bytes : 0;
}

// Names follow the order of the table, not of the caller's expression: TextureBinding | CopySrc
// gives "COPY_SRC | TEXTURE_BINDING". Flags without a row are left out, and 0 gives an empty
// string.
std::string texture_usage_names(WGPUFlags usage) {
    std::string names;
    for (auto [flag, name] : usages) {
        if (!(usage & flag)) continue;
        if (!names.empty()) names += " | ";
        names += name;
    }
    return names;
}

GpuResourceError gpu_scope_error(std::string_view context, const GpuFault& fault) {
    std::string message = fill("{} — {}", context, fault.text);
    if (fault.validation) return GpuResourceError::Validation{message};
    return GpuResourceError::Allocation{message};
}

// Each scope catches one kind of error, so three are needed. They go onto a stack that belongs to
// the device, so nested GpuScopes must be closed in the reverse order of their opening.
GpuScope::GpuScope(StageGpu& gpu) : gpu_(&gpu) {
    for (WGPUErrorFilter kind :
         {WGPUErrorFilter_OutOfMemory, WGPUErrorFilter_Internal, WGPUErrorFilter_Validation})
        wgpuDevicePushErrorScope(gpu.device, kind);
}

// Blocks until all three scopes have answered. The last one pushed is popped first, so when
// several caught something, a validation error wins over an internal one, and that over running
// out of memory. A second call, such as the destructor's after an explicit close, finds `gpu_`
// null and does nothing.
std::optional<GpuFault> GpuScope::close() {
    std::optional<GpuFault> first;
    if (!gpu_) return first;
    WGPUCallbackInfo<WGPUScopeCallback> info;
    info.callback = [](WGPURequestStatus, WGPUErrorType type, WGPUStringView message, void* to, void*) {
        auto& first = *static_cast<std::optional<GpuFault>*>(to);
        bool none = type == 0 || type == WGPUErrorType_NoError;
        if (!none && !first) first = GpuFault{type == WGPUErrorType_Validation, gpu_text(message)};
    };
    // The callbacks write to this local variable, so each pop must be waited for before the
    // function returns.
    info.userdata1 = &first;
    for (int i = 0; i < 3; ++i) gpu_wait(gpu_->instance, wgpuDevicePopErrorScope(gpu_->device, info));
    gpu_ = nullptr;
    return first;
}

Result<StageTexture, GpuResourceError> create_stage_texture(StageGpu& gpu, std::string_view label,
                                                            uint32_t width, uint32_t height,
                                                            WGPUTextureFormat format, WGPUFlags more_usage) {
    const WGPUFlags usage = stage_texture_usage | more_usage;
    // Usage must match exactly; a pooled texture with additional flags isn't taken. A reused
    // texture keeps the label it was first made with.
    auto texture = gpu.pool->textures.take([&](const PooledTexture& t) {
        return t.width == width && t.height == height && t.format == format && t.usage == usage;
    });
    if (texture) return share(gpu, std::move(texture));

    WGPUTextureDescriptor descriptor{
        .label = label, .usage = usage, .size = {width, height}, .format = format};
    // One scope covers both the texture and its view. On a fault the unique_ptr frees them, and
    // they never reach the pool.
    GpuScope scope(gpu);
    texture = std::make_unique<PooledTexture>();
    texture->texture = GpuHandle(wgpuDeviceCreateTexture(gpu.device, &descriptor));
    texture->view = GpuHandle(wgpuTextureCreateView(texture->texture, nullptr));
    if (auto fault = scope.close()) {
        std::string context = fill("{} {}×{} {}", label, width, height, texture_format_name(format));
        return fail(gpu_scope_error(context, *fault));
    }
    // The pool search above compares these fields when the texture comes back. Layers, samples and
    // dimension keep their defaults, which describe a single 2D image.
    texture->width = width;
    texture->height = height;
    texture->format = format;
    texture->usage = usage;
    texture->device = gpu.identity;
    return share(gpu, std::move(texture));
}

// Ageing compares a texture's stamp with the new frame number: one last handed out in frame 7 is
// still there in frame 9 and is gone in frame 10.
void age_gpu_pool(StageGpu& gpu) {
    uint64_t frame = ++gpu.pool->frame;
    gpu.pool->textures.age(frame);
    gpu.pool->decoded.age(frame);
    gpu.pool->pixels.age(frame);
}

Result<void, GpuResourceError> check_texture_format_usage(const GpuTexture& texture, WGPUTextureFormat format,
                                                          WGPUFlags usage) {
    // Format must be equal, but usage only has to include every requested flag; further flags do
    // no harm.
    if (texture.dimension == WGPUTextureDimension_2D && texture.layers == 1 && texture.samples == 1 &&
        texture.format == format && (texture.usage & usage) == usage)
        return {};
    return fail(GpuResourceError::Invalid{
        fill("표본 1개인 2D 텍스처 한 장에 {} 형식과 {} 용도가 필요하다. 실제 값은 {}, 깊이 또는 장수 {}, "
             "표본 {}개, {}, {}",
             texture_format_name(format), texture_usage_names(usage), fill("D{}", int(texture.dimension)),
             texture.layers, texture.samples, texture_format_name(texture.format),
             texture_usage_names(texture.usage))});
}

Result<void, GpuResourceError> check_canvas_size(const StageGpu& gpu, uint32_t width, uint32_t height) {
    uint32_t limit = gpu.limits.maxTextureDimension2D;
    if (width >= 1 && height >= 1 && std::max(width, height) <= limit) return {};
    return fail(GpuResourceError::Invalid{
        fill("캔버스 크기 {}×{}가 잘못됐다. 각 변은 1~{}픽셀이어야 한다", width, height, limit)});
}

Result<GpuBuffer, GpuResourceError> create_stage_params_buffer(StageGpu& gpu,
                                                               std::span<const std::byte> bytes,
                                                               WGPUFlags usage) {
    GpuScope scope(gpu);
    // Mapping at creation lets the bytes be written without CopyDst in `usage`. WebGPU requires
    // the size of such a buffer to be a multiple of 4.
    WGPUBufferDescriptor descriptor{
        .label = "stage parameters", .usage = usage, .size = bytes.size(), .mappedAtCreation = true};
    GpuBuffer made{GpuHandle(wgpuDeviceCreateBuffer(gpu.device, &descriptor)), 0, bytes.size()};
    if (auto fault = scope.close()) return fail(gpu_scope_error(device_context(gpu), *fault));
    void* mapped = made.buffer ? wgpuBufferGetMappedRange(made.buffer, 0, bytes.size()) : nullptr;
    if (!mapped) return fail(GpuResourceError::Allocation{"the buffer can't be written"});
    std::memcpy(mapped, bytes.data(), bytes.size());
    // The queue refuses work that uses a mapped buffer, so this must come before the buffer is
    // returned.
    wgpuBufferUnmap(made.buffer);
    return made;
}

GpuCommands::GpuCommands(StageGpu& gpu)
    : gpu(gpu), encoder(wgpuDeviceCreateCommandEncoder(gpu.device, nullptr)) {}

// Only reserves a place and copies the bytes to CPU memory; submit uploads them. The returned
// block is good for this submission only, since later ones write over the same shared buffers.
Result<GpuBuffer, GpuResourceError> GpuCommands::parameters(std::span<const std::byte> bytes) {
    // Both alignments are powers of two, so a multiple of the larger suits uniform and storage
    // bindings alike.
    const uint64_t step =
        std::max(gpu.limits.minUniformBufferOffsetAlignment, gpu.limits.minStorageBufferOffsetAlignment);
    // Rounds up to whole steps: with a step of 256, 16 bytes take 256 and 300 take 512.
    const uint64_t size = (bytes.size() + step - 1) / step * step;
    if (chunks_.empty() || chunks_.back().bytes.size() + size > chunks_.back().capacity) {
        // All submissions share chunks of the usual size; a larger block gets its own buffer.
        std::vector<GpuHandle<WGPUBuffer>>& shared = gpu.pool->parameters;
        const bool usual = size <= parameter_chunk;
        // The chunk's number in this submission selects the shared buffer. A large block leaves
        // its slot empty: usual, large, usual takes slots 0 and 2.
        const size_t place = chunks_.size();
        shared.resize(std::max(shared.size(), place + 1));
        GpuHandle<WGPUBuffer> buffer = usual ? shared[place] : GpuHandle<WGPUBuffer>();
        const uint64_t capacity = usual ? parameter_chunk : size;
        if (!buffer) {
            GpuScope scope(gpu);
            WGPUBufferDescriptor descriptor{
                .label = "stage parameters",
                .usage = WGPUBufferUsage_Uniform | WGPUBufferUsage_Storage | WGPUBufferUsage_CopyDst,
                .size = capacity};
            buffer = GpuHandle(wgpuDeviceCreateBuffer(gpu.device, &descriptor));
            if (auto fault = scope.close()) return fail(gpu_scope_error(device_context(gpu), *fault));
            // Kept only after the scope reported no fault, so a failed buffer isn't found by the
            // next submission.
            if (usual) shared[place] = buffer;
        }
        chunks_.push_back({std::move(buffer), {}, capacity});
    }
    Chunk& chunk = chunks_.back();
    // The size is that of the real data, without padding, so arrayLength in a shader counts only
    // the caller's elements.
    GpuBuffer block{chunk.buffer, chunk.bytes.size(), bytes.size()};
    chunk.bytes.insert(chunk.bytes.end(), bytes.begin(), bytes.end());
    // Pads with zeros to the next step, which keeps the following block's offset aligned.
    chunk.bytes.resize(block.offset + size);
    return block;
}

void GpuCommands::copy(const StageTexture& from, WGPUOrigin from_at, const StageTexture& to, WGPUOrigin to_at,
                       uint32_t width, uint32_t height) {
    WGPUTexelTexture source{.texture = from->texture, .origin = from_at};
    WGPUTexelTexture target{.texture = to->texture, .origin = to_at};
    WGPUExtent size{width, height};
    wgpuCommandEncoderCopyTextureToTexture(encoder, &source, &target, &size);
    hold(from);
    hold(to);
}

// The scope also covers finishing the encoder, where WebGPU reports mistakes made while recording.
Result<void, GpuResourceError> GpuCommands::submit(std::string_view context) {
    GpuScope scope(gpu);
    // Queue operations run in order, so these writes land after earlier submissions have read the
    // shared buffers and before this one does.
    for (const Chunk& chunk : chunks_)
        wgpuQueueWriteBuffer(gpu.queue, chunk.buffer, 0, chunk.bytes.data(), chunk.bytes.size());
    GpuHandle<WGPUCommandBuffer> commands(wgpuCommandEncoderFinish(encoder, nullptr));
    WGPUCommandBuffer list[] = {commands};
    wgpuQueueSubmit(gpu.queue, 1, list);
    // From here the pool may give the textures out again. Work submitted later runs after these
    // commands, so it can't disturb them.
    held_.clear();
    chunks_.clear();
    if (auto fault = scope.close()) return fail(gpu_scope_error(context, *fault));
    return {};
}

Result<void, GpuResourceError> GpuCommands::submit() {
    return submit(device_context(gpu));
}

}  // namespace stage
