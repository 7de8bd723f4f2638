/*
 * Turns output frames into the bytes that the encoder reads, either planar YUV or RGBA.
 * make_raw_frame does no drawing itself: it returns a function that holds the frame and draws or
 * converts it when called. Functions made from the same RawFrames share one FrameMemory, whose
 * blocks become free again once nobody else holds them.
 */
#include "stage-media/output/raw_frame.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <new>

#include "base/memory.h"
#include "stage-media/output/yuv_rows.h"

namespace stage {

// Reuses the memory of frames that the encoder has read.
class FrameMemory {
  public:
    // The size only counts for a new block, so one FrameMemory must serve frames of one size.
    std::shared_ptr<uint8_t> take(size_t size) {
        std::lock_guard guard(lock_);
        for (const auto& one : all_) {
            // The list itself holds one reference, so a count of 2 means that a reader still has
            // the block.
            if (one.use_count() > 1) continue;
            std::atomic_thread_fence(std::memory_order_acquire);  // all readers must have finished
            return one;
        }
        auto* fresh = static_cast<uint8_t*>(allocate_memory(size));
        if (!fresh) throw std::bad_alloc();
        return all_.emplace_back(fresh, &std::free);
    }

  private:
    std::mutex lock_;
    std::vector<std::shared_ptr<uint8_t>> all_;  // each has room for one frame
};

namespace {

// Rows that are drawn and converted together. They are few enough to stay in the processor's caches.
constexpr uint32_t band = 8;

FrameBytes draw_yuv(const OutputFrame& frame, FrameMemory& memory) {
    const FrameSize size{frame.width, frame.height};
    const std::shared_ptr<uint8_t> planes = memory.take(yuv_bytes(size));
    YuvRows rows(size, planes.get());
    const size_t row = size_t(size.width) * 4;
    std::vector<uint8_t> drawn(frame.rows ? row * band : 0);
    // A height of 20 gives the bands 0 to 8, 8 to 16 and 16 to 20.
    for (uint32_t y = 0; y < size.height; y += band) {
        const uint32_t end = std::min(y + band, size.height);
        if (frame.rows) frame.rows(y, end, drawn.data());
        const uint8_t* pixels = frame.rows ? drawn.data() : frame.pixels.data.get() + y * row;
        for (uint32_t i = y; i < end; ++i, pixels += row) rows.add(pixels);
    }
    return {planes, yuv_bytes(size)};
}

FrameBytes draw_rgba(const OutputFrame& frame, FrameMemory& memory) {
    if (!frame.rows) return frame.pixels;
    const size_t size = size_t(frame.width) * frame.height * 4 * (frame.bits / 8);
    const std::shared_ptr<uint8_t> pixels = memory.take(size);
    frame.rows(0, frame.height, pixels.get());
    return {pixels, size};
}

}  // namespace

RawFrames::RawFrames() : memory(std::make_shared<FrameMemory>()) {}

FrameMaker make_raw_frame(const RawFrames& raw, OutputFrame frame) {
    if (frame.again) return {};
    // The captured pointer keeps the memory alive even if the RawFrames is gone first.
    return [draw = raw.yuv ? draw_yuv : draw_rgba, memory = raw.memory, frame = std::move(frame)] {
        return draw(frame, *memory);
    };
}

}  // namespace stage
