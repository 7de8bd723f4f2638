// Finds out which layers are visible at all.
#pragma once

#include "stage-engine/error.h"
#include "stage-engine/scene/node.h"

namespace stage {

// The pixels of the canvas that a layer can touch, as whole numbers.
struct CanvasArea {
    double x0 = 0, y0 = 0, x1 = 0, y1 = 0;

    bool empty() const { return x0 >= x1 || y0 >= y1; }
    bool contains(const CanvasArea& other) const {
        return x0 <= other.x0 && y0 <= other.y0 && x1 >= other.x1 && y1 >= other.y1;
    }
    bool operator==(const CanvasArea&) const = default;
};

struct VisibleLayer {
    SceneLayer layer;
    CanvasArea area;
};

// Returns the layers in drawing order, without those that are hidden by others, completely transparent or
// outside the canvas. Fails if a layer can't be drawn, even if it is hidden.
Result<std::vector<VisibleLayer>, EngineError> cull_hidden_layers(const PixelRect& canvas,
                                                                  std::vector<SceneLayer> layers);

}  // namespace stage
