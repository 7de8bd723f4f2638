// The generators of clouds: a few numbers become points and the lines between them.
#pragma once

#include "stage-3d/cloud_scene.h"
#include "stage-3d/error.h"
#include "stage-anim/expr/surface.h"
#include "stage-kinds/clouds.h"

namespace stage {

struct SurfaceFormulas {
    SurfaceExpr x, y, z;
};

// More points and lines than a GPU buffer holds can't be drawn, so none are made.
constexpr size_t max_cloud_records = 134'217'728 / 48;

// Appends to the scene, which is of no use after an error. `name` is that of cloud_generators(), the numbers
// are checked and may be fewer than the generator has. Formulas are given exactly for "surface".
Result<void, ThreeDError> generate_cloud(std::string_view name, std::span<const GeneratorNumber> numbers,
                                         Rgba point_color, Rgba line_color, const SurfaceFormulas* formulas,
                                         CloudScene& scene);

}  // namespace stage
