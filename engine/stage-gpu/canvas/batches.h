// Groups draws that don't overlap, so that each group needs one render pass.
#pragma once

#include "stage-gpu/canvas/executor.h"

namespace stage {

struct CanvasBatch {
    CanvasRect bounds;
    std::vector<size_t> draws;
    // Drawn at its place in a target of the canvas's size, instead of in a small one.
    bool in_place = false;
};

// Draws of one batch never overlap; those that do keep their order from batch to batch.
std::vector<CanvasBatch> batch_draws(std::span<const CanvasRect> scissors, uint32_t width, uint32_t height);

}  // namespace stage
