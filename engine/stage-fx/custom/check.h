// The part of WGSL that effects may be written in: no bindings, no textures, and loops that end.
#pragma once

#include <string>
#include <string_view>

#include "base/result.h"

namespace stage {

constexpr uint64_t max_shader_iterations = 1024;  // for one pixel

// The error tells the author what to change, with the line where it is known.
Result<void, std::string> check_shader_subset(std::string_view code);

}  // namespace stage
