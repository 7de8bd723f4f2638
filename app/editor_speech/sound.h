// Reads a file's sound for speech recognition, and finds the pauses in it. Errors are texts for users.
#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>
#include <vector>

#include "base/result.h"

namespace app {

inline constexpr size_t speech_rate = 16000;  // samples per second, in one channel

struct SoundRange {
    double start = 0, duration = 0;  // seconds
};
using Pause = std::array<double, 2>;  // start and end, in seconds

stage::Result<std::vector<int16_t>, std::string> decode_mono_16k(const std::filesystem::path& file,
                                                                 std::optional<SoundRange> range = {});
// Returns decibels, with one value per 10 ms.
std::vector<float> frame_loudness_db(std::span<const int16_t> samples);
std::vector<Pause> find_pauses(const std::vector<float>& loudness);

}  // namespace app
