// The short fade of clips that have none of their own, both in the preview and in exports.
#pragma once

#include <cstdint>

namespace app {

// Length of the fade-in, and of the fade-out after the clip's end, in frames of 1/48,000 s. Without it, hard
// cuts would click.
inline constexpr int64_t cut_fade = 144;

}  // namespace app
