// Draws clouds and particles, either on the GPU or, if there is only a software driver, on all cores. Both
// give the same bytes, since coverage and colours are computed in integers.
#pragma once

#include "stage-3d/cloud_scene.h"
#include "stage-3d/error.h"
#include "stage-gpu/picture.h"

namespace stage {

// There is one for each device, used only by the thread that draws.
struct CloudRenderer;
Result<std::shared_ptr<CloudRenderer>, ThreeDError> create_cloud_renderer(SharedGpu gpu);
// For tests and measurements: lets the caller choose where to draw.
Result<std::shared_ptr<CloudRenderer>, ThreeDError> create_cloud_renderer(SharedGpu gpu, bool on_cpu);

// Returns a LinearPremul16F picture of the scene's size.
Result<Picture, ThreeDError> render_cloud(CloudRenderer& renderer, const CloudScene& scene);

// A disc, or a piece of a picture that rotates with the particle.
struct CloudParticle {
    Vec3 position;
    double size = 0;   // the diameter, or the larger side of the piece
    Rgba color;        // tints the piece
    double angle = 0;  // degrees; only used for pieces, but must be finite
    struct Piece {
        uint32_t x = 0, y = 0, width = 0, height = 0;  // in the picture's pixels
    };
    std::optional<Piece> piece;
};

// Uses the camera, transform, blend mode and edge in `settings`. `source` is the picture that pieces are cut
// from; discs don't need one.
Result<Picture, ThreeDError> render_particles(CloudRenderer& renderer, uint32_t width, uint32_t height,
                                              const CloudSettings& settings,
                                              std::span<const CloudParticle> particles,
                                              const Picture& source = {});

}  // namespace stage
