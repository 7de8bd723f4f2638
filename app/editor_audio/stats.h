// Statistics of the sound engine, for troubleshooting and for agents.
#pragma once

#include "editor_audio/engine.h"

namespace app {

// Milliseconds between callbacks. Both are 0 until a gap has been measured.
struct CallbackGap {
    double average = 0, max = 0;
    bool operator==(const CallbackGap&) const = default;
};
struct PcmCacheStats {
    std::string dir;
    // `cap_bytes` keeps this default, as `audio_engine_stats` fills in just the folder and the
    // size.
    uint64_t bytes = 0, cap_bytes = PcmFiles::max_bytes;
    bool operator==(const PcmCacheStats&) const = default;
};
// A snapshot without links to the engine. The device's members are optional, so that having no
// device differs from a device that reports 0.
struct AudioStats {
    std::string mode;  // "native", or "fallback" if there is no device
    std::optional<std::string> reason, device;
    std::optional<uint32_t> sample_rate, channels;
    std::optional<std::string> format;
    bool resampling = false, stream_open = false;
    uint64_t opens = 0;
    uint32_t buffer_frames = 0, buffer_frames_max = 0;
    std::optional<double> buffer_ms;
    double latency_ms = 0;
    // A constant of the engine rather than a measurement, shown for comparison with the measured
    // times.
    int64_t start_cap_ms = start_delay_ms;
    double lead_ms = 0;
    uint64_t callbacks = 0, late_callbacks = 0, slow_callbacks = 0, underruns = 0;
    uint64_t starved_blocks = 0, stream_errors = 0;
    CallbackGap callback_gap_ms;
    double callback_work_ms_max = 0;
    uint64_t clips = 0, pending_clips = 0, failed_sounds = 0;
    bool playing = false;
    double position_sec = 0, volume = 1;
    std::array<std::optional<double>, 2> peak_db;
    PcmCacheStats cache;
    stage::JsonValue clock_sync;  // the page's last report
};

// Takes `engine.lock` itself, so callers must not hold it.
AudioStats audio_engine_stats(AudioEngine& engine);
std::string audio_stats_text(const AudioStats& stats);

}  // namespace app
