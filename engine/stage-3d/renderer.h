// Draws clouds and particles, on the GPU or, where the only one is a software driver, on all cores. Both give
// the same bytes: coverage and colours are computed in whole numbers.
#pragma once

#include "stage-3d/cloud_scene.h"
#include "stage-3d/error.h"
#include "stage-gpu/picture.h"

namespace stage {

// One for each device, used by the thread that draws.
struct CloudRenderer;
Result<std::shared_ptr<CloudRenderer>, ThreeDError> create_cloud_renderer(SharedGpu gpu);
// For tests and measurements: drawn where they say.
Result<std::shared_ptr<CloudRenderer>, ThreeDError> create_cloud_renderer(SharedGpu gpu, bool on_cpu);

// A picture of the scene's size, LinearPremul16F.
Result<Picture, ThreeDError> render_cloud(CloudRenderer& renderer, const CloudScene& scene);

// A disc, or a piece of a picture that turns with it.
struct CloudParticle {
    Vec3 position;
    double size = 0;   // the diameter, or the larger side of the piece
    Rgba color;        // tints the piece
    double angle = 0;  // degrees; of pieces only, but always finite
    struct Piece {
        uint32_t x = 0, y = 0, width = 0, height = 0;  // in the picture's pixels
    };
    std::optional<Piece> piece;
};

// `settings`: camera, transform, blend and edge count. `source` is what the pieces are cut from; discs need
// none.
Result<Picture, ThreeDError> render_particles(CloudRenderer& renderer, uint32_t width, uint32_t height,
                                              const CloudSettings& settings,
                                              std::span<const CloudParticle> particles,
                                              const Picture& source = {});

}  // namespace stage
