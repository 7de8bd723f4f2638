// Allocates memory for pictures and other large things.
#pragma once

#include <cstddef>
#include <cstdint>

namespace stage {

// Returns memory that is aligned for vectors of any instruction set and not cleared, or null if there is none
// left. Release it with `free`.
//
// Large blocks use large pages, which the system provides in a twentieth of the time. That used to be half
// the time before the first frame of a film. `new` uses this function too, so every vector benefits.
void* allocate_memory(size_t size);

// The total memory of this machine in bytes.
uint64_t machine_memory();

}  // namespace stage
