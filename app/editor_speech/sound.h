// The sound of a file as speech is heard in it, and where nobody speaks. Errors are texts for users.
#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>
#include <vector>

#include "base/result.h"

namespace app {

inline constexpr size_t speech_rate = 16000;  // samples a second, of one channel

struct SoundRange {
    double start = 0, duration = 0;  // seconds
};
using Pause = std::array<double, 2>;  // from and to, in seconds

stage::Result<std::vector<int16_t>, std::string> decode_mono_16k(const std::filesystem::path& file,
                                                                 std::optional<SoundRange> range = {});
// In decibels, a number for each 10 ms.
std::vector<float> frame_loudness_db(std::span<const int16_t> samples);
std::vector<Pause> find_pauses(const std::vector<float>& loudness);

}  // namespace app
