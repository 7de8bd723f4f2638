// Names and shader code of the blend modes, all from one table of formulas.
#pragma once

#include <string_view>

#include "stage-core/names.h"

namespace stage {

// As written in messages: Multiply, ColorBurn.
std::string_view fmt_blend_mode_debug(BlendMode mode);

// The function `blend` for the canvas shader, either for plain source-over only or for all modes.
std::string_view blend_shader(bool all_modes);

}  // namespace stage
