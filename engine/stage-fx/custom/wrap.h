// What surrounds the code of a custom effect: its parameters, functions to read pictures, and the entry
// point.
#pragma once

#include "stage-fx/custom/custom.h"

namespace stage {

// A property that no document sets: 1 when the picture holds colours as sRGB, not in linear light. For
// shaders with colours of their own.
constexpr std::string_view gamma_space = "gamma_space";

// A property's name in the shader: dots become underscores.
std::string shader_field(std::string_view property);

std::string build_custom_wrapper(std::span<const ManifestProp> props, bool reads_backdrop);
std::vector<std::byte> pack_custom_params(const EffectParams& params);

}  // namespace stage
