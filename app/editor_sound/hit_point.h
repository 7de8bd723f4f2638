// How long a sound is, and when it hits.
#pragma once

#include <filesystem>
#include <functional>
#include <span>
#include <string>

#include "base/result.h"

namespace app {

struct SoundHit {
    double seconds = 0;
    double hit = 0;  // where it first gets nearly as loud as anywhere: that belongs on a film's cue
};

// The error is a text for users.
stage::Result<SoundHit, std::string> detect_hit_point(const std::filesystem::path& file);

// Of samples at 8 kHz. `next` fills the span as far as there are any, and tells how many that were.
SoundHit measure_hit_point(const std::function<size_t(std::span<float>)>& next);

}  // namespace app
