// Names and shader text of the blend modes, all from one table of formulas.
#pragma once

#include <string_view>

#include "stage-core/names.h"

namespace stage {

// Multiply, ColorBurn: as messages name them.
std::string_view fmt_blend_mode_debug(BlendMode mode);

// The function `blend` of the canvas shader: plain source-over, or all modes.
std::string_view blend_shader(bool all_modes);

}  // namespace stage
