// Where the timeline's sound comes out: the user's sound server, or a device for tests.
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

struct DeviceFormat {
    std::string name;
    uint32_t rate = 48'000;
    uint16_t channels = 2;
    SampleFormat format = SampleFormat::F32;
};

// Called on the device's own thread: it never locks, allocates or waits.
class OutputCallback {
  public:
    virtual ~OutputCallback() = default;
    // Fills `bytes` with whole frames. They are heard at `heard_ns` of the process's steady clock.
    virtual void fill(std::span<uint8_t> bytes, int64_t heard_ns) = 0;
    // The device moved or went away: it is to be opened again.
    virtual void lost() = 0;
};

// Sounds as long as it lives.
class OutputStream {
  public:
    virtual ~OutputStream() = default;
};

class OutputDevice {
  public:
    virtual ~OutputDevice() = default;
    virtual AudioAnswer<DeviceFormat> find() = 0;
    virtual AudioAnswer<std::unique_ptr<OutputStream>> open(const DeviceFormat& format,
                                                            OutputCallback& callback) = 0;
};

}  // namespace app
