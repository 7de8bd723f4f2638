// The cells of the patterns drawn by `texture` and `noise`.
#pragma once

#include "stage-fx/effect.h"

namespace stage {

uint32_t cell_seed(const EffectParams& params);

// First the cell column for each column of the output, then the cell row for each of its rows.
std::vector<float> cell_tables(const EffectParams& params, const PixelRect& output, double scale);

// The same for a transformed picture, in which rows and columns aren't straight any more. All zero for other
// pictures.
struct CellGrid {
    Vec4 x, y, axes;
};
CellGrid cell_grid(const EffectParams& params, double scale);

}  // namespace stage
