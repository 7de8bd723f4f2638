/*
 * Fills the device's buffers with mixed sound and exchanges state with the rest of the program
 * through `AudioShared`. `fill` takes a new transport, volume and voice set, publishes the clock,
 * and then mixes, resamples if the device's rate differs, and converts the samples to the device's
 * format. The clock has to come before the mixing, because mixing moves the playhead past the
 * first frame of the buffer. Replaced voice sets leave through the `retired` slots, so that they
 * needn't be freed here.
 */
#include "editor_audio/mix/callback.h"

#include <chrono>
#include <limits>

#include "base/saturate.h"

namespace app {

using stage::saturate;

namespace {

constexpr size_t max_chunk = 2048;  // frames of the device
constexpr int64_t second = 1'000'000'000;
constexpr double max_lead = 4.0 * mix_rate;

int64_t steady_now() {
    return std::chrono::steady_clock::now().time_since_epoch().count();
}

template <class Sample>
Sample to_sample(float value) {
    if constexpr (std::same_as<Sample, float>) {
        return value;
    } else if constexpr (std::same_as<Sample, uint16_t>) {
        // Saturates while still signed, then shifts: 0.5 becomes 0x4000 + 0x8000 = 0xc000, and
        // silence becomes 0x8000.
        return uint16_t(saturate<int16_t>(double(value) * 0x1p15) + 0x8000);
    } else {
        // Negated as a double, because the negated minimum doesn't fit into the integer type. For
        // 16 bits the scale is 0x8000, so 1.0 lands one above the maximum and needs the
        // saturation.
        return saturate<Sample>(double(value) * -double(std::numeric_limits<Sample>::min()));
    }
}

template <class Sample>
void write_samples(std::span<const PcmFrame> frames, size_t channels, uint8_t* bytes) {
    const auto put = [&](float value) {
        const Sample sample = to_sample<Sample>(value);
        std::memcpy(bytes, &sample, sizeof sample);
        bytes += sizeof sample;
    };
    for (const PcmFrame& frame : frames) {
        if (channels == 1) {
            put((frame.left + frame.right) * 0.5f);
            continue;
        }
        put(frame.left);
        put(frame.right);
        // Goes through `put` because silence isn't zero bytes in every format.
        for (size_t other = 2; other < channels; ++other) put(0);
    }
}

struct FormatRow {
    size_t size;
    void (*write)(std::span<const PcmFrame> frames, size_t channels, uint8_t* bytes);
};
constexpr FormatRow formats[] = {
    // in the order of SampleFormat
    {4, write_samples<float>},
    {2, write_samples<int16_t>},
    {2, write_samples<uint16_t>},
    {4, write_samples<int32_t>},
};
// Compares the number of rows, not their order, which `fill` relies on when it uses the format as
// an index.
static_assert(std::size(formats) == std::size(sample_format_names));

// The test for finite values comes first because NaN would pass through std::clamp unchanged.
float usable_volume(float volume) {
    return std::isfinite(volume) ? std::clamp(volume, 0.0f, 4.0f) : 0;
}

}  // namespace

MixCallback::MixCallback(AudioShared& shared, const DeviceFormat& format, VoiceListPtr voices)
    : shared_(shared), format_(format), output_(max_chunk) {
    mixer_.current = std::make_unique<VoiceSet>(std::move(voices));
    mixer_.volume = mixer_.target_volume = usable_volume(shared.volume);
    if (format.rate == mix_rate) return;
    resampler_.emplace(format.rate);
    // At 44100 Hz a full chunk takes 2048 * 48000 / 44100 = 2229.1 frames, so 2238 are held.
    // `render` cuts its requests to this size.
    source_.resize(size_t(std::ceil(double(max_chunk) * mix_rate / format.rate)) + 8);
}

// Measures against the length of the previous buffer. After 480 frames at 48 kHz, which last 10
// ms, a call is late when it comes more than 1 + 15 = 16 ms after the last one.
void MixCallback::count_gap(int64_t now) {
    const int64_t period = int64_t(last_frames_) * second / format_.rate;
    const int64_t gap = now - last_call_;
    raise(shared_.gap_max, gap);
    add(shared_.gap_sum, gap);
    add<int64_t>(shared_.gap_count, 1);
    if (gap > 1'000'000 + 3 * period / 2) add<uint64_t>(shared_.late_callbacks, 1);
}

void MixCallback::take_transport(int64_t heard) {
    const auto read = shared_.transport.try_read();
    // A failed read leaves `version_` as it was, so the next buffer tries again.
    if (!read || read->version == version_) return;
    version_ = read->version;
    Transport transport = read->value;
    // How many frames after its anchor the transport will be heard, since the previous one fades out first.
    double elapsed = 0;
    if (transport.anchor != 0) {
        const double way = double(mixer_.ramp + limiter_delay) + delay();
        const int64_t target = heard + int64_t(way * second / mix_rate);
        // An anchor that still lies ahead gives a negative difference and thus no lead. A very
        // late transport is moved on by at most 4 seconds.
        elapsed = std::clamp(double(target - transport.anchor) * mix_rate / second, 0.0, max_lead);
    }
    if (!transport.moves()) elapsed = 0;
    if (elapsed > 0) {
        // At normal speed the playhead stays on whole frames, which `render_set` needs there.
        const double advance = transport.rate == 1 ? std::round(elapsed) : elapsed * transport.rate;
        transport.position += advance;
        transport.played += advance;
        // `played` isn't wrapped, so it keeps growing from one round of a loop to the next.
        if (transport.looped) transport.position = wrapped(transport.position, transport);
        if (advance == 0) elapsed = 0;
    }
    mixer_.pending = transport;
    mixer_.pending_lead = elapsed;
    // Takes effect at once if nothing is sounding, so that the clock published next already has
    // the new epoch. Otherwise the mixer applies it after the fade-out.
    apply_pending_transport(mixer_);
}

void MixCallback::take_voices() {
    const auto is_free = [](const std::atomic<VoiceSet*>& slot) { return slot.load() == nullptr; };
    // Waits until the previous exchange is over and a slot is free, so that the set replaced now
    // has somewhere to go.
    if (mixer_.outgoing || mixer_.retired || std::ranges::none_of(shared_.retired, is_free)) return;
    if (VoiceSet* set = shared_.pending.exchange(nullptr, std::memory_order_acquire)) {
        install_voice_set(mixer_, std::unique_ptr<VoiceSet>(set));
    }
}

void MixCallback::give_back_voices() {
    for (auto& slot : shared_.retired) {
        // Set anew for each slot, because a failed exchange overwrites it with the pointer found
        // there.
        VoiceSet* none = nullptr;
        if (!mixer_.retired) return;
        if (slot.compare_exchange_strong(none, mixer_.retired.get(), std::memory_order_release)) {
            (void)mixer_.retired.release();
        }
    }
}

// Tells which frame of the film is heard at `heard`. It lies before the next one to be mixed, because the
// limiter and the resampler delay the sound.
void MixCallback::publish_clock(int64_t heard) {
    // With a rate of 0 the delays aren't subtracted either, since a resting playhead is heard
    // where it stands.
    const double rate = mixer_.is_moving() ? mixer_.transport.rate : 0;
    shared_.clock.write({.epoch = mixer_.transport.epoch,
                         .played = mixer_.played - rate * (double(limiter_delay) + delay()),
                         .rate = rate,
                         .heard_at = heard,
                         .lead = mixer_.lead,
                         .ended = mixer_.ended});
}

// The result points into `output_`, so it has to be written out before the next call. The peaks
// grow over all chunks of a buffer.
std::span<const PcmFrame> MixCallback::render(size_t count, StereoPeaks& peaks) {
    const auto output = std::span(output_).first(count);
    const auto mixed =
        resampler_ ? std::span(source_).first(std::min(resampler_->needed(count), source_.size())) : output;
    const StereoPeaks found = render_mix(mixer_, mixed);
    peaks = {std::max(peaks.left, found.left), std::max(peaks.right, found.right)};
    if (resampler_) resampler_->resample_to_device(mixed, output);
    return output;
}

void MixCallback::fill(std::span<uint8_t> bytes, OutputTime time) {
    const int64_t begun = steady_now();
    const FormatRow& format = formats[size_t(format_.format)];
    const size_t frames = bytes.size() / format.size / format_.channels;
    add<uint64_t>(shared_.callbacks, 1);
    if (calls_++ >= 4) count_gap(time.called);
    last_call_ = time.called;
    last_frames_ = frames;
    shared_.buffer_frames = uint32_t(frames);
    raise(shared_.buffer_frames_max, uint32_t(frames));
    shared_.latency = std::max<int64_t>(time.heard - time.called, 0);

    take_transport(time.heard);
    mixer_.target_volume = usable_volume(shared_.volume);
    take_voices();
    publish_clock(time.heard);

    StereoPeaks peaks;
    // A buffer of 5000 frames is done in chunks of 2048, 2048 and 904.
    for (size_t done = 0; done < frames;) {
        const size_t count = std::min(frames - done, max_chunk);
        format.write(render(count, peaks), format_.channels, &bytes[done * format.size * format_.channels]);
        done += count;
    }
    // Comes after mixing, because a crossfade that ends in this buffer has just retired its old
    // set.
    give_back_voices();
    raise(shared_.left_peak, peaks.left);
    raise(shared_.right_peak, peaks.right);
    shared_.starved_blocks = mixer_.starved;
    shared_.idle = !mixer_.pending && mixer_.ramp == 0 && mixer_.flush == 0 && !mixer_.is_moving();
    const int64_t work = steady_now() - begun;
    raise(shared_.work_max, work);
    // Slow means more than half of the buffer's duration, such as 5 ms for 480 frames at 48 kHz.
    if (work > int64_t(frames) * second / 2 / format_.rate) add<uint64_t>(shared_.slow_callbacks, 1);
}

void MixCallback::on_stream_error(StreamTrouble trouble) {
    if (trouble == StreamTrouble::Lost) shared_.reopen = true;
    if (trouble == StreamTrouble::Underrun) add<uint64_t>(shared_.underruns, 1);
    if (trouble == StreamTrouble::Other) add<uint64_t>(shared_.stream_errors, 1);
}

}  // namespace app
