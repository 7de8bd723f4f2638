/*
 * Copies pixels of textures into a buffer that the CPU can map, then strips the row padding that
 * such copies need. Both ways of reading share two halves: begin_read submits the copies and asks
 * for the mapping, and end_read waits for it until a deadline and copies the rows out.
 * gpu_read_texture uses a buffer of its own for a single blocking read. The two-step way borrows
 * the buffer of a PixelReadback: start_pixel_read takes it out, and finish_pixel_read puts it back
 * only on success. read_texture_pixels runs these two steps and appends the result to the caller's
 * vector.
 */
#include "stage-gpu/readback.h"

#include <cstring>

#include "base/message.h"
#include "stage-gpu/wait.h"

namespace stage {
namespace {

using Clock = std::chrono::steady_clock;

// When textures are copied to buffers or back, the length of a row must be a multiple of 256 bytes.
uint64_t padded_row(uint64_t bytes) {
    // Rounds up, and leaves exact multiples alone: 260 bytes become 512, 256 stay 256.
    return (bytes + 255) / 256 * 256;
}

Result<GpuHandle<WGPUBuffer>, GpuResourceError> create_staging(StageGpu& gpu, std::string_view label,
                                                               uint64_t size) {
    // The scope must be open before the buffer is created, so that close() can report a failed
    // creation as an error of this call.
    GpuScope scope(gpu);
    WGPUBufferDescriptor descriptor{
        .label = label, .usage = WGPUBufferUsage_MapRead | WGPUBufferUsage_CopyDst, .size = size};
    GpuHandle buffer(wgpuDeviceCreateBuffer(gpu.device, &descriptor));
    if (auto fault = scope.close()) return fail(gpu_scope_error(fill("GPU {}", gpu.identity), *fault));
    return buffer;
}

// Copies the regions one after another into the buffer and asks to map it.
PixelRead begin_read(StageGpu& gpu, GpuHandle<WGPUBuffer> buffer, const GpuTexture& texture,
                     std::vector<PixelRect> regions) {
    // 64 bits wide, so that the products with width and height below are computed in 64 bits too.
    const uint64_t texel = texel_bytes(texture.format);
    GpuHandle encoder(wgpuDeviceCreateCommandEncoder(gpu.device, nullptr));
    // `offset` counts padded rows in the buffer, `bytes` only the pixels. For 4-byte texels and
    // regions of 2×2 and 1×1, the copies start at 0 and 512 and end at 768, while `bytes` is 16 +
    // 4 = 20.
    uint64_t offset = 0, bytes = 0;
    for (const PixelRect& region : regions) {
        uint64_t row = padded_row(texel * region.width);
        // The casts need origins that aren't negative; start_pixel_read refuses others, and
        // gpu_read_texture passes 0, 0.
        WGPUTexelTexture from{.texture = texture.texture, .origin = {uint32_t(region.x), uint32_t(region.y)}};
        WGPUTexelBuffer to{{offset, uint32_t(row), region.height}, buffer};
        WGPUExtent size{region.width, region.height};
        wgpuCommandEncoderCopyTextureToBuffer(encoder, &from, &to, &size);
        offset += row * region.height;
        bytes += texel * region.width * region.height;
    }
    GpuHandle commands(wgpuCommandEncoderFinish(encoder, nullptr));
    WGPUCommandBuffer list[] = {commands};
    wgpuQueueSubmit(gpu.queue, 1, list);

    // The deadline runs from the submission, not from the moment when somebody starts to wait in
    // end_read.
    PixelRead read{std::move(regions), buffer, {}, {}, Clock::now() + gpu.patience, {}, bytes};
    WGPUCallbackInfo<WGPUWorkDoneCallback> done;
    // Nothing to do here: end_read waits for the future itself.
    done.callback = [](WGPURequestStatus, WGPUStringView, void*, void*) {};
    read.done = wgpuQueueOnSubmittedWorkDone(gpu.queue, done);

    // The answer may arrive after the read was abandoned, so both sides share the memory.
    using Failure = std::shared_ptr<std::optional<std::string>>;
    read.failure = std::make_shared<std::optional<std::string>>();
    WGPUCallbackInfo<WGPUMapCallback> mapped;
    mapped.callback = [](WGPURequestStatus status, WGPUStringView, void* to, void*) {
        std::unique_ptr<Failure> failure(static_cast<Failure*>(to));
        if (status != WGPURequestStatus_Success)
            **failure = "Error occurred when trying to async map a buffer";
    };
    // The callback gets its own shared_ptr on the heap and deletes it when it runs, so the
    // optional outlives a PixelRead that was dropped earlier.
    mapped.userdata1 = new Failure(read.failure);
    // Maps just the part that the copies fill, which is the same size that end_read computes
    // again.
    read.mapped = wgpuBufferMapAsync(buffer, WGPUMapMode_Read, 0, offset, mapped);
    return read;
}

// `texel` must be the texel size of the texture that was read, and `out` must have room for
// read.bytes. The two waits share one deadline, so the second gets only what the first left over.
// The failure is looked at after the second wait, because the map callback is what writes it.
Result<void, GpuError> end_read(StageGpu& gpu, const PixelRead& read, uint32_t texel, uint8_t* out) {
    // Clamped to zero, so that a deadline in the past still gives a valid wait.
    auto left = [&] { return std::max<std::chrono::nanoseconds>(read.deadline - Clock::now(), {}); };
    if (!gpu_wait(gpu.instance, read.done, left()))
        return fail(GpuError{
            GpuError::Readback{"The requested Wait timed out before the submission was completed."}});
    if (!gpu_wait(gpu.instance, read.mapped, left()))
        return fail(GpuError{GpuError::Readback{"timed out waiting on channel"}});
    if (*read.failure) return fail(GpuError{GpuError::Readback{**read.failure}});

    uint64_t size = 0;
    for (const PixelRect& r : read.regions) size += padded_row(uint64_t(texel) * r.width) * r.height;
    auto* from = static_cast<const uint8_t*>(wgpuBufferGetConstMappedRange(read.buffer, 0, size));
    if (!from) return fail(GpuError{GpuError::Readback{"the mapped buffer can't be read"}});
    for (const PixelRect& region : read.regions) {
        const size_t row = size_t(texel) * region.width, padded = padded_row(row);
        // If rows have no padding, the region is copied in one block: 64 RGBA8 pixels are exactly
        // 256 bytes. With 65 pixels, each row is its own block of 260 bytes, and `from` advances
        // by 512. Regions must have at least one row, as the height is divided by the number of
        // blocks.
        const uint32_t blocks = row == padded ? 1 : region.height;
        const size_t block = row * (region.height / blocks);
        for (uint32_t i = 0; i < blocks; ++i, out += block, from += row == padded ? block : padded)
            std::memcpy(out, from, block);
    }
    // A buffer can't be the target of a new copy while it is mapped, and finish_pixel_read hands
    // this one on for the next read.
    wgpuBufferUnmap(read.buffer);
    return {};
}

}  // namespace

Result<std::vector<uint8_t>, GpuError> gpu_read_texture(StageGpu& gpu, const GpuTexture& texture) {
    // All checks come before any GPU call, and the first one that fails decides the message.
    if (texture.format != WGPUTextureFormat_RGBA8Unorm && texture.format != WGPUTextureFormat_RGBA16Float)
        return fail(GpuError{GpuError::UnreadableFormat{texture.format}});
    auto refuse = [](std::string_view why) {
        return fail(GpuError{GpuError::UnreadableTexture{std::string(why)}});
    };
    if (texture.dimension != WGPUTextureDimension_2D || texture.layers != 1)
        return refuse("2D 텍스처 한 장이 아니다");
    if (texture.samples != 1) return refuse("표본이 여러 개다");
    if (!(texture.usage & WGPUTextureUsage_CopySrc)) return refuse("COPY_SRC 용도가 없다");
    const uint32_t texel = texel_bytes(texture.format);
    // Includes the padding, since this is what the buffer must hold.
    const uint64_t size = padded_row(uint64_t(texel) * texture.width) * texture.height;
    if (size > gpu.limits.maxBufferSize) return refuse("한 번에 읽기에는 너무 크다");

    auto buffer = create_staging(gpu, "stage readback", size);
    if (!buffer) return fail(GpuError{GpuError::Readback{fmt_gpu_resource_error(buffer.error())}});
    PixelRead read = begin_read(gpu, *buffer, texture, {{0, 0, texture.width, texture.height}});
    std::vector<uint8_t> pixels(read.bytes);
    TRY(end_read(gpu, read, texel, pixels.data()));
    return pixels;
}

Result<PixelReadback, GpuResourceError> create_pixel_readback(StageGpu& gpu, uint32_t width,
                                                              uint32_t height) {
    TRY(check_canvas_size(gpu, width, height));
    // Sized for the whole picture with 4 bytes per pixel, which is why start_pixel_read accepts
    // only RGBA8 and BGRA8.
    PixelReadback target{.width = width, .height = height, .size = padded_row(uint64_t(width) * 4) * height};
    if (target.size > gpu.limits.maxBufferSize)
        return fail(
            GpuResourceError::Invalid{fill("픽셀 읽기에 {}바이트가 필요한데 장치 버퍼 한도는 {}바이트다",
                                           target.size, gpu.limits.maxBufferSize)});
    target.buffer = TRY(create_staging(gpu, "staging", target.size));
    return target;
}

Result<PixelRead, GpuResourceError> start_pixel_read(StageGpu& gpu, PixelReadback& target,
                                                     const GpuTexture& texture,
                                                     std::span<const PixelRect> regions) {
    using Invalid = GpuResourceError::Invalid;
    const bool bytes =
        texture.format == WGPUTextureFormat_RGBA8Unorm || texture.format == WGPUTextureFormat_BGRA8Unorm;
    if (!bytes || texture.width != target.width || texture.height != target.height)
        return fail(Invalid{fill("읽기 버퍼에 {}×{} RGBA8 또는 BGRA8 텍스처가 필요하다. 입력은 {}×{} {}이다",
                                 target.width, target.height, texture.width, texture.height,
                                 texture_format_name(texture.format))});
    TRY(check_texture_format_usage(texture, texture.format, WGPUTextureUsage_CopySrc));

    // Copied, because the regions are needed again in end_read, when the caller's span may be
    // gone.
    std::vector<PixelRect> areas(regions.begin(), regions.end());
    if (areas.empty()) areas = {{0, 0, texture.width, texture.height}};
    for (const PixelRect& r : areas)
        if (r.empty() || r.x < 0 || r.y < 0 || r.right() > texture.width || r.bottom() > texture.height)
            return fail(Invalid{"픽셀 읽기 영역이 잘못되었습니다"});
    // Padding counts here, so many small regions can be too large together. A 6×4 target has 4 ×
    // 256 = 1024 bytes, enough for four rows of any regions; a fifth row is refused even if it is
    // one pixel wide.
    uint64_t size = 0;
    for (const PixelRect& r : areas)
        if ((size += padded_row(uint64_t(r.width) * 4) * r.height) > target.size)
            return fail(Invalid{"픽셀 읽기 영역이 버퍼보다 큽니다"});

    // The buffer is returned only after a successful read.
    if (!target.buffer) target.buffer = TRY(create_staging(gpu, "staging", target.size));
    // Leaves null in the target, so a second read started before this one ends creates its own
    // buffer instead of sharing one that is being mapped.
    return begin_read(gpu, std::exchange(target.buffer, {}), texture, std::move(areas));
}

Result<void, GpuResourceError> finish_pixel_read(StageGpu& gpu, PixelReadback& target, PixelRead read,
                                                 uint8_t* out) {
    // On failure this returns before the buffer is put back. The mapping may still be pending
    // then, and the next start_pixel_read creates a new buffer.
    TRY(end_read(gpu, read, 4, out));
    target.buffer = std::move(read.buffer);
    return {};
}

Result<void, GpuResourceError> read_texture_pixels(StageGpu& gpu, PixelReadback& target,
                                                   const GpuTexture& texture,
                                                   std::span<const PixelRect> regions,
                                                   std::vector<uint8_t>& out) {
    PixelRead read = TRY(start_pixel_read(gpu, target, texture, regions));
    // If the start fails, `out` hasn't been touched yet. If the finish fails, it is cut back to
    // this size, so earlier contents survive either way.
    const size_t before = out.size();
    out.resize(before + read.bytes);
    auto finished = finish_pixel_read(gpu, target, std::move(read), out.data() + before);
    if (!finished) out.resize(before);
    return finished;
}

}  // namespace stage
