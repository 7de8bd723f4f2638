// The engine's thread. No other thread opens or closes the stream.
#include "base/message.h"
#include "editor_audio/engine.h"
#include "editor_audio/mix/callback.h"
#include "editor_audio/ticks.h"

namespace app {

using namespace stage;

namespace {

constexpr int64_t ms = 1'000'000;  // ns

// Members are destroyed in reverse order, so the stream ends first and the callback is never
// called after its death. Move assignment replaces the callback first, so a new value may only be
// assigned while this is empty.
struct OpenStream {
    std::unique_ptr<MixCallback> callback;  // must outlive the stream
    std::unique_ptr<OutputStream> stream;
    explicit operator bool() const { return stream != nullptr; }
};

AudioAnswer<void> check_device(const DeviceFormat& device) {
    if (device.rate >= 8000 && device.channels >= 1) return {};
    return fail(fill("쓸 수 없는 장치 설정이에요 ({}Hz · {}채널)", device.rate, device.channels));
}

// Loads the first seconds into memory before the callback is called for the first time.
std::unique_ptr<MixCallback> prepare_callback(AudioEngine& engine, const DeviceFormat& device) {
    std::lock_guard order(engine.order);
    // No callback is running that could take this list, and the new one gets the latest voices
    // directly from the state.
    delete engine.shared.pending.exchange(nullptr);
    engine.shared.free_retired();
    VoiceListPtr voices;
    Transport transport;
    {
        std::lock_guard guard(engine.lock);
        voices = engine.state.voices;
        transport = engine.state.transport;
    }
    constexpr double latency = 4;
    engine.residency.hold(voices, ranges_to_hold(transport, transport.position, {}, latency));
    return std::make_unique<MixCallback>(engine.shared, device, std::move(voices));
}

AudioAnswer<OpenStream> open_output_stream(AudioEngine& engine) {
    const DeviceFormat device = TRY(engine.device.find());
    TRY(check_device(device));
    OpenStream open;
    // Must exist before the stream, since the device may call it as soon as it is opened.
    open.callback = prepare_callback(engine, device);
    open.stream = TRY(engine.device.open(device, *open.callback));
    // Set only once the device is open. If an earlier step fails, the callback is destroyed on
    // return and the shared state still says that nothing runs.
    engine.shared.running = true;
    std::lock_guard guard(engine.lock);
    engine.state.device = device;
    ++engine.state.opens;
    return open;
}

void close_output_stream(AudioEngine& engine, OpenStream& open) {
    if (!open) return;
    // Ends the stream before the callback it uses. Only then can the flags and peaks be reset here
    // without the callback writing them again.
    open.stream.reset();
    open.callback.reset();
    engine.shared.running = false;
    engine.shared.idle = true;
    engine.shared.left_peak = engine.shared.right_peak = 0;
    engine.shared.free_retired();
}

// Makes the next stream continue where the last one stopped.
void anchor_transport(AudioEngine& engine) {
    std::lock_guard order(engine.order);
    const PlaybackClock clock = engine.shared.clock.read();
    const int64_t now = audio_now();
    std::lock_guard guard(engine.lock);
    Transport& transport = engine.state.transport;
    // Needs `running` as it was while the stream played, so this must come before
    // close_output_stream(), which clears it.
    transport.position = transport_position_now(transport, clock, engine.shared.running, now);
    // A clock from another epoch would add time that this transport never played. Otherwise the
    // time since the last report is added: 48,000 frames played at rate 1, reported 0.5 s ago,
    // become 72,000.
    if (clock.epoch == transport.epoch) {
        transport.played = clock.played + clock.rate * mix_rate * double(now - clock.heard_at) / 1e9;
    }
    transport.anchor = now;
    engine.shared.transport.write(transport);
}

void open_stream(AudioEngine& engine, OpenStream& open) {
    {
        std::lock_guard guard(engine.lock);
        // Without this, a device that fails would be tried again in every round. open_audio()
        // clears the error.
        if (engine.state.device_error) return;
    }
    // `lock` isn't held here, as opening a device can take long and the main thread would have to
    // wait.
    auto opened = open_output_stream(engine);
    if (opened) {
        open = *std::move(opened);
        return;
    }
    std::fputs(fill("[editor_audio] 장치를 열지 못했어요: {}\n", opened.error()).c_str(), stderr);
    std::lock_guard guard(engine.lock);
    engine.state.device_error = opened.error();
    engine.state.device.reset();
}

class Ticks {
  public:
    void tell(AudioEngine& engine) {
        const int64_t now = audio_now();
        std::unique_lock guard(engine.lock);
        const std::optional<Channel> channel = engine.state.ticks;
        // A page that has just opened the engine knows nothing yet, so what the last one was told
        // must not hold back its first tick.
        if (channel != channel_) pace_.forget();
        channel_ = channel;
        if (!channel) return;
        const PlaybackClock clock = engine.shared.clock.read();
        // After a new transport the clock may still describe the old one. Its figures must not be
        // sent under the new epoch, so an empty clock is used until they match.
        const bool is_valid = engine.shared.running && clock.epoch == engine.state.transport.epoch;
        AudioTick tick = describe(engine.state, is_valid ? clock : PlaybackClock(), now);
        const TickPace::Turn turn = pace_.turn(tick, is_valid, now);
        if (turn == TickPace::Turn::Later) return;
        // Reading the peaks resets them. This happens only once a tick is due, so a loud moment in
        // a skipped round is still told later.
        engine.state.last_peaks = {engine.shared.left_peak.exchange(0), engine.shared.right_peak.exchange(0)};
        tick.peak = {engine.state.last_peaks[0], engine.state.last_peaks[1]};
        // Writing and sending need only copies, so the main thread isn't kept waiting for them.
        guard.unlock();
        if (!pace_.take(tick, turn, now)) return;
        JsonWriter out;
        write_json(out, tick);
        engine.send(*channel, out.take());
    }

