// The generators of clouds, which turn a few numbers into points and the lines between them.
#pragma once

#include "stage-3d/cloud_scene.h"
#include "stage-3d/error.h"
#include "stage-anim/expr/surface.h"
#include "stage-kinds/clouds.h"

namespace stage {

struct SurfaceFormulas {
    SurfaceExpr x, y, z;
};

// Larger clouds wouldn't fit into a GPU buffer, so they aren't generated.
constexpr size_t max_cloud_records = 134'217'728 / 48;

// Appends to the scene, which must not be used after an error. `name` is one from cloud_generators(). The
// numbers have been checked, and there may be fewer than the generator takes. Formulas must be given for
// "surface" and for no other generator.
Result<void, ThreeDError> generate_cloud(std::string_view name, std::span<const GeneratorNumber> numbers,
                                         Rgba point_color, Rgba line_color, const SurfaceFormulas* formulas,
                                         CloudScene& scene);

}  // namespace stage
