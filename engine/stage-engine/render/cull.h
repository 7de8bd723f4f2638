// Which layers of a list can be seen at all.
#pragma once

#include "stage-engine/error.h"
#include "stage-engine/scene/node.h"

namespace stage {

// The canvas pixels that a layer can touch, in whole numbers.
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

// In the order in which they are drawn, without those that are hidden by others, faded out or off the canvas.
// Refuses layers that can't be drawn, also where they are hidden.
Result<std::vector<VisibleLayer>, EngineError> cull_hidden_layers(const PixelRect& canvas,
                                                                  std::vector<SceneLayer> layers);

}  // namespace stage