  private:
    static AudioTick describe(const EngineState& state, const PlaybackClock& clock, int64_t now) {
        // Frames become seconds in `played` and milliseconds in `lead`, which is rounded to a
        // tenth: 480 frames at 48 kHz give 10.0.
        return {.epoch = state.transport.epoch,
                .played = clock.played / mix_rate,
                .rate = clock.rate,
                .at = clock.rate == 0 ? 0 : double(clock.heard_at) / ms,
                .now = double(now) / ms,
                .ended = clock.ended,
                .pending = state.pending,
                .native = !state.device_error,
                .lead = std::round(clock.lead * 10'000 / mix_rate) / 10};
    }

    TickPace pace_;
    std::optional<Channel> channel_;
};

bool wait_for_round(AudioEngine& engine, bool is_streaming) {
    std::unique_lock guard(engine.wake_lock);
    // Runs out after 15 ms with a stream, for steady ticks, and after 400 ms without one.
    engine.woken.wait_for(guard, std::chrono::milliseconds(is_streaming ? 15 : 400),
                          [&] { return engine.is_woken || engine.is_stopped; });
    // Cleared under the lock, so a wake-up during the coming round starts another one at once.
    // `is_stopped` is left set for good.
    engine.is_woken = false;
    return !engine.is_stopped;
}

// Sound devices take up to a second to start, and users often play only briefly. The stream stays open for
// some minutes after that, so that the next beginning isn't lost.
bool is_stream_wanted(AudioEngine& engine) {
    // 300,000 ms are 5 minutes, counted from the last time a page asked. While the transport
    // plays, this limit doesn't matter.
    constexpr int64_t patience = 300'000 * ms;
    std::lock_guard guard(engine.lock);
    const auto asked = engine.state.asked;
    return engine.state.transport.playing || (asked && audio_now() - *asked < patience);
}

}  // namespace

void audio_engine_loop(AudioEngine& engine) {
    OpenStream open;
    Ticks ticks;
    int64_t refreshed = 0;
    while (wait_for_round(engine, bool(open))) {
        engine.shared.free_retired();
        // The flag is taken and reset in one step. The stream closed here is opened again further
        // down in the same round if it is still wanted.
        if (open && engine.shared.reopen.exchange(false)) {
            anchor_transport(engine);
            close_output_stream(engine, open);
        }
        const bool is_wanted = is_stream_wanted(engine);
        // Waits for `idle`, so that sound which is still fading out isn't cut off.
        if (open && !is_wanted && engine.shared.idle) close_output_stream(engine, open);
        if (!open && is_wanted) open_stream(engine, open);
        // Rounds come more often than this, but the windows reach seconds ahead, so every 50 ms is
        // enough. `refreshed` starts at 0, which makes the first refresh immediate.
        if ((open || is_wanted) && audio_now() - refreshed >= 50 * ms) {
            refreshed = audio_now();
            std::lock_guard order(engine.order);
            refresh_residency_windows(engine);
        }
        // Also runs without a stream, so that pages hear of a missing device.
        ticks.tell(engine);
    }
    close_output_stream(engine, open);
}

}  // namespace app
