// How much of its picture a layer must draw for what the canvas shows of it.
#pragma once

#include "stage-engine/scene/node.h"

namespace stage {

// The part of a layer's grid that can show on the canvas; none where it can't be counted. `to_canvas` is the
// layer's transform.
std::optional<PixelRect> layer_screen_rect(const PixelRect& canvas, const Affine& to_canvas);

// The part that must be drawn of a layer with effects, or of one that is far larger than the canvas. It holds
// more than is seen, above all of a layer that `moves`: that needn't be drawn for every frame then. None: all
// of it.
std::optional<PixelRect> seen_part(const PixelRect& canvas, const SceneLayer& layer, bool moves);

// The part of the canvas that the layer can change, effects included.
PixelRect touched_part(const PixelRect& canvas, const SceneLayer& layer);

struct EffectRegions {
    std::optional<PixelRect> seen;
    std::vector<std::optional<PixelRect>> outputs;  // of each effect; none: all of it
    std::optional<PixelRect> input;                 // what all of them need of the layer's own picture
};
// Backwards from what is seen: each effect must draw what the next one reads.
EffectRegions plan_effect_regions(const Stages& stages, const std::optional<PixelRect>& seen);

// The part of the layer's own picture that its effects get. Normally all of it, which other frames can use
// too; of one too large for a texture only what they need.
PixelRect input_of_effects(const Stages& stages, const EffectRegions& regions, const PixelRect& content);

// Whether a picture that was drawn for one region will do for another.
bool covers_region(const std::optional<PixelRect>& drawn, const std::optional<PixelRect>& wanted);

}  // namespace stage
