// Everything that the callback shares with the rest of the engine, using only atomics.
#pragma once

#include <array>
#include <atomic>
#include <cstring>
#include <optional>

#include "editor_audio/mix/transport.h"
#include "editor_audio/mix/voices.h"

namespace app {

// A value that one thread writes and others read, without locks. `try_read` returns nothing if the value is
// just being written.
template <class T>
class SequenceLocked {
    static_assert(std::is_trivially_copyable_v<T> && sizeof(T) % sizeof(uint64_t) == 0);
    using Words = std::array<uint64_t, sizeof(T) / sizeof(uint64_t)>;

  public:
    struct Read {
        T value;
        uint64_t version;  // 0: never written
    };

    void write(const T& value) {
        Words words;
        std::memcpy(&words, &value, sizeof words);
        const uint64_t sequence = sequence_.load(std::memory_order_relaxed);
        sequence_.store(sequence + 1, std::memory_order_relaxed);
        std::atomic_thread_fence(std::memory_order_release);
        for (size_t i = 0; i < words.size(); ++i) words_[i].store(words[i], std::memory_order_relaxed);
        sequence_.store(sequence + 2, std::memory_order_release);
    }
    std::optional<Read> try_read() const {
        const uint64_t before = sequence_.load(std::memory_order_acquire);
        Words words;
        for (size_t i = 0; i < words.size(); ++i) words[i] = words_[i].load(std::memory_order_relaxed);
        std::atomic_thread_fence(std::memory_order_acquire);
        if (before % 2 == 1 || sequence_.load(std::memory_order_relaxed) != before) return std::nullopt;
        Read read = {{}, before / 2};
        if (before != 0) std::memcpy(static_cast<void*>(&read.value), &words, sizeof words);
        return read;
    }
    // Retries until the writer is done, so the callback must not use it.
    T read() const {
        for (;;) {
            if (const auto read = try_read()) return read->value;
        }
    }

  private:
    std::atomic<uint64_t> sequence_ = 0;
    std::array<std::atomic<uint64_t>, std::tuple_size_v<Words>> words_ = {};
};

template <class T>
void raise(std::atomic<T>& most, T value) {
    T seen = most.load(std::memory_order_relaxed);
    while (seen < value && !most.compare_exchange_weak(seen, value, std::memory_order_relaxed)) {
    }
}

template <class T>
void add(std::atomic<T>& counter, T value) {
    counter.fetch_add(value, std::memory_order_relaxed);
}

struct AudioShared {
    AudioShared() = default;
    AudioShared(const AudioShared&) = delete;
    ~AudioShared() {
        delete pending.load();
        free_retired();
    }

    // To the callback
    std::atomic<VoiceSet*> pending = nullptr;
    SequenceLocked<Transport> transport;
    std::atomic<float> volume = 1;

    // From the callback
    std::array<std::atomic<VoiceSet*>, 8> retired = {};
    SequenceLocked<PlaybackClock> clock;
    std::atomic<float> left_peak = 0, right_peak = 0;  // since they were last read
    std::atomic<bool> idle = true;
    std::atomic<bool> reopen = false;

    std::atomic<bool> running = false;  // a stream is open

    // Statistics of the callback, with times in ns
    std::atomic<uint64_t> callbacks = 0, late_callbacks = 0, slow_callbacks = 0;
    std::atomic<uint64_t> underruns = 0, stream_errors = 0, starved_blocks = 0;
    std::atomic<int64_t> gap_max = 0, gap_sum = 0, gap_count = 0, work_max = 0, latency = 0;
    std::atomic<uint32_t> buffer_frames = 0, buffer_frames_max = 0;

    // Must not be called in the callback.
    void free_retired() {
        for (auto& slot : retired) delete slot.exchange(nullptr, std::memory_order_acquire);
    }
};

}  // namespace app
