// Ready-made particle systems that fit the size of a canvas.
#pragma once

#include "stage-sim/picture.h"

namespace stage {

// Only "balls" needs a picture.
Result<ParticleSystemConfig, SimError> build_sim_preset(std::string_view name, uint32_t width,
                                                        uint32_t height, uint32_t seed,
                                                        const LinearPicture* picture = nullptr);

// Like "stars", but made from the cells of a picture.
Result<ParticleSystemConfig, SimError> build_star_grid_preset(uint32_t width, uint32_t height,
                                                              const LinearPicture& picture, uint32_t columns,
                                                              uint32_t rows, uint32_t seed);

}  // namespace stage
