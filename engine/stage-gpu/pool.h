// Things that a device keeps from frame to frame because they are expensive to make.
#pragma once

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <map>
#include <memory>
#include <mutex>
#include <tuple>
#include <vector>

#include "base/memory.h"
#include "stage-gpu/fullscreen.h"

namespace stage {

// How much frames may keep for later ones in total: drawn layers, and pictures in the working space. Films
// with many large layers need a gigabyte; on small machines, most memory is left to others.
inline uint64_t max_kept_bytes() {
    return std::clamp<uint64_t>(machine_memory() / 16, 256 << 20, 1 << 30);
}
// For unused textures, and for unused pixel memory.
constexpr uint64_t max_idle_bytes = 256 << 20;

// Unused objects. Each has a size, bytes(), and remembers the last frame that used it in `used`.
template <class Object>
class IdleObjects {
  public:
    // Frees the oldest objects, since a frame with many different pictures leaves more than is worth keeping.
    void put(std::unique_ptr<Object> object) {
        std::lock_guard guard(lock_);
        bytes_ += object->bytes();
        idle_.push_back(std::move(object));
        drop_oldest();
    }

    template <class Fits>
    std::unique_ptr<Object> take(Fits&& fits) {
        std::lock_guard guard(lock_);
        // Searches from the back, since what was returned last is still in the processor's caches.
        auto at =
            std::find_if(idle_.rbegin(), idle_.rend(), [&](const auto& object) { return fits(*object); });
        if (at == idle_.rend()) return nullptr;
        std::unique_ptr<Object> object = std::move(*at);
        idle_.erase(std::next(at).base());
        bytes_ -= object->bytes();
        return object;
    }

    // Frees what two frames in a row didn't need.
    void age(uint64_t frame) {
        std::lock_guard guard(lock_);
        std::erase_if(idle_, [&](const auto& object) {
            const bool old = object->used + 2 < frame;
            if (old) bytes_ -= object->bytes();
            return old;
        });
    }

  private:
    void drop_oldest() {
        auto keep = idle_.begin();
        for (; bytes_ > max_idle_bytes; ++keep) bytes_ -= (*keep)->bytes();
        idle_.erase(idle_.begin(), keep);
    }

    std::mutex lock_;
    std::vector<std::unique_ptr<Object>> idle_;  // in the order in which they were returned
    uint64_t bytes_ = 0;
};

struct PooledTexture : GpuTexture {
    uint64_t used = 0;
    uint64_t bytes() const { return uint64_t(width) * height * texel_bytes(format); }
};

struct PixelMemory {
    std::unique_ptr<uint8_t[], decltype(&std::free)> data{nullptr, &std::free};
    size_t size = 0;
    uint64_t used = 0;
    uint64_t bytes() const { return size; }
};

// The pixels of a picture in the working space.
struct DecodedPixels {
    std::shared_ptr<const uint8_t> pixels;
    bool gamma;
    std::shared_ptr<void> counted;
    std::atomic<uint64_t> used = 0;  // the frame that last used them

    DecodedPixels(std::shared_ptr<const uint8_t> pixels, bool gamma, std::shared_ptr<void> counted)
        : pixels(std::move(pixels)), gamma(gamma), counted(std::move(counted)) {}
};

// Kept here instead of in the pictures, as a document may have more of them than fit into memory.
class DecodedPictures {
  public:
    void add(std::shared_ptr<DecodedPixels> decoded) {
        std::lock_guard guard(lock_);
        kept_.push_back(std::move(decoded));
    }
    void age(uint64_t frame) {
        std::lock_guard guard(lock_);
        std::erase_if(kept_, [&](const auto& one) { return one->used + 2 < frame; });
    }

  private:
    std::mutex lock_;
    std::vector<std::shared_ptr<DecodedPixels>> kept_;
};

struct GpuPool {
    IdleObjects<PooledTexture> textures;
    IdleObjects<PixelMemory> pixels;
    std::atomic<uint64_t> pixels_in_use = 0;  // bytes
    DecodedPictures decoded;
    std::atomic<uint64_t> frame = 0;
    // The number of bytes kept from frame to frame, and its limit.
    std::shared_ptr<std::atomic<uint64_t>> kept = std::make_shared<std::atomic<uint64_t>>();
    uint64_t max_kept = max_kept_bytes();

    // Buffers for parameters, by their position in a submission. Each submission writes its own data just
    // before its commands, so all of them can use the same buffers, even while others are being recorded.
    std::vector<GpuHandle<WGPUBuffer>> parameters;

    GpuBuffer mask_weights;
    std::shared_ptr<struct ShutterAccumulator> shutter;

    // By source text, entry point and target format.
    std::map<std::tuple<const char*, std::string, WGPUTextureFormat>, GpuPipeline, std::less<>> pipelines;
};

// Counts these bytes as kept for as long as the result exists.
inline std::shared_ptr<void> count_kept(const GpuPool& pool, uint64_t bytes) {
    *pool.kept += bytes;
    return {pool.kept.get(), [kept = pool.kept, bytes](void*) { *kept -= bytes; }};
}

}  // namespace stage
