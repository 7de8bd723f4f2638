// Where layers lie: for picking, for the size of groups and for the order in space.
#pragma once

#include "base/result.h"
#include "stage-engine/scene/node.h"

namespace stage {

struct EngineError;

// Of a plane's content onto what its layer's transform carries to the canvas. None behind the camera.
std::optional<Point> project(const PerspectiveMatrix& m, Point p);

struct LayerBounds {
    std::optional<Point> anchor;
    std::vector<Point> outline;  // on the canvas
    Point min, max;              // around the outline
};
Result<LayerBounds, EngineError> compute_layer_bounds(const SceneLayer& layer);

// The layers as one, in a group of whole pixels that holds them all.
Result<SceneLayer, EngineError> compute_layers_pixel_bounds(FrameSize canvas, std::vector<SceneLayer> layers);

// Neighbours in space from the farthest to the nearest. Flat layers keep their places between them.
Result<std::vector<SceneLayer>, EngineError> order_layers_by_depth(std::vector<SceneLayer> layers);

// Every pixel of the content covers what lies below it.
bool check_layer_opaque(const LayerContent& content);

}  // namespace stage
