// Checks that effects use only a safe part of WGSL: no bindings, no textures, and only loops that end.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/result.h"

namespace stage {

constexpr uint64_t max_shader_iterations = 1024;  // for each pixel

// The error tells the author what to change, and the line if possible.
Result<void, std::string> check_shader_subset(std::string_view code);

// Limits for devices that compile and run shaders on the processor. With each further read in the body of a
// loop, their compiler takes ten times as long, and eventually gigabytes of memory.
constexpr uint64_t max_loop_reads = 5;
constexpr uint64_t max_code_reads = 100;     // including called functions, each time they are called
constexpr uint64_t max_code_words = 50'000;  // likewise
constexpr uint64_t max_pixel_reads = 1024;   // reads multiplied by turns

// For code that has passed the other check.
Result<void, std::string> check_software_cost(std::string_view code);

}  // namespace stage
