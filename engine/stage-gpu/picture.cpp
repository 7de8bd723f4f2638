/*
 * Keeps one picture in whichever forms it is needed: bytes in memory, a texture for each device,
 * smaller versions and decoded pixels. A picture starts from one source, and `texture` and
 * `pixels` first let `draw` run any postponed work, then derive the missing form and store it in
 * the shared `Places`. Pictures that can be read from a file again may lose their pixels:
 * `begin_frame` counts idle frames, `spare_bytes` tells what could go, and `let_go` drops it.
 * Memory for pixels drawn row by row comes from the device's pool and returns there.
 */
#include "stage-gpu/picture.h"

#include <mutex>

#include "base/memory.h"
#include "base/parallel.h"
#include "stage-gpu/passes/reduce.h"
#include "stage-gpu/pool.h"
#include "stage-gpu/readback.h"
#include "stage-gpu/upload.h"

namespace stage {

namespace {

// A frame may be drawn a little after the next ones have begun.
constexpr int frames_until_spare = 3;

}  // namespace

// Sits behind a shared pointer, which is why const methods can fill and empty it. The functions
// stored here are called with the lock held, so they must not call locking methods of the same
// picture.
struct Picture::Places {
    std::mutex lock;  // devices in several threads may use the picture
    PixelBytes pixels;
    PictureRows rows;                    // until the pixels exist
    PictureMaker make;                   // likewise
    std::vector<StageTexture> textures;  // one per device
    bool asked = false;                  // whether decoded pixels were wanted before
    // Weak, so that the picture alone doesn't keep decoded pixels alive.
    std::weak_ptr<DecodedPixels> decoded;
    std::weak_ptr<void> counted;  // counts it as kept memory

    PictureReader read_again;  // reads the file again
    bool needed = false;       // whether anybody needed the pixels themselves
    int idle = 0;              // frames since they were last needed
    struct Smaller {
        Picture picture;
        bool gamma;
        int idle = 0;
        bool is_spare() const { return idle >= frames_until_spare; }
    };
    std::vector<Smaller> smaller;

