// The part of WGSL that effects may be written in: no bindings, no textures, and loops that end.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/result.h"

namespace stage {

constexpr uint64_t max_shader_iterations = 1024;  // for one pixel

// The error tells the author what to change, with the line where it is known.
Result<void, std::string> check_shader_subset(std::string_view code);

// For devices that compile and run shaders on the processor. Their compiler takes ten times as long for each
// further read in the body of a loop, and gigabytes of memory.
constexpr uint64_t max_loop_reads = 5;
constexpr uint64_t max_code_reads = 100;     // with those of called functions, each time that they are called
constexpr uint64_t max_code_words = 50'000;  // the same
constexpr uint64_t max_pixel_reads = 1024;   // reads times turns

// Of code that has passed the other check.
Result<void, std::string> check_software_cost(std::string_view code);

}  // namespace stage
