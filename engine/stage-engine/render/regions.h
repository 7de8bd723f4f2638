// How much of its picture a layer must draw for what the canvas shows of it.
#pragma once

#include "stage-engine/scene/node.h"

namespace stage {

// The part of a layer's grid that can show on the canvas; none where it can't be counted. `to_canvas` is the
// layer's transform.
std::optional<PixelRect> layer_screen_rect(FrameSize canvas, const Affine& to_canvas);

// The part that the layer's effects must draw. It holds more than is seen, above all of a layer that `moves`:
// that needn't be drawn for every frame then. None: all of it.
std::optional<PixelRect> seen_of_effects(FrameSize canvas, const SceneLayer& layer, bool moves);

struct EffectRegions {
    std::optional<PixelRect> seen;
    std::vector<std::optional<PixelRect>> outputs;  // of each effect; none: all of it
    std::optional<PixelRect> input;                 // what all of them need of the layer's own picture
};
// Backwards from what is seen: each effect must draw what the next one reads.
EffectRegions plan_effect_regions(const Stages& stages, const std::optional<PixelRect>& seen);

// Whether a picture that was drawn for one region will do for another.
bool covers_region(const std::optional<PixelRect>& drawn, const std::optional<PixelRect>& wanted);

}  // namespace stage
