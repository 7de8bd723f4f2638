// The cells of the patterns that `texture` and `noise` draw.
#pragma once

#include "stage-fx/effect.h"

namespace stage {

uint32_t cell_seed(const EffectParams& params);

// The column of each column of the output, then the row of each of its rows.
std::vector<float> cell_tables(const EffectParams& params, const PixelRect& output, double scale);

// The same for a picture that has been transformed, where rows and columns aren't straight any more. All zero
// for any other.
struct CellGrid {
    Vec4 x, y, axes;
};
CellGrid cell_grid(const EffectParams& params, double scale);

}  // namespace stage
