/*
 * Decodes a media file to 16 kHz mono samples and finds the pauses in them. decode_mono_16k reads
 * raw samples from a child process, frame_loudness_db turns samples into one decibel value per 10
 * ms, and find_pauses compares such values with a threshold taken from the sound itself.
 * find_pauses relies on exactly 100 values per second.
 */
#include "editor_speech/sound.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "base/text/number_text.h"
#include "files/tool_error.h"
#include "media/probe.h"

namespace app {

using namespace stage;

Result<std::vector<int16_t>, std::string> decode_mono_16k(const std::filesystem::path& file,
                                                          std::optional<SoundRange> range) {
    const std::string start = range ? sentence_number(range->start + 0.0) : "";  // never "-0"
    ChildCommand command = TRY(range ? media_command(file, {"-v", "error", "-nostdin", "-ss", start})
                                     : media_command(file, {"-v", "error", "-nostdin"}));
    if (range) command.add({"-t", sentence_number(range->duration)});
    // Takes the first audio track and writes samples without a header to standard output. The rate
    // and the format must match speech_rate and int16_t, since nothing in the stream tells them.
    command.add({"-map", "0:a:0", "-af", sound_in_time, "-ac", "1", "-ar", "16000", "-f", "s16le", "-"});
    command.output = true;
    auto child = start_child(command);
    if (!child) return fail(io_error_text(child.error()));
    std::vector<int16_t> samples;
    constexpr size_t piece = speech_rate * 10;
    // Reads ten seconds at a time until a piece isn't full. A sound of 25 s gives 320,000, 320,000
    // and 160,000 bytes. A read error counts as the end.
    for (size_t size = piece * 2; size == piece * 2;) {
        const size_t before = samples.size();
        samples.resize(before + piece);
        size = child->read_full({reinterpret_cast<uint8_t*>(&samples[before]), piece * 2}).value_or(0);
        samples.resize(before + size / 2);
    }
    // Waiting before the output is read could hang, with the child blocked on a full pipe.
    const auto exit = child->wait();
    // Anything shorter than 50 ms counts as no sound.
    if (!exit || !exit->succeeded() || samples.size() < 800) return fail(std::string("소리를 읽지 못했어요"));
    return samples;
}

std::vector<float> frame_loudness_db(std::span<const int16_t> samples) {
    constexpr size_t frame = speech_rate / 100;
    std::vector<float> loudness;
    loudness.reserve(samples.size() / frame + 1);
    for (size_t at = 0; at < samples.size(); at += frame) {
        const auto part = samples.subspan(at, std::min(frame, samples.size() - at));
        float sum = 0;
        for (int16_t sample : part) sum += float(sample) / 32768 * (float(sample) / 32768);
        // The tiny addend makes silence -90 dB instead of minus infinity.
        loudness.push_back(10 * std::log10(sum / float(part.size()) + 1e-9f));
    }
    return loudness;
}

std::vector<Pause> find_pauses(const std::vector<float>& loudness) {
    const size_t count = loudness.size();
    std::vector<float> sorted = loudness;
    std::ranges::sort(sorted);
    const auto level = [&](float share) { return sorted[size_t(float(count - 1) * share)]; };
    // The count is tested first, because `level` can't index an empty list.
    if (count == 0 || level(0.92f) < -70) return {{0, double(count) / 100}};
    const float low = level(0.08f), high = level(0.92f);
    // Levels of -60 and -20 dB give -48. For steady noise between -25 and -20, the limit of 16 dB
    // below the high level gives -36, so the noise isn't taken for pauses.
    const float threshold = std::clamp(low + 0.3f * (high - low), high - 32, high - 16);
    std::vector<Pause> pauses;
    for (size_t from = 0, to; from < count; from = to + 1) {
        to = from;
        while (to < count && loudness[to] < threshold) ++to;
        if (to == from) continue;
        const Pause pause = {double(from) / 100, double(to) / 100};
        // A click during a pause doesn't end it.
        if (!pauses.empty() && pause[0] - pauses.back()[1] < 0.04) {
            pauses.back()[1] = pause[1];
        } else {
            pauses.push_back(pause);
        }
    }
    // Short pauses are dropped only after joining, so two of 0.08 s around a click of 0.02 s
    // survive as one of 0.18 s.
    std::erase_if(pauses, [](const Pause& pause) { return pause[1] - pause[0] < 0.12; });
    return pauses;
}

}  // namespace app