    // Without a way to read the file again the pixels would be lost for good, so such pictures
    // have none to spare.
    bool has_spare_pixels() const { return read_again && pixels && idle >= frames_until_spare; }
    void need_pixels() { needed = true, idle = 0; }
    // The caller holds the lock.
    Result<PixelBytes, GpuResourceError> read() {
        if (pixels || !read_again) return pixels;
        auto made = read_again();
        if (!made) return fail(GpuResourceError::Invalid{std::move(made).error()});
        return *std::move(made);
    }
};

Picture::Picture(PixelBytes pixels, uint32_t width, uint32_t height, PixelRepresentation representation)
    : places_(std::make_shared<Places>()), width_(width), height_(height), representation_(representation) {
    places_->pixels = std::move(pixels);
}

Picture::Picture(StageTexture texture, PixelRepresentation representation)
    : places_(std::make_shared<Places>()),
      width_(texture->width),
      height_(texture->height),
      representation_(representation) {
    places_->textures = {std::move(texture)};
}

Picture::Picture(PictureRows rows, uint32_t width, uint32_t height, PixelRepresentation representation)
    : places_(std::make_shared<Places>()), width_(width), height_(height), representation_(representation) {
    places_->rows = std::move(rows);
}

Picture::Picture(PictureMaker make, uint32_t width, uint32_t height, PixelRepresentation representation)
    : places_(std::make_shared<Places>()), width_(width), height_(height), representation_(representation) {
    places_->make = std::move(make);
}

// The bytes of a file are straight 8-bit sRGB, the form that `reduce_picture` expects. `reduced`
// relies on this by refusing pictures without a reader.
Picture::Picture(PixelBytes pixels, PictureReader read_again, uint32_t width, uint32_t height)
    : Picture(std::move(pixels), width, height, PixelRepresentation::SrgbStraight8) {
    places_->read_again = std::move(read_again);
}

StageTexture Picture::texture_here() const {
    std::lock_guard guard(places_->lock);
    return places_->textures.empty() ? nullptr : places_->textures.front();
}

PixelBytes Picture::pixels_here() const {
    std::lock_guard guard(places_->lock);
    return places_->pixels;
}

PictureRows Picture::rows_here() const {
    std::lock_guard guard(places_->lock);
    return places_->rows;
}

bool Picture::waits() const {
    std::lock_guard guard(places_->lock);
    return places_->make != nullptr;
}

// Does nothing unless the picture is still to be made.
void Picture::draw(StageGpu& gpu) const {
    // Held until the picture is complete, so a second thread waits and then finds nothing left to
    // make.
    std::lock_guard guard(places_->lock);
    if (places_->make) {
        places_->pixels = places_->make();
        places_->make = nullptr;
    }
    if (!places_->rows) return;
    // Asks for no rows, before several threads call the function at once, so any preparation it
    // does on its first call can happen on this thread alone.
    places_->rows(0, 0, nullptr);
    const std::shared_ptr<uint8_t> pixels = create_pixel_memory(gpu, bytes());
    const size_t row = bytes() / height_;
    parallel_ranges(height_, 8, [&](size_t begin, size_t end) {
        places_->rows(uint32_t(begin), uint32_t(end), pixels.get() + begin * row);
    });
    places_->pixels = pixels;
    places_->rows = nullptr;
}

Result<StageTexture, GpuResourceError> Picture::texture(StageGpu& gpu) const {
    // Has to come before the lock, because `draw` takes the same mutex and that can't be locked
    // twice by one thread.
    draw(gpu);
    std::lock_guard guard(places_->lock);
    places_->need_pixels();
    for (const StageTexture& texture : places_->textures)
        if (texture->device == gpu.identity) return texture;
    places_->pixels = TRY(places_->read());
    // There are no bytes and no file, so the picture exists only as a texture of another device,
    // which can't be used here.
    if (!places_->pixels)
        return fail(GpuResourceError::Invalid{"레이어 텍스처를 만든 GPU와 엔진 장치가 다르다"});
    auto texture =
        TRY(create_stage_texture(gpu, "stage picture", width_, height_, texture_format_of(representation_)));
    write_texture(gpu, *texture, places_->pixels.get());
    places_->textures.push_back(texture);
    return texture;
}

Result<PixelBytes, GpuResourceError> Picture::pixels(StageGpu& gpu) const {
    draw(gpu);
    // Reading back from the GPU is the last resort, for pictures that exist only as a texture.
    // `media_pixels` and `texture` lock for themselves, so no lock is held across these calls.
    if (PixelBytes here = TRY(media_pixels())) return here;
    auto read = std::make_shared<std::vector<uint8_t>>(TRY(gpu_read_texture(gpu, *TRY(texture(gpu)))));
    std::lock_guard guard(places_->lock);
    places_->pixels = PixelBytes(read, read->data());
    // A software driver's textures are in the same memory, so one copy is enough.
    if (gpu.software) places_->textures.clear();
    return places_->pixels;
}

// Doesn't draw, so a picture that still waits to be made gives null, as does one that is only a
// texture.
Result<PixelBytes, GpuResourceError> Picture::media_pixels() const {
    std::lock_guard guard(places_->lock);
    places_->need_pixels();
    return places_->pixels = TRY(places_->read());
}

// Returns an empty picture if the original should be used: when `size_to_keep` sees no gain or
// when there is no file to read again. The lock is held throughout, so two threads don't make the
// same smaller picture twice.
Result<Picture, GpuResourceError> Picture::reduced(double times_smaller, bool gamma) const {
    const FrameSize size{width_, height_};
    const auto wanted = size_to_keep(size, times_smaller);
    std::lock_guard guard(places_->lock);
    if (!wanted || !places_->read_again) return Picture();
    for (Places::Smaller& kept : places_->smaller) {
        // Sizes go in steps, so nearby factors find the same entry. The two gamma settings need
        // separate ones because their pixels differ.
        if (FrameSize{kept.picture.width(), kept.picture.height()} != *wanted || kept.gamma != gamma)
            continue;
        kept.idle = 0;
        return kept.picture;
    }
    // Pixels that are read only for this aren't kept.
    const PixelBytes pixels = TRY(places_->read());
    const Picture made(reduce_picture(pixels.get(), size, *wanted, gamma), wanted->width, wanted->height,
                       gamma ? PixelRepresentation::SrgbPremul16F : PixelRepresentation::LinearPremul16F);
    places_->smaller.push_back({made, gamma});
    // If nobody has ever needed the full pixels, they can go right away instead of after three
    // frames. `needed` isn't reset, so one use is enough to bring back the normal wait.
    if (!places_->needed) places_->idle = frames_until_spare;
    return made;
}

void Picture::begin_frame() const {
    std::lock_guard guard(places_->lock);
    ++places_->idle;
    for (Places::Smaller& kept : places_->smaller) ++kept.idle;
}

uint64_t Picture::spare_bytes() const {
    std::lock_guard guard(places_->lock);
    uint64_t spare = places_->has_spare_pixels() ? bytes() : 0;
    for (const Places::Smaller& kept : places_->smaller)
        if (kept.is_spare()) spare += kept.picture.bytes();
    return spare;
}

void Picture::let_go() const {
    std::lock_guard guard(places_->lock);
    // Drops only this picture's hold; whoever still has the bytes or a texture keeps them. The
    // next `texture` or `pixels` reads the file again.
    if (places_->has_spare_pixels()) places_->pixels = nullptr, places_->textures.clear();
    std::erase_if(places_->smaller, [](const Places::Smaller& kept) { return kept.is_spare(); });
}

PixelBytes Picture::decoded(StageGpu& gpu, bool gamma, const std::function<PixelBytes()>& decode) const {
    std::lock_guard guard(places_->lock);
    // The first request only leaves a mark and gets null, so a picture that is wanted once takes
    // no kept memory. Callers must be ready for null later too, when the pool's limit is reached.
    if (!std::exchange(places_->asked, true)) return nullptr;
    auto kept = places_->decoded.lock();
    if (!kept || kept->gamma != gamma) {
        // Decoded pixels take 8 bytes each: 1920 × 1080 needs 16,588,800.
        const uint64_t size = uint64_t(width_) * height_ * 8;
        if (*gpu.pool->kept + size > gpu.pool->max_kept) return nullptr;
        kept = std::make_shared<DecodedPixels>(decode(), gamma, count_kept(*gpu.pool, size));
        gpu.pool->decoded.add(kept);
        places_->decoded = kept;
    }
    kept->used = gpu.pool->frame.load();
    return kept->pixels;
}

// Holders share one count, so the picture's bytes are counted once however many ask, for as long
// as one of them lives.
std::shared_ptr<void> Picture::count_as_kept(StageGpu& gpu) const {
    std::lock_guard guard(places_->lock);
    std::shared_ptr<void> counted = places_->counted.lock();
    if (!counted) places_->counted = counted = count_kept(*gpu.pool, bytes());
    return counted;
}

// Reused memory still holds old pixels, so the caller has to write the whole picture.
std::shared_ptr<uint8_t> create_pixel_memory(StageGpu& gpu, size_t bytes) {
    // Slightly more memory than needed is fine: then pictures that grow or shrink from frame to frame can
    // reuse it.
    auto memory = gpu.pool->pixels.take(
        [&](const PixelMemory& m) { return m.size >= bytes && m.size - bytes <= bytes / 4; });
    if (!memory) {
        memory = std::make_unique<PixelMemory>();
        memory->data.reset(static_cast<uint8_t*>(allocate_memory(bytes)));
        if (!memory->data) throw std::bad_alloc();
        memory->size = bytes;
    }
    memory->used = gpu.pool->frame;
    gpu.pool->pixels_in_use += memory->size;
    uint8_t* data = memory->data.get();
    // The pool is held weakly: a picture may outlive it, and its memory is then simply freed.
    // Otherwise the count drops by the size of the whole block, just as it was raised, not by the
    // bytes asked for.
    std::shared_ptr<PixelMemory> owner(memory.release(), [pool = std::weak_ptr(gpu.pool)](PixelMemory* m) {
        std::unique_ptr<PixelMemory> back(m);
        const auto to = pool.lock();
        if (!to) return;
        to->pixels_in_use -= back->size;
        back->used = to->frame;  // frames drawn at the same time keep it for a while
        to->pixels.put(std::move(back));
    });
    // Points at the pixels but shares ownership of the block, so the block goes back when the last
    // user lets go.
    return {owner, data};
}

// If there is no texture yet, one is merely described from the picture's size and representation,
// so the check uploads nothing.
Result<void, GpuResourceError> check_picture(const Picture& picture, WGPUTextureFormat format) {
    if (StageTexture texture = picture.texture_here()) return check_texture_format_usage(*texture, format);
    GpuTexture wanted{.width = picture.width(), .height = picture.height()};
    wanted.format = texture_format_of(picture.representation());
    wanted.usage = stage_texture_usage;
    return check_texture_format_usage(wanted, format);
}

WGPUTextureFormat texture_format_of(PixelRepresentation representation) {
    return bytes_per_pixel(representation) == 4 ? WGPUTextureFormat_RGBA8Unorm
                                                : WGPUTextureFormat_RGBA16Float;
}

}  // namespace stage
