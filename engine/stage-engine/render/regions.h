// Computes how much of its picture a layer has to draw for the canvas.
#pragma once

#include <algorithm>

#include "stage-core/limits.h"
#include "stage-engine/scene/node.h"

namespace stage {

// The part of a layer's grid that may show on the canvas, or nothing if that is out of range. `to_canvas` is
// the layer's transform.
std::optional<PixelRect> layer_screen_rect(const PixelRect& canvas, const Affine& to_canvas);

// How many texels each side of a vector layer's pixels needs to be sharp on the canvas: a power of two, so
// that a growing layer is rarely drawn again.
uint32_t fineness_of(const SceneLayer& layer);

// The part to draw of a layer that has effects or is much larger than the canvas. It is larger than the
// visible part, especially for a layer that `moves`, so that it needn't be drawn again for every frame.
// Returns nothing if the whole layer should be drawn.
std::optional<PixelRect> seen_part(const PixelRect& canvas, const SceneLayer& layer, bool moves);

// The part of the canvas that the layer can change, including its effects.
PixelRect touched_part(const PixelRect& canvas, const SceneLayer& layer);

struct EffectRegions {
    std::optional<PixelRect> seen;
    std::vector<std::optional<PixelRect>> outputs;  // for each effect; nothing: all of it
    std::optional<PixelRect> input;                 // what the effects need of the layer's own picture
};
// Goes backwards from the visible part, since each effect must draw what the next one reads.
EffectRegions plan_effect_regions(const Stages& stages, const std::optional<PixelRect>& seen);

// The part of the layer's own picture that its masks, effects and plane are given. Usually all of it, so that
// other frames can use it too; if it is too large for a texture, only what they need. `reach` is how far
// masks look beyond what they cut.
PixelRect input_of_stages(const Stages& stages, const EffectRegions& regions, const PixelRect& content,
                          int64_t reach);
inline bool fits_texture(const PixelRect& area) {
    return std::max(area.width, area.height) <= max_texture_side;
}

// How many of a layer's pixels each texel must cover on each side, so that the area fits into a texture.
// Usually 1.
uint32_t texel_for(const PixelRect& area);
// The same, but for everything that the effects make out of the area.
uint32_t texel_for(const Stages& stages, const EffectRegions& regions, const PixelRect& input);
// The texels that the area touches.
PixelRect in_texels(const PixelRect& area, Point texel);

// Whether a picture drawn for one region can be used for another.
bool covers_region(const std::optional<PixelRect>& drawn, const std::optional<PixelRect>& wanted);

}  // namespace stage
