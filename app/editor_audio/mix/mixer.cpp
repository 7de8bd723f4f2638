/*
 * Mixes voices into blocks that end wherever something changes: at the exit of the range, at the
 * end of a fade or at the end of a crossfade. `render_mix` calls `render_block` until the output
 * is full, and the sound passes from the voices through crossfade, fades, limiter and volume. A
 * new transport waits in `pending` until `ramp` has fallen to 0, so jumps happen in silence. After
 * the sound stops, `flush` counts the frames that are still inside the limiter.
 */
#include "editor_audio/mix/mixer.h"

namespace app {

namespace {

constexpr float volume_step = 1.0f / 960;  // per frame: from silence to full volume in 20 ms

bool is_past_exit(const MixerState& mixer) {
    const Transport& transport = mixer.transport;
    return transport.rate > 0 ? mixer.position >= double(transport.end)
                              : mixer.position <= double(transport.start);
}

// The remainder also covers an overshoot longer than the loop. In a loop from 1000 to 3000,
// position 3005 becomes 1005, and backwards 990 becomes 2990. The end must lie after the start, or
// the remainder is NaN.
void wrap_at_exit(MixerState& mixer) {
    const double start = double(mixer.transport.start), end = double(mixer.transport.end);
    mixer.position = mixer.transport.rate > 0 ? start + std::fmod(mixer.position - end, end - start)
                                              : end - std::fmod(start - mixer.position, end - start);
}

// At the end of its range, the playhead stops or, in a loop, continues from the other end.
void pass_exit(MixerState& mixer) {
    if (!mixer.is_moving() || !is_past_exit(mixer)) return;
    if (mixer.transport.looped) return wrap_at_exit(mixer);
    mixer.ended = true;
    // Can drop to 0 at once, because `edge_gain` has already brought the sound to 0 at the exit.
    mixer.ramp = 0;
}

size_t frames_to_exit(const MixerState& mixer) {
    const Transport& transport = mixer.transport;
    const double way = transport.rate > 0 ? double(transport.end) - mixer.position
                                          : mixer.position - double(transport.start);
    // Rounded up, so that the block reaches the exit: 10 frames at rate 4 take 3. At least 1 keeps
    // the mixer going, and clamping before the cast keeps the value in range. The rate must not be
    // 0.
    return size_t(std::clamp(std::ceil(way / std::abs(transport.rate)), 1.0, double(max_mix_block)));
}

void render_set(MixerState& mixer, VoiceSet* set, std::span<PcmFrame> block) {
    const double rate = mixer.transport.rate;
    // Too fast a playhead is silent but goes on moving.
    if (!set || std::abs(rate) > max_mix_rate) {
        std::ranges::fill(block, PcmFrame());
    } else if (rate == 1) {
        // The cast loses nothing, since the position is a whole number at this rate.
        mixer.starved += render_voices(*set, int64_t(mixer.position), block);
    } else {
        mixer.starved += render_voices_at_rate(*set, mixer.position, rate, block, mixer.scratch);
    }
}

// The caller limits the block to the frames left in the crossfade, otherwise the counter would run
// below 0. Both sets are rendered at the same position, so this has to happen before `advance`.
void crossfade_sets(MixerState& mixer, std::span<PcmFrame> block) {
    if (mixer.crossfade == 0) return;
    const auto outgoing = std::span(mixer.outgoing_block).first(block.size());
    render_set(mixer, mixer.outgoing.get(), outgoing);
    for (size_t i = 0; i < block.size(); ++i, --mixer.crossfade) {
        // With a fade of 240 frames, the new set's share goes from 1/241 to 240/241, so neither
        // end repeats a pure value.
        const float share = float(MixerState::fade + 1 - mixer.crossfade) / (MixerState::fade + 1);
        block[i].left = share * block[i].left + (1 - share) * outgoing[i].left;
        block[i].right = share * block[i].right + (1 - share) * outgoing[i].right;
    }
    if (mixer.crossfade == 0) mixer.retired = std::move(mixer.outgoing);
}

// Fades at both ends of a loop, otherwise only where the playhead leaves the range.
float edge_gain(const Transport& transport, double position) {
    const double to_end = double(transport.end) - position, to_start = position - double(transport.start);
    const bool forward = transport.rate > 0;
    double distance = forward ? to_end : to_start;
    // The added 1 makes the first frame of a forward loop sound at 1/240 instead of 0.
    if (transport.looped) distance = std::min(distance, (forward ? to_start : to_end) + 1);
    return float(std::clamp(distance / MixerState::fade, 0.0, 1.0));
}

void fade_block(MixerState& mixer, std::span<PcmFrame> block, bool is_rising) {
    constexpr uint32_t fade = MixerState::fade;
    for (size_t i = 0; i < block.size(); ++i) {
        // When falling, the block is no longer than `ramp`, so this stops at 0.
        mixer.ramp = is_rising ? std::min(mixer.ramp + 1, fade) : mixer.ramp - 1;
        const float gain = edge_gain(mixer.transport, mixer.position + mixer.transport.rate * double(i)) *
                           float(mixer.ramp) / fade;
        block[i].left *= gain;
        block[i].right *= gain;
    }
}

void write_output(MixerState& mixer, std::span<const PcmFrame> block, PcmFrame* output, StereoPeaks& peaks) {
    for (const PcmFrame& frame : block) {
        // Moves by one step per frame and stops exactly at the target. The peaks below therefore
        // include the volume.
        mixer.volume = mixer.volume < mixer.target_volume
                           ? std::min(mixer.volume + volume_step, mixer.target_volume)
                           : std::max(mixer.volume - volume_step, mixer.target_volume);
        *output = {frame.left * mixer.volume, frame.right * mixer.volume};
        peaks.left = std::max(peaks.left, std::abs(output->left));
        peaks.right = std::max(peaks.right, std::abs(output->right));
        ++output;
    }
}

void advance(MixerState& mixer, size_t count) {
    mixer.position += mixer.transport.rate * double(count);
    // Unlike the position, this isn't wrapped in a loop.
    mixer.played += mixer.transport.rate * double(count);
}

// Mixes the voices up to the next change, and returns the number of frames. After a stop, it continues until
// the sound has faded out.
size_t render_moving(MixerState& mixer, size_t count, bool is_rising) {
    // While fading out, `ramp` is also the number of frames left to play.
    count = std::min(count, is_rising ? frames_to_exit(mixer) : mixer.ramp);
    if (mixer.crossfade > 0) count = std::min<size_t>(count, mixer.crossfade);
    const auto block = std::span(mixer.block).first(count);
    render_set(mixer, mixer.current.get(), block);
    crossfade_sets(mixer, block);
    fade_block(mixer, block, is_rising);
    advance(mixer, count);
    // The limiter now holds 240 frames of sound, which `render_rest` pushes out with silence
    // later.
    mixer.flush = limiter_delay;
    return count;
}

size_t render_rest(MixerState& mixer, size_t count) {
    count = std::min<size_t>(count, mixer.flush);
    std::ranges::fill(std::span(mixer.block).first(count), PcmFrame());
    mixer.flush -= uint32_t(count);
    return count;
}

size_t render_block(MixerState& mixer, std::span<PcmFrame> output, StereoPeaks& peaks) {
    apply_pending_transport(mixer);
    // While another transport waits, the old playhead neither stops nor wraps. Beyond the exit,
    // `edge_gain` keeps it at 0.
    if (!mixer.pending) pass_exit(mixer);
    const bool is_rising = !mixer.pending && mixer.is_moving();
    size_t count = std::min(output.size(), max_mix_block);
    if (is_rising || mixer.ramp > 0) {
        count = render_moving(mixer, count, is_rising);
    } else {
        if (mixer.outgoing) {  // the sound has stopped, so it needn't fade any further
            mixer.retired = std::move(mixer.outgoing);
            mixer.crossfade = 0;
        }
        // With the limiter empty too, it can be skipped, and the volume can jump to its target
        // unheard.
        if (mixer.flush == 0) {
            std::ranges::fill(output.first(count), PcmFrame());
            mixer.volume = mixer.target_volume;
            return count;
        }
        count = render_rest(mixer, count);
    }
    const auto block = std::span(mixer.block).first(count);
    mixer.limiter.process(block);
    write_output(mixer, block, output.data(), peaks);
    return count;
}

}  // namespace

// `outgoing` and `retired` must be empty, as `take_voices` ensures. Otherwise the assignment would
// free a set inside the callback. If nothing is sounding, the old set retires without a crossfade.
void install_voice_set(MixerState& mixer, std::unique_ptr<VoiceSet> set) {
    const bool is_heard = mixer.ramp > 0;
    (is_heard ? mixer.outgoing : mixer.retired) = std::move(mixer.current);
    mixer.crossfade = is_heard ? MixerState::fade : 0;
    mixer.current = std::move(set);
}

void apply_pending_transport(MixerState& mixer) {
    if (!mixer.pending || mixer.ramp > 0) return;
    mixer.transport = *mixer.pending;
    mixer.pending.reset();
    mixer.lead = mixer.pending_lead;
    mixer.position =
        mixer.transport.rate == 1 ? std::round(mixer.transport.position) : mixer.transport.position;
    mixer.played = mixer.transport.played;
    mixer.ended = false;
    // A transport that starts at or beyond its exit ends or wraps right away, before anything is
    // rendered.
    pass_exit(mixer);
}

// Ends because each block has at least one frame as long as there is output left.
StereoPeaks render_mix(MixerState& mixer, std::span<PcmFrame> output) {
    StereoPeaks peaks;
    while (!output.empty()) output = output.subspan(render_block(mixer, output, peaks));
    return peaks;
}

}  // namespace app
