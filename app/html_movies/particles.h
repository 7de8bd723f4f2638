// Particles for components. They are computed here and only drawn by the page, so that every frame is the
// same each time.
#pragma once

#include <string>

#include "base/result.h"

namespace app {

// Returns 121 moments within two seconds, each with 64 particles. A particle has four 32-bit numbers: x, y,
// size and opacity. The field has 512 x 512 pixels.
stage::Result<std::string, std::string> particle_samples(std::string_view kind);

}  // namespace app
