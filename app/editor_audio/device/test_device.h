// A sound device that plays only when a test tells it to, and returns what it played.
#pragma once

#include <condition_variable>
#include <mutex>
#include <vector>

#include "editor_audio/device/device.h"

namespace app {

class TestDevice : public OutputDevice {
  public:
    explicit TestDevice(DeviceFormat format = {.name = "Test"}) : format(std::move(format)) {}

    DeviceFormat format;
    std::string fault;    // if set, there is no device, for this reason
    size_t buffer = 480;  // frames
    int64_t now = 1;      // ns; advances as it plays
    int64_t latency = 0;  // ns

    AudioAnswer<DeviceFormat> find() override {
        if (!fault.empty()) return stage::fail(fault);
        return format;
    }
    AudioAnswer<std::unique_ptr<OutputStream>> open(const DeviceFormat&, OutputCallback& callback) override {
        std::lock_guard guard(lock_);
        callback_ = &callback;
        opened_.notify_all();
        return std::make_unique<Stream>(*this);
    }

    // Waits until the device is opened. Returns false if that doesn't happen.
    bool wait_open() {
        std::unique_lock guard(lock_);
        return opened_.wait_for(guard, std::chrono::seconds(10), [&] { return callback_ != nullptr; });
    }
    // Returns the samples in the device's format, or none if it is closed.
    template <class Sample = float>
    std::vector<Sample> play(size_t frames) {
        std::lock_guard guard(lock_);
        std::vector<Sample> all(callback_ ? frames * format.channels : 0);
        for (size_t done = 0; callback_ && done < frames;) {
            const size_t count = std::min(buffer, frames - done);
            const std::span<Sample> part(&all[done * format.channels], count * format.channels);
            callback_->fill({reinterpret_cast<uint8_t*>(part.data()), part.size_bytes()},
                            {now, now + latency});
            now += int64_t(count) * 1'000'000'000 / format.rate;
            done += count;
        }
        return all;
    }
    void make_trouble(StreamTrouble trouble) {
        std::lock_guard guard(lock_);
        if (callback_) callback_->on_stream_error(trouble);
    }

  private:
    struct Stream : OutputStream {
        explicit Stream(TestDevice& device) : device(device) {}
        ~Stream() override {
            std::lock_guard guard(device.lock_);
            device.callback_ = nullptr;
        }
        TestDevice& device;
    };

    std::mutex lock_;
    std::condition_variable opened_;
    OutputCallback* callback_ = nullptr;
};

}  // namespace app
