// Memory for pictures and other large things.
#pragma once

#include <cstddef>
#include <cstdint>

namespace stage {

// Aligned for vectors of any instruction set and not cleared; null when there is none left. `free` takes it
// back.
//
// Large pieces get large pages, for which the system needs a twentieth of the time that small ones take. That
// was half of what passed before the first frame of a film. `new` gives out the same, so that every vector
// has it.
void* allocate_memory(size_t size);

// Bytes that this machine has in all.
uint64_t machine_memory();

}  // namespace stage
