/*
 * Measures loudness the way broadcasters do, and uses the result to bring a sound to a common
 * level. A separate step turns peaks down with a gain that changes smoothly, and the last one
 * packs the frames into a WAV file. Normalizing can raise peaks, so limiting has to come after it,
 * and encoding last.
 */
#include "editor_synth/loudness.h"

#include "base/saturate.h"
#include "files/wav.h"
#include "stage-media/audio/effects.h"

namespace app {

using namespace stage;

namespace {

double loudness_of(double energy) {
    // The lower limit keeps the logarithm finite: silence gives about -120.7.
    return -0.691 + 10 * std::log10(std::max(energy, 1e-12));
}

// Averages the loudness of all windows of 400 ms above `gate`.
double gated_loudness(std::span<const double> blocks, double gate) {
    double sum = 0;
    size_t count = 0;
    // Each window is four blocks of 100 ms, and the next one starts a block later. Adding 3 to
    // `i`, not subtracting it from the size, avoids an underflow with fewer than four blocks.
    for (size_t i = 0; i + 3 < blocks.size(); ++i) {
        const double energy = 0.25 * (blocks[i] + blocks[i + 1] + blocks[i + 2] + blocks[i + 3]);
        if (loudness_of(energy) > gate) sum += energy, ++count;
    }
    return loudness_of(sum / double(std::max<size_t>(count, 1)));
}

}  // namespace

double measure_loudness(std::span<const PcmFrame> frames) {
    // Filters that imitate the effect of the head, and the ear's weakness for low tones (ITU-R BS.1770).
    AudioEffect ear[] = {
        Biquad{1.53512485958697, -2.69169618940638, 1.19839281085285, -1.69065929318241, 0.73248077421585},
        Biquad{1, -2, 1, -1.99004745483398, 0.99007225036621},
    };
    constexpr size_t block = sample_rate / 10;
    std::vector<double> energies;
    std::vector<StereoFrame> heard;
    for (size_t begin = 0; begin < frames.size(); begin += block) {
        heard.clear();
        for (const PcmFrame& frame : frames.subspan(begin, std::min(block, frames.size() - begin))) {
            heard.push_back({frame.left, frame.right});
        }
        apply_effects(ear, heard);
        double sum = 0;
        for (const StereoFrame& frame : heard) sum += frame.left * frame.left + frame.right * frame.right;
        // A shorter last block is divided by the full size too, so the missing frames count as
        // silence.
        energies.push_back(sum / block);
    }
    // The first pass ignores near silence below -70. The second also ignores what is 10 below the
    // first result, so pauses don't pull the value down: a first result of -20 sets the gate to
    // -30.
    return gated_loudness(energies, gated_loudness(energies, -70) - 10);
}

void normalize_loudness(std::span<PcmFrame> frames) {
    // Dividing by 20 turns decibels into a factor for amplitudes. A sound at -22 gets 6 dB, or
    // about 2.
    const float gain = float(std::pow(10, (-16 - measure_loudness(frames)) / 20));
    for (PcmFrame& frame : frames) frame.left *= gain, frame.right *= gain;
}

void limit_peaks(std::span<PcmFrame> frames) {
    constexpr float ceiling = 0.84f;
    constexpr size_t block = 64;
    if (frames.empty()) return;
    const size_t count = (frames.size() + block - 1) / block;
    std::vector<float> gains(count);  // for each block
    for (size_t i = 0; i < frames.size(); ++i) {
        float& peak = gains[i / block];
        peak = std::max({peak, std::abs(frames[i].left), std::abs(frames[i].right)});
    }
    // Until here the entries hold peaks. A peak of 1.68 becomes a gain of 0.5, and one below the
    // ceiling a gain of 1.
    for (float& gain : gains) gain = ceiling / std::max(gain, ceiling);

    // Between two blocks the gain suits both. It falls quickly before a loud one and recovers slowly.
    std::vector<float> edges(count + 1);
    for (size_t i = 0; i <= count; ++i)
        edges[i] = std::min(gains[i ? i - 1 : 0], gains[std::min(i, count - 1)]);
    // Going forwards limits the rise to 0.006 per block, and going backwards limits the fall to
    // 0.08, so the gain starts to drop ahead of a peak. From 1 to 0.5 takes 7 blocks, and the way
    // back 84. Both passes only lower values, so no edge exceeds the gain of a block beside it.
    for (size_t i = 1; i <= count; ++i) edges[i] = std::min(edges[i], edges[i - 1] + 0.006f);
    for (size_t i = count; i > 0; --i) edges[i - 1] = std::min(edges[i - 1], edges[i] + 0.08f);
    for (size_t i = 0; i < frames.size(); ++i) {
        // A mix of two edges is never above the larger, so the block's peak stays within the
        // ceiling.
        const float between = float(i % block) / block;
        const float gain = edges[i / block] * (1 - between) + edges[i / block + 1] * between;
        frames[i].left *= gain;
        frames[i].right *= gain;
    }
}

std::string encode_wav(std::span<const PcmFrame> frames) {
    const size_t size = frames.size() * 4;
    std::string file = wav_head(sample_rate, 2, uint32_t(size));
    file.reserve(file.size() + size);
    // Noise below the last bit masks the rounding of quiet sounds. Silence stays silent.
    NoiseGenerator dither = {0x81AF1549};
    const auto add = [&](float sample) {
        int16_t value = 0;
        if (sample != 0) {
            // The mean of two random values lies within one step of the 16-bit range, mostly near
            // zero. Near full scale it can pass the limit, which saturate catches.
            const float first = dither.value(), noise = (first + dither.value()) * 0.5f;
            value = saturate<int16_t>(std::round(sample * 32767 + noise));
        }
        file.append(reinterpret_cast<const char*>(&value), sizeof value);
    };
    for (const PcmFrame& frame : frames) add(frame.left), add(frame.right);
    return file;
}

}  // namespace app
