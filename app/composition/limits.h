// The limits of a cut film. Pages get them with their types.
#pragma once

#include <cstdint>

namespace app {

constexpr uint32_t min_film_side = 16;    // encoders fail on films that are only a few pixels wide
constexpr uint32_t max_film_side = 8192;  // larger pictures don't fit into one texture on many graphics cards
constexpr double min_film_rate = 1;       // frames per second
constexpr double max_film_rate = 240;     // as fast as the fastest displays
constexpr uint32_t max_film_frames = 2'000'000;                // 9 hours at 60 frames per second
constexpr int min_film_layer = -100, max_film_layer = 10'000;  // stored scenes and agents use up to these

}  // namespace app
