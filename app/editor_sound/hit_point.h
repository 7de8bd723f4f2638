// Measures how long a sound is and when it hits.
#pragma once

#include <filesystem>
#include <functional>
#include <span>
#include <string>

#include "base/result.h"

namespace app {

inline constexpr int max_sound_seconds = 24 * 60 * 60;

struct SoundHit {
    double seconds = 0;
    double hit = 0;  // when it first gets nearly as loud as it ever is; films place this at their cue
};

// The error is a text for users.
stage::Result<SoundHit, std::string> detect_hit_point(const std::filesystem::path& file);

// Measures samples at 8 kHz. `next` fills the span as far as possible and returns how many samples it wrote.
SoundHit measure_hit_point(const std::function<size_t(std::span<float>)>& next);

}  // namespace app
