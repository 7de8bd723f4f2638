// Moves the playhead and calculates its position.
#include "editor_audio/engine.h"

namespace app {

// Extrapolates from the moment that was last heard: at a rate of 2, half a second adds `mix_rate`
// frames. The difference between `position` and `played` shifts the clock's count to a place in
// the film.
double transport_position_now(const Transport& transport, const PlaybackClock& clock, bool is_running,
                              int64_t now) {
    // Until the clock has the same epoch, its numbers belong to another transport, so the
    // requested position stands.
    if (clock.epoch != transport.epoch || !transport.playing || !is_running) return transport.position;
    const double since = double(now - clock.heard_at) / 1e9;
    const double position =
        clock.played + clock.rate * mix_rate * since + transport.position - transport.played;
    if (transport.looped && transport.end > transport.start) return wrapped(position, transport);
    // `start` may lie after `end`, and `std::clamp` is undefined if its bounds are reversed.
    const auto [low, high] = std::minmax({transport.start, transport.end});  // with a list, returns values
    return std::clamp(position, double(low), double(high));
}

void refresh_residency_windows(AudioEngine& engine) {
    const bool is_running = engine.shared.running;
    const PlaybackClock clock = engine.shared.clock.read();
    VoiceListPtr voices;
    Transport transport;
    std::optional<double> fading;
    {
        // The lock covers just the copying. Loading samples may wait for the disk, so it happens
        // after the lock is released.
        std::lock_guard guard(engine.lock);
        auto& previous = engine.state.previous_transport;
        // Once the clock has the current epoch, it no longer follows the previous transport, whose
        // position then can't be calculated from it.
        if (!is_running || clock.epoch == engine.state.transport.epoch) previous.reset();
        if (previous) fading = transport_position_now(*previous, clock, is_running, audio_now());
        voices = engine.state.voices;
        transport = engine.state.transport;
    }
    const double position = transport_position_now(transport, clock, is_running, audio_now());
    // The cap bounds how much is loaded: at the highest speed, 8, `ahead` reaches at most (4 +
    // 2.5) × 8 = 52 s.
    const double latency = std::min(double(engine.shared.latency) / 1e9, 4.0);
    engine.residency.hold(voices, ranges_to_hold(transport, position, fading, latency));
}

void apply_transport(AudioEngine& engine, const Transport& transport) {
    {
        std::lock_guard guard(engine.lock);
        EngineState& state = engine.state;
        const bool is_new = transport.epoch != state.transport.epoch;
        // If B and then C arrive while A is still heard, A is kept, since the clock still follows
        // it.
        if (is_new && state.transport.playing && !state.previous_transport) {
            state.previous_transport = state.transport;
        }
        state.transport = transport;
    }
    // Must come before the transport is written, so that the samples are loaded by the time the
    // callback learns where to play.
    refresh_residency_windows(engine);
    engine.shared.transport.write(transport);
    wake_engine(engine);
}

void play_transport(AudioEngine& engine, const TransportSpec& spec) {
    const Transport transport = {
        .epoch = spec.epoch,
        .position = double(to_frames(spec.at)),
        .rate = std::isfinite(spec.rate) ? spec.rate : 1,
        .start = to_frames(spec.from),
        .end = to_frames(spec.to),
        .anchor = spec.playing ? audio_now() + start_delay_ms * 1'000'000 : 0,
        .playing = spec.playing,
        .looped = spec.looped,
    };
    // Held from the check to the end, or an older transport could pass the check and then
    // overwrite a newer one. `engine.lock` is released in between because `apply_transport` takes
    // it again.
    std::lock_guard order(engine.order);
    {
        std::lock_guard guard(engine.lock);
        if (transport.epoch < engine.state.transport.epoch) return;  // a newer one arrived first
        engine.state.asked = audio_now();
    }
    apply_transport(engine, transport);
}

}  // namespace app
