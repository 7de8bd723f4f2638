// Particles for components: their page only places them, so that they are the same in every picture.
#pragma once

#include <string>

#include "base/result.h"

namespace app {

// 121 moments of two seconds, each with 64 particles of four 32-bit numbers: x, y, size and opacity, in a
// field of 512 x 512 pixels.
stage::Result<std::string, std::string> particle_samples(std::string_view kind);

}  // namespace app
