// Adds everything that the code of a custom effect needs: its parameters, functions for reading pictures, and
// the entry point.
#pragma once

#include "stage-fx/custom/custom.h"

namespace stage {

// A property that documents never set. It is 1 if the picture stores colours as sRGB instead of linear light,
// for shaders with colours of their own.
constexpr std::string_view gamma_space = "gamma_space";

// The name of a property in the shader, with underscores instead of dots.
std::string shader_field(std::string_view property);

std::string build_custom_wrapper(std::span<const ManifestProp> props, bool reads_backdrop);
std::vector<std::byte> pack_custom_params(const EffectParams& params);

}  // namespace stage
