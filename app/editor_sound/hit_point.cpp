#include "editor_sound/hit_point.h"

#include <algorithm>
#include <vector>

#include "files/tool_error.h"
#include "media/probe.h"

namespace app {

using namespace stage;

namespace {

constexpr size_t rate = 8000, window = rate / 100;

}  // namespace

SoundHit measure_hit_point(const std::function<size_t(std::span<float>)>& next) {
    std::array<float, window> samples;
    std::vector<float> energies;
    size_t total = 0, size;
    while ((size = next(samples)) > 0) {
        float sum = 0;
        for (float sample : std::span(samples).first(size)) sum += sample * sample;
        energies.push_back(sum / float(size));
        total += size;
    }
    float peak = 0;
    for (float energy : energies) {
        if (energy > peak) peak = energy;  // false for NaN, which is thereby ignored
    }
    // Looks for 90 % of the highest level, since the maximum itself often comes later than the hit that
    // people hear.
    const float loud = peak * 0.81f;
    const auto hit = std::ranges::find_if(energies, [&](float energy) { return energy >= loud; });
    const size_t index = hit == energies.end() ? 0 : size_t(hit - energies.begin());
    return {.seconds = double(total) / rate, .hit = double(index) / 100};
}

Result<SoundHit, std::string> detect_hit_point(const std::filesystem::path& file) {
    ChildCommand command = TRY(media_command(file, {"-v", "error", "-nostdin"}));
    // A small file can hold years of silence.
    command.add(
        {"-vn", "-t", std::to_string(max_sound_seconds), "-ac", "1", "-ar", "8000", "-f", "f32le", "-"});
    command.output = true;
    auto child = start_child(command);
    if (!child) return fail(io_error_text(child.error()));
    // If the file is damaged, everything before that is measured.
    const SoundHit found = measure_hit_point([&](std::span<float> samples) {
        const auto bytes =
            child->read_full({reinterpret_cast<uint8_t*>(samples.data()), samples.size_bytes()});
        return bytes.value_or(0) / sizeof(float);
    });
    if (found.seconds == 0) return fail(std::string("소리가 없는 파일이에요"));
    return found;
}

}  // namespace app
