/*
 * Gathers the engine's counters, device and playhead into one flat record, and writes that record
 * as JSON. `audio_engine_stats` first copies what the callback shares, without the engine's lock,
 * and then describes the guarded state under it. That order is needed: the buffer's length in ms
 * is derived from `buffer_frames`, and the lead and position depend on `stream_open`, which the
 * first step fills in. Times and levels are rounded on the way.
 */
#include "editor_audio/stats.h"

namespace app {

using namespace stage;

// Stands in the namespace of its argument's type, where argument-dependent lookup finds it. That
// lookup would not look into the unnamed namespace below.
constexpr auto json_record(CallbackGap*) {
    return json_members("CallbackGap", json_member<&CallbackGap::average>("average", Required),
                        json_member<&CallbackGap::max>("max", Required));
}
constexpr auto json_record(PcmCacheStats*) {
    return json_members("PcmCacheStats", json_member<&PcmCacheStats::dir>("dir", Required),
                        json_member<&PcmCacheStats::bytes>("bytes", Required),
                        json_member<&PcmCacheStats::cap_bytes>("cap_bytes", Required));
}
// Optional members are `Required` as well, so the set of names is the same with and without a
// device.
constexpr auto json_record(AudioStats*) {
    using S = AudioStats;
    return json_members(
        "AudioStats", json_member<&S::mode>("mode", Required), json_member<&S::reason>("reason", Required),
        json_member<&S::device>("device", Required), json_member<&S::sample_rate>("sample_rate", Required),
        json_member<&S::channels>("channels", Required), json_member<&S::format>("format", Required),
        json_member<&S::resampling>("resampling", Required),
        json_member<&S::stream_open>("stream_open", Required), json_member<&S::opens>("opens", Required),
        json_member<&S::buffer_frames>("buffer_frames", Required),
        json_member<&S::buffer_frames_max>("buffer_frames_max", Required),
        json_member<&S::buffer_ms>("buffer_ms", Required),
        json_member<&S::latency_ms>("latency_ms", Required),
        json_member<&S::start_cap_ms>("start_cap_ms", Required),
        json_member<&S::lead_ms>("lead_ms", Required), json_member<&S::callbacks>("callbacks", Required),
        json_member<&S::late_callbacks>("late_callbacks", Required),
        json_member<&S::slow_callbacks>("slow_callbacks", Required),
        json_member<&S::underruns>("underruns", Required),
        json_member<&S::starved_blocks>("starved_blocks", Required),
        json_member<&S::stream_errors>("stream_errors", Required),
        json_member<&S::callback_gap_ms>("callback_gap_ms", Required),
        json_member<&S::callback_work_ms_max>("callback_work_ms_max", Required),
        json_member<&S::clips>("clips", Required), json_member<&S::pending_clips>("pending_clips", Required),
        json_member<&S::failed_sounds>("failed_sounds", Required),
        json_member<&S::playing>("playing", Required),
        json_member<&S::position_sec>("position_sec", Required), json_member<&S::volume>("volume", Required),
        json_member<&S::peak_db>("peak_db", Required), json_member<&S::cache>("cache", Required),
        json_member<&S::clock_sync>("clock_sync", Required));
}

namespace {

// `steps` is the number of steps per unit: with 100, 1.2345 becomes 1.23.
double rounded(double value, double steps) {
    return std::round(value * steps) / steps;
}
// For example, 1,234,567 ns become 1.23 ms.
double to_ms(int64_t ns) {
    return rounded(double(ns) / 1e6, 100);
}

// Silence has no finite level, and JSON has no infinity. The negated comparison also catches NaN.
// A peak of 0.5 is -6.0206 dB, which is rounded to -6.
std::optional<double> decibels(float peak) {
    if (!(peak > 0)) return std::nullopt;
    return rounded(20 * std::log10(double(peak)), 10);
}

// Needs `buffer_frames`, so `describe_callback` must have run: 480 frames at 48000 Hz make 10 ms.
void describe_device(AudioStats& stats, const DeviceFormat& device) {
    stats.device = device.name;
    stats.sample_rate = device.rate;
    stats.channels = device.channels;
    // The format's number is the index into the names, so both must keep the same order.
    stats.format = std::string(sample_format_names[size_t(device.format)]);
    stats.resampling = device.rate != mix_rate;
    stats.buffer_ms = rounded(stats.buffer_frames * 1000.0 / device.rate, 100);
}

// The values are read one after another while the callback may be running, so they can stem from
// slightly different moments.
void describe_callback(AudioStats& stats, const AudioShared& shared) {
    stats.stream_open = shared.running;
    stats.buffer_frames = shared.buffer_frames;
    stats.buffer_frames_max = shared.buffer_frames_max;
    stats.latency_ms = to_ms(shared.latency);
    stats.callbacks = shared.callbacks;
    stats.late_callbacks = shared.late_callbacks;
    stats.slow_callbacks = shared.slow_callbacks;
    stats.underruns = shared.underruns;
    stats.starved_blocks = shared.starved_blocks;
    stats.stream_errors = shared.stream_errors;
    // Before the first gap is measured, the count is 0, and dividing by 1 instead gives an average
    // of 0.
    stats.callback_gap_ms = {to_ms(shared.gap_sum / std::max<int64_t>(shared.gap_count, 1)),
                             to_ms(shared.gap_max)};
    stats.callback_work_ms_max = to_ms(shared.work_max);
}

void describe_state(AudioStats& stats, const EngineState& state, const PlaybackClock& clock) {
    const Transport& transport = state.transport;
    // The error alone decides the mode, whether or not a device is described below.
    stats.mode = state.device_error ? "fallback" : "native";
    stats.reason = state.device_error;
    if (state.device) describe_device(stats, *state.device);
    stats.opens = state.opens;
    // After a new transport, the clock still tells about the previous one until the epochs match.
    // Its lead would be wrong for the new one, so 0 is kept. The clock counts the lead in frames.
    if (stats.stream_open && clock.epoch == transport.epoch) {
        stats.lead_ms = rounded(clock.lead * 1000 / mix_rate, 10);
    }
    stats.clips = state.voices->voices.size();
    stats.pending_clips = state.pending;
    stats.failed_sounds = state.failed;
    stats.playing = transport.playing;
    // Without an open stream the clock doesn't advance, and the result is the transport's own
    // position.
    const double position = transport_position_now(transport, clock, stats.stream_open, audio_now());
    stats.position_sec = rounded(position / mix_rate, 1000);
    stats.volume = rounded(state.volume, 1e6);
    stats.peak_db = {decibels(state.last_peaks[0]), decibels(state.last_peaks[1])};
    stats.clock_sync = state.report;
}

}  // namespace

AudioStats audio_engine_stats(AudioEngine& engine) {
    AudioStats stats;
    stats.cache = {.dir = engine.files.folder(), .bytes = engine.files.bytes()};
    describe_callback(stats, engine.shared);
    // Read before the lock is taken, so the state may already hold a newer transport. Comparing
    // the epochs catches that.
    const PlaybackClock clock = engine.shared.clock.read();
    std::lock_guard guard(engine.lock);
    describe_state(stats, engine.state, clock);
    return stats;
}

std::string audio_stats_text(const AudioStats& stats) {
    JsonWriter out;
    write_json(out, stats);
    return out.take();
}

}  // namespace app
