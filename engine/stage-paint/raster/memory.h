// Memory for everything that exists only during one drawing. It is taken in large blocks, never freed piece
// by piece, and reused for the next drawing.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <mutex>
#include <new>
#include <utility>
#include <vector>

namespace stage::raster {

class Memory {
  public:
    static constexpr size_t block_size = 128 * 1024;

    std::byte* take_block() {
        std::lock_guard lock(mutex_);
        if (used_blocks_ == blocks_.size()) blocks_.push_back(allocate(block_size));
        return blocks_[used_blocks_++].get();
    }
    std::byte* take_large(size_t size) {
        std::lock_guard lock(mutex_);
        for (Large& large : large_) {
            if (large.taken || large.size < size || large.size / 2 > size) continue;
            large.taken = large.wanted = true;
            return large.bytes.get();
        }
        // Pieces of this size are rare, and unused ones could fill up the machine.
        if (size >= huge) std::erase_if(large_, [](const Large& large) { return !large.taken; });
        return large_.emplace_back(allocate(size), size).bytes.get();
    }
    // Large pieces can be returned early. Does nothing for memory that comes from a block.
    void give_large(const void* bytes) {
        std::lock_guard lock(mutex_);
        for (Large& large : large_)
            if (large.bytes.get() == bytes) large.taken = false;
    }
    // Takes everything back. Frees large pieces that nobody has asked for since the last reset.
    void reset() {
        used_blocks_ = 0;
        std::erase_if(large_, [](Large& large) {
            large.taken = false;
            return !std::exchange(large.wanted, false);
        });
    }

  private:
    static constexpr size_t huge = 64 << 20;

    using Bytes = std::unique_ptr<std::byte[]>;
    struct Large {
        Bytes bytes;
        size_t size;
        bool taken = true;
        bool wanted = true;  // since the last reset
    };
    static Bytes allocate(size_t size) { return Bytes(new std::byte[size]); }

    std::mutex mutex_;
    std::vector<Bytes> blocks_;
    std::vector<Large> large_;
    size_t used_blocks_ = 0;
};

// Takes memory for a single thread.
class Supply {
  public:
    explicit Supply(Memory& memory) : memory_(memory) {}

    // Returns a place with at least `size` free bytes, which are only taken by `use`.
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
    void give_large(const void* bytes) { memory_.give_large(bytes); }
    // How much `reserve` can return without a new block.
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
