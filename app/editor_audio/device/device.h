// The device that plays the timeline's sound: the user's sound server or a device for tests.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "base/result.h"

namespace app {

template <class T>
using AudioAnswer = stage::Result<T, std::string>;  // the error is a text for users

enum class SampleFormat : uint8_t { F32, I16, U16, I32 };
constexpr std::string_view sample_format_names[] = {"f32", "i16", "u16", "i32"};

struct DeviceFormat {
    std::string name = {};
    uint32_t rate = 48'000;
    uint32_t channels = 2;
    SampleFormat format = SampleFormat::F32;
};

// Times in nanoseconds of the steady clock.
struct OutputTime {
    int64_t called = 0;
    int64_t heard = 0;  // when the first frame will be heard
};

enum class StreamTrouble : uint8_t {
    Lost,  // the device changed or disappeared, and must be opened again
    Underrun,
    Other,
};

// Called on the device's own thread, so it must never lock, allocate or wait.
class OutputCallback {
  public:
    virtual ~OutputCallback() = default;
    // Fills `bytes` with whole frames.
    virtual void fill(std::span<uint8_t> bytes, OutputTime time) = 0;
    virtual void on_stream_error(StreamTrouble trouble) = 0;
};

// Plays until it is destroyed. After that, its callback isn't called any more.
class OutputStream {
  public:
    virtual ~OutputStream() = default;
};

class OutputDevice {
  public:
    virtual ~OutputDevice() = default;
    // Returns the format of the current default device.
    virtual AudioAnswer<DeviceFormat> find() = 0;
    virtual AudioAnswer<std::unique_ptr<OutputStream>> open(const DeviceFormat& format,
                                                            OutputCallback& callback) = 0;
};

}  // namespace app
