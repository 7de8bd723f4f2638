// Checks that the callback never allocates, frees or locks, by counting all such calls.
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <pthread.h>

#include <atomic>

#include "editor_audio/device/test_device.h"
#include "editor_audio/engine.h"
#include "editor_audio/mix/callback.h"
#include "files/test_folder.h"

#ifndef __SANITIZE_ADDRESS__  // which replaces the same functions

namespace {
// Per thread, so that calls by other threads aren't counted.
thread_local bool is_counting = false;
std::atomic<int> calls = 0;
void count() {
    if (is_counting) ++calls;
}
}  // namespace

extern "C" {
// These are glibc's own names for its allocator. The replacements below forward to them, as
// calling `malloc` from `malloc` would never end.
void* __libc_malloc(size_t size);
void* __libc_calloc(size_t count, size_t size);
void* __libc_realloc(void* memory, size_t size);
void __libc_free(void* memory);

void* malloc(size_t size) {
    count();
    return __libc_malloc(size);
}
void* calloc(size_t number, size_t size) {
    count();
    return __libc_calloc(number, size);
}
void* realloc(void* memory, size_t size) {
    count();
    return __libc_realloc(memory, size);
}
void free(void* memory) {
    count();
    __libc_free(memory);
}
int pthread_mutex_lock(pthread_mutex_t* mutex) noexcept {
    using Lock = int (*)(pthread_mutex_t*);
    static std::atomic<Lock> lock = nullptr;  // set below, as initializing it here might lock
    // Looks up the next definition after this one, which is the real function. Threads that get
    // here together store the same pointer.
    if (!lock) lock = reinterpret_cast<Lock>(::dlsym(RTLD_NEXT, "pthread_mutex_lock"));
    count();
    return lock.load()(mutex);
}
}

namespace app {
namespace {

// Counts only during `fill`, so the test may allocate and free between two calls on the same
// thread.
class CountingCallback : public OutputCallback {
  public:
    explicit CountingCallback(OutputCallback& callback) : callback_(callback) {}
    void fill(std::span<uint8_t> bytes, OutputTime time) override {
        is_counting = true;
        callback_.fill(bytes, time);
        is_counting = false;
    }
    void on_stream_error(StreamTrouble trouble) override { callback_.on_stream_error(trouble); }

  private:
    OutputCallback& callback_;
};

TEST(RealTime, TheCounterCounts) {
    is_counting = true;
    void* volatile memory = ::operator new(8);
    ::operator delete(memory);
    std::mutex mutex;
    { std::lock_guard guard(mutex); }
    is_counting = false;
    // Expects one `malloc`, one `free` and one lock. Without this check, a broken counter would
    // let the next test pass. The exchange also resets the count, which that test needs to be 0.
    EXPECT_EQ(calls.exchange(0), 3);
}

TEST(RealTime, TheCallbackNeitherAllocatesNorLocks) {
    AudioShared shared;
    const auto samples = std::make_shared<std::vector<PcmFrame>>(48'000, PcmFrame{0.5f, 0.5f});
    const auto pcm = std::make_shared<PcmBuffer>(PcmBuffer{.frames = *samples, .memory = samples});
    const auto voices = [&] {
        std::vector<PlayVoice> list;
        // Each voice lasts 48 times as long as the distance between two starts, so about 48 of
        // them overlap.
        for (int i = 0; i < 200; ++i) {
            list.push_back(
                {.gain_points = {{0, 0}, {100, 1}}, .pcm = pcm, .start = i * 1000, .length = 48'000});
        }
        return std::make_shared<VoiceList>(std::move(list));
    };
    for (const uint32_t rate : {48'000u, 44'100u}) {
        TestDevice device({.rate = rate, .format = SampleFormat::I16});
        MixCallback callback(shared, device.format, voices());
        CountingCallback counting(callback);
        const auto stream = *device.open(device.format, counting);
        for (uint64_t i = 0; i < 300; ++i) {
            // Stays within 100 to 3,099 frames, so there are sizes below and above a mix block of
            // 256: i = 100 gives 100 + 3,700 % 3,000 = 800.
            device.buffer = 100 + i * 37 % 3000;
            // The periods 7, 5 and 11 share no factor, so new transports, new voices and freed
            // slots meet in changing combinations.
            if (i % 7 == 0) {
                shared.transport.write({.epoch = i,
                                        .position = double(i * 500),
                                        .rate = i % 3 ? 1 : -1.5,
                                        .end = 200'000,
                                        .playing = i % 5 != 0,
                                        .looped = i % 2 == 0});
            }
            if (i % 5 == 0) delete shared.pending.exchange(new VoiceSet(voices()));
            if (i % 11 == 0) shared.free_retired();
            device.play<int16_t>(device.buffer);
        }
    }
    EXPECT_EQ(calls, 0);
    // A callback that stays silent could pass the check above, so this one requires sound.
    EXPECT_GT(shared.left_peak, 0.5f);
}

}  // namespace
}  // namespace app

#endif
