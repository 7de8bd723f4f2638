// How much a picture of a design may contain, so that drawing it takes neither seconds nor all memory. What
// exceeds this is refused as a whole, so pages, which get the limits with their types, leave some of it out.
#pragma once

#include <cstddef>
#include <cstdint>

namespace app::preview {

constexpr size_t max_scopes = 32;                // around an item
constexpr size_t max_levels = 13;                // pictures within each other, with the whole one
constexpr int max_groups = 256;                  // that need a picture of their own
constexpr size_t max_shadows = 32;               // around an item or group; noises have the same limit
constexpr double max_effect_length = 512;        // for blurs, shadows and offsets, in pixels
constexpr size_t max_path_verbs = 100'000;       // in one path
constexpr size_t max_picture_verbs = 2'000'000;  // in all paths together
constexpr size_t max_path_text = 2'000'000;      // characters in one path
constexpr size_t max_items = 100'000;
constexpr size_t max_parts = 1024;              // in one item
constexpr size_t max_planes = 32;               // that cut through each other
constexpr size_t max_images = 1024;             // kept for one canvas
constexpr uint64_t max_image_bytes = 32 << 20;  // of their pixels
constexpr uint32_t max_area = 12'000'000;       // pixels of a picture
constexpr double max_length = 1'000'000;        // up to here, paths and pictures are still placed exactly
constexpr double max_number = 1e8;              // for matrices and positions

}  // namespace app::preview
