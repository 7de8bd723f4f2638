// How much a picture of a design may contain, so that drawing it takes neither seconds nor all memory. What
// exceeds this is refused as a whole, so pages, which get the limits with their types, leave some of it out.
#pragma once

#include <cstddef>

namespace app::preview {

constexpr size_t max_scopes = 32;                // around an item
constexpr size_t max_levels = 13;                // pictures within each other, with the whole one
constexpr int max_groups = 256;                  // that need a picture of their own
constexpr size_t max_shadows = 32;               // around an item or group; noises have the same limit
constexpr double max_effect_length = 512;        // for blurs, shadows and offsets, in pixels
constexpr size_t max_path_verbs = 100'000;       // in one path
constexpr size_t max_picture_verbs = 2'000'000;  // in all paths together

}  // namespace app::preview
