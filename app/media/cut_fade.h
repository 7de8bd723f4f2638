// How a clip without a fade begins and ends, in the preview as in exports.
#pragma once

#include <cstdint>

namespace app {

// Frames of 1/48,000 s that it fades in, and sounds past its end: a hard cut would click.
inline constexpr int64_t cut_fade = 144;

}  // namespace app
