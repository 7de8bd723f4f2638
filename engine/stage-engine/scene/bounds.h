// Computes where layers are, for picking, for the size of groups, and for their order in space.
#pragma once

#include "base/result.h"
#include "stage-engine/scene/node.h"

namespace stage {

struct EngineError;

// Projects a point on a plane to the canvas, before the layer's transform. Returns nothing for points behind
// the camera.
std::optional<Point> project(const PerspectiveMatrix& m, Point p);

struct LayerBounds {
    std::optional<Point> anchor;
    std::vector<Point> outline;  // on the canvas
    Point min, max;              // bounding box of the outline
};
Result<LayerBounds, EngineError> compute_layer_bounds(const SceneLayer& layer);

// Puts the layers into a group, whose size in whole pixels is large enough for all of them.
Result<SceneLayer, EngineError> group_layers(FrameSize canvas, std::vector<SceneLayer> layers);

// Sorts neighbouring layers in space from the farthest to the nearest. Flat layers in between keep their
// places.
Result<std::vector<SceneLayer>, EngineError> order_layers_by_depth(std::vector<SceneLayer> layers);

// Whether every pixel of the content covers what is below it.
bool is_layer_opaque(const LayerContent& content);

}  // namespace stage
