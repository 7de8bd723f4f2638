// Memory for what lives as long as one drawing: it is taken in large blocks, never given back one by one, and
// used again for the next drawing.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <mutex>
#include <new>
#include <vector>

namespace stage::raster {

struct Memory {
    static constexpr size_t block_size = 128 * 1024;

    std::byte* take_block() {
        std::lock_guard lock(mutex);
        if (used == blocks.size()) blocks.emplace_back(new std::byte[block_size]);
        return blocks[used++].get();
    }
    std::byte* take_large(size_t size) {
        std::lock_guard lock(mutex);
        return large.emplace_back(new std::byte[size]).get();
    }
    void reset() {
        used = 0;
        large.clear();
    }

    std::mutex mutex;
    std::vector<std::unique_ptr<std::byte[]>> blocks, large;
    size_t used = 0;
};

// Takes memory for one thread.
class Supply {
  public:
    explicit Supply(Memory& memory) : memory_(memory) {}

    // Where at least `size` bytes are free. Only `use` takes them.
    std::byte* reserve(size_t size) {
        if (size_t(end_ - at_) < size) {
            if (size > Memory::block_size) return memory_.take_large(size);
            at_ = memory_.take_block();
            end_ = at_ + Memory::block_size;
        }
        return at_;
    }
    void use(std::byte* from, size_t size) {
        if (from == at_) at_ += (size + 15) / 16 * 16;
    }
    // How much `reserve` would give without a new block.
    size_t left() const { return size_t(end_ - at_); }

    template <class T>
    T* make(size_t count = 1) {
        std::byte* at = reserve(sizeof(T) * count);
        use(at, sizeof(T) * count);
        T* first = reinterpret_cast<T*>(at);
        for (size_t i = 0; i < count; ++i) new (first + i) T;
        return first;
    }

  private:
    Memory& memory_;
    std::byte *at_ = nullptr, *end_ = nullptr;
};

}  // namespace stage::raster
