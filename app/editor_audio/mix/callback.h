// Called by the sound device for every piece of sound. It must never lock, allocate, free or wait.
#pragma once

#include <optional>

#include "editor_audio/device/device.h"
#include "editor_audio/mix/mixer.h"
#include "editor_audio/mix/resampler.h"
#include "editor_audio/mix/shared.h"

namespace app {

class MixCallback : public OutputCallback {
  public:
    // Allocates everything that the callback needs.
    MixCallback(AudioShared& shared, const DeviceFormat& format, VoiceListPtr voices);

    void fill(std::span<uint8_t> bytes, OutputTime time) override;
    void on_stream_error(StreamTrouble trouble) override;

  private:
    void count_gap(int64_t now);
    void take_transport(int64_t heard);
    void take_voices();
    void give_back_voices();
    void publish_clock(int64_t heard);
    std::span<const PcmFrame> render(size_t count, StereoPeaks& peaks);
    double delay() const { return resampler_ ? resampler_->delay() : 0; }

    AudioShared& shared_;
    const DeviceFormat format_;
    MixerState mixer_;
    std::optional<Resampler> resampler_;
    std::vector<PcmFrame> output_, source_;
    uint64_t calls_ = 0, version_ = 0;  // `version_` is that of the last transport taken
    int64_t last_call_ = 0;
    size_t last_frames_ = 0;
};

}  // namespace app
