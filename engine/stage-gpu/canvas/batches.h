// Groups draws that don't overlap, so that each group needs a single render pass.
#pragma once

#include "stage-gpu/canvas/executor.h"

namespace stage {

struct CanvasBatch {
    CanvasRect bounds;
    std::vector<size_t> draws;
    // Drawn at its final place in a target as large as the canvas, instead of in a small one.
    bool in_place = false;
};

// The draws within a batch never overlap. Those that do overlap keep their order from batch to batch.
std::vector<CanvasBatch> batch_draws(std::span<const CanvasRect> scissors, uint32_t width, uint32_t height);

}  // namespace stage
