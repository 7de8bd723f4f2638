// What a device keeps from frame to frame because it is dear to make.
#pragma once

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <map>
#include <memory>
#include <mutex>
#include <tuple>
#include <vector>

#include "stage-gpu/fullscreen.h"

namespace stage {

// Idle objects. Each knows its size, bytes(), and the frame in which it was last handed out, `used`.
template <class Object>
class IdleObjects {
  public:
    void put(std::unique_ptr<Object> object) {
        std::lock_guard guard(lock_);
        idle_.push_back(std::move(object));
    }

    template <class Fits>
    std::unique_ptr<Object> take(Fits&& fits) {
        std::lock_guard guard(lock_);
        // From the back: what was put back last lies in the processor's caches.
        auto at =
            std::find_if(idle_.rbegin(), idle_.rend(), [&](const auto& object) { return fits(*object); });
        if (at == idle_.rend()) return nullptr;
        std::unique_ptr<Object> object = std::move(*at);
        idle_.erase(std::next(at).base());
        return object;
    }

    // Lets go of what two frames didn't need, then of the longest unused until the rest is small enough.
    void age(uint64_t frame, uint64_t max_bytes) {
        std::lock_guard guard(lock_);
        std::erase_if(idle_, [&](const auto& object) { return object->used + 2 < frame; });
        std::ranges::stable_sort(idle_, {}, [](const auto& object) { return object->used; });
        uint64_t sum = 0;
        for (const auto& object : idle_) sum += object->bytes();
        auto keep = idle_.begin();
        for (; sum > max_bytes; ++keep) sum -= (*keep)->bytes();
        idle_.erase(idle_.begin(), keep);
    }

  private:
    std::mutex lock_;
    std::vector<std::unique_ptr<Object>> idle_;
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
    uint64_t size;
    bool gamma;
    std::atomic<uint64_t> used = 0;  // in which frame

    DecodedPixels(std::shared_ptr<const uint8_t> pixels, uint64_t size, bool gamma)
        : pixels(std::move(pixels)), size(size), gamma(gamma) {}
};

// Held here and not by their pictures, of which a document may have more than memory has room for.
class DecodedPictures {
  public:
    bool has_room(uint64_t size) {
        std::lock_guard guard(lock_);
        for (const auto& one : kept_) size += one->size;
        return size <= max_bytes;
    }
    void add(std::shared_ptr<DecodedPixels> decoded) {
        std::lock_guard guard(lock_);
        kept_.push_back(std::move(decoded));
    }
    void age(uint64_t frame) {
        std::lock_guard guard(lock_);
        std::erase_if(kept_, [&](const auto& one) { return one->used + 2 < frame; });
    }

  private:
    static constexpr uint64_t max_bytes = 1 << 30;
    std::mutex lock_;
    std::vector<std::shared_ptr<DecodedPixels>> kept_;
};

struct GpuPool {
    IdleObjects<PooledTexture> textures;
    IdleObjects<PixelMemory> pixels;
    DecodedPictures decoded;
    std::atomic<uint64_t> frame = 0;

    // Parameter buffers by their place in a submission. Each submission writes its own blocks just before its
    // commands, so all of them can use the same buffers, even while others are being recorded.
    std::vector<GpuHandle<WGPUBuffer>> parameters;

    GpuBuffer mask_weights;

    // By source text, entry point and target format.
    std::map<std::tuple<const char*, std::string, WGPUTextureFormat>, GpuPipeline, std::less<>> pipelines;
};

}  // namespace stage
