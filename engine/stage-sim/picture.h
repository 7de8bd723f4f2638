// Pictures that colour or move particles.
#pragma once

#include "stage-sim/setup/config.h"

namespace stage {

// Linear light with premultiplied alpha, row by row.
struct LinearPicture {
    std::vector<Rgba> pixels;
    uint32_t width = 0, height = 0;
};
Result<void, SimError> check_linear_picture(const LinearPicture& picture);

// The picture's colour at the centre of each cell, as sRGB with straight alpha.
Result<std::vector<Rgba>, SimError> build_colour_grid(const LinearPicture& picture, uint32_t columns,
                                                      uint32_t rows);

// Red pushes to the right and green down; half of either doesn't push at all. The picture must have been
// checked.
FlowMap build_flow_map(const LinearPicture& picture, double strength);

}  // namespace stage
