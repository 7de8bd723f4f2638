/*
 * Adds up the voices that fall into a block, each sample multiplied by a gain that is computed for
 * the whole range first. `render_voices` clears the block and hands each voice that the list finds
 * to `add_voice`, which writes the gain curve, applies the fades and adds the samples.
 * `render_voices_at_rate` uses it to render a longer stretch at normal speed into the scratch,
 * then averages or interpolates that. The set's `fade_in` counters carry over from block to block.
 */
#include "editor_audio/mix/render_voices.h"

#include <cmath>

namespace app {

namespace {

// The part of a voice that falls into a block, in frames from its start.
struct HeardRange {
    int64_t from, to;
};

// A single window has to cover the whole range. Two that cover it only together don't count.
bool is_resident(const ResidencyWindows& windows, HeardRange range) {
    return std::ranges::any_of(windows, [&](const std::atomic<uint64_t>& window) {
        const uint64_t frames = window.load(std::memory_order_acquire);
        return int64_t(frames >> 32) <= range.from && range.to <= int64_t(uint32_t(frames));
    });
}

void write_curve(const PlayVoice& voice, HeardRange range, float* gains) {
    const auto& points = voice.gain_points;
    if (points.empty()) return std::fill(gains, gains + (range.to - range.from), voice.volume);
    size_t next =
        size_t(std::ranges::upper_bound(points, range.from, {}, &GainPoint::frame) - points.begin());
    for (int64_t f = range.from; f < range.to; ++f) {
        while (next < points.size() && points[next].frame <= f) ++next;
        // Before the first point and after the last one, the gain of that point holds. Between
        // points it's linear: with gain 0 at frame 0 and 1 at frame 100, frame 25 gets 0.25.
        float gain = points[next == 0 ? 0 : next - 1].gain;
        if (next > 0 && next < points.size()) {
            const GainPoint &before = points[next - 1], &behind = points[next];
            const float share =
                float(std::min(f, voice.length - 1) - before.frame) / float(behind.frame - before.frame);
            gain += (behind.gain - gain) * share;
        }
        *gains++ = voice.volume * gain;
    }
}

void multiply_fades(const PlayVoice& voice, HeardRange range, float* gains) {
    const auto each = [&](int64_t from, int64_t to, auto gain_at) {
        for (int64_t f = std::max(from, range.from); f < std::min(to, range.to); ++f) {
            gains[f - range.from] *= gain_at(f);
        }
    };
    constexpr float cut_steps = cut_fade + 1;
    if (voice.fade_in > 0) {
        each(0, voice.fade_in, [&](int64_t f) { return float(f) / float(voice.fade_in); });
    } else {
        each(0, cut_fade, [](int64_t f) { return float(f + 1) / cut_steps; });
    }
    const int64_t length = voice.length;
    if (voice.fade_out > 0) {
        // Starts one frame after `length - fade_out`, where the gain would still be 1. A fade of 4
        // frames gives 3/4, 2/4 and 1/4.
        each(length - voice.fade_out + 1, length,
             [&](int64_t f) { return float(length - f) / float(voice.fade_out); });
    } else {
        // Mirrors the short rise of a voice without a fade-in. If such a voice starts where this
        // one ends, their gains add up to 1 in each frame.
        each(length, length + cut_fade, [&](int64_t f) { return 1 - float(f + 1 - length) / cut_steps; });
    }
}

// Sound files may contain NaN or huge values, and a single one would silence the whole mix permanently.
float usable(float sample) {
    constexpr float most = 1e9f;
    // A comparison with NaN is false, so NaN becomes 0 too.
    return std::abs(sample) <= most ? sample : 0;
}

void add_samples(const PlayVoice& voice, HeardRange range, const float* gains, PcmFrame* to) {
    const std::span<const PcmFrame> frames = voice.pcm->frames;
    const int64_t size = int64_t(frames.size()), offset = voice.source_offset;
    // Frames outside the sound stay silent. Backwards, frame f reads `offset - f`: at offset 200
    // in a sound of 1,000 frames, f may go from -799 to 200.
    const int64_t from = std::max(range.from, voice.reverse ? offset - size + 1 : -offset);
    const int64_t end = std::min(range.to, voice.reverse ? offset + 1 : size - offset);
    const int64_t step = voice.reverse ? -1 : 1;
    for (int64_t f = from; f < end; ++f) {
        const PcmFrame& sample = frames[size_t(offset + step * f)];
        const float gain = gains[f - range.from];
        to[f - range.from].left += gain * usable(sample.left);
        to[f - range.from].right += gain * usable(sample.right);
    }
}

bool add_voice(VoiceSet& set, size_t index, int64_t first, std::span<PcmFrame> block) {
    const PlayVoice& voice = set.list->voices[index];
    const HeardRange range = {std::max(first, voice.start) - voice.start,
                              std::min(voice.end(), first + int64_t(block.size())) - voice.start};
    // A voice without its sound is silent, but doesn't count as starved.
    if (!voice.pcm) return true;
    uint16_t& fade_in = set.fade_in[index];
    if (voice.pcm->is_mapped && !is_resident(set.list->windows[index], range)) {
        // Once the samples are there, the voice rises from silence over 480 frames, across blocks
        // if needed, instead of starting with a click.
        fade_in = 0;
        return false;
    }
    std::array<float, rate_scratch_size> gains;
    write_curve(voice, range, gains.data());
    multiply_fades(voice, range, gains.data());
    for (int64_t f = range.from; f < range.to && fade_in < VoiceSet::faded_in; ++f) {
        gains[size_t(f - range.from)] *= float(fade_in++) / VoiceSet::faded_in;
    }
    add_samples(voice, range, gains.data(), &block[size_t(voice.start + range.from - first)]);
    return true;
}

}  // namespace

uint64_t render_voices(VoiceSet& set, int64_t first, std::span<PcmFrame> block) {
    std::ranges::fill(block, PcmFrame());
    uint64_t starved = 0;
    set.list->each_between(first, first + int64_t(block.size()),
                           [&](size_t index) { starved += !add_voice(set, index, first, block); });
    return starved;
}

uint64_t render_voices_at_rate(VoiceSet& set, double position, double rate, std::span<PcmFrame> block,
                               std::span<PcmFrame, rate_scratch_size> scratch) {
    const double last = position + rate * double(block.size());
    const int64_t low = int64_t(std::floor(std::min(position, last)));
    const int64_t high = int64_t(std::ceil(std::max(position, last)));
    // Includes one frame before `low` and one behind `high`, for interpolation and rounding. 256
    // frames at speed 4 need at most 1,025 + 3, which fits into the scratch's 1,032.
    const int64_t count = std::min<int64_t>(high - low + 3, scratch.size());
    const uint64_t starved = render_voices(set, low - 1, scratch.first(size_t(count)));
    const auto frame_at = [&](int64_t frame) {
        return scratch[size_t(std::clamp<int64_t>(frame - (low - 1), 0, count - 1))];
    };
    double at = position;
    for (PcmFrame& out : block) {
        const double lower = std::min(at, at + rate), upper = std::max(at, at + rate);
        // Counts the frames between two output positions. At speed 2.5 from frame 10, the first
        // output averages 10 and 11 and the next one 12 to 14, so none is skipped or used twice.
        const int64_t from = int64_t(std::floor(lower)), passed = int64_t(std::floor(upper)) - from;
        if (passed > 0) {  // averages all frames that it passes
            out = {};
            for (int64_t i = 0; i < passed; ++i) {
                out.left += frame_at(from + i).left;
                out.right += frame_at(from + i).right;
            }
            out.left *= 1 / float(passed);
            out.right *= 1 / float(passed);
        } else {
            const float share = float(lower - std::floor(lower));
            const PcmFrame a = frame_at(from), b = frame_at(from + 1);
            out = {(1 - share) * a.left + share * b.left, (1 - share) * a.right + share * b.right};
        }
        at += rate;
    }
    return starved;
}

}  // namespace app
