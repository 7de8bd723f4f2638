/*
 * Backs blocks of 4 MiB and more with huge pages, which need 2 MiB alignment, and leaves smaller
 * ones to malloc.
 */
#include "stage-3d/raw_vector.h"

#include <sys/mman.h>

#include <cstdlib>
#include <new>

namespace stage {

void* allocate_raw(size_t bytes) {
    constexpr size_t page = 2 << 20;
    const bool large = bytes >= 2 * page;
    // aligned_alloc wants a multiple of the alignment: 5 MiB becomes 6 MiB.
    const size_t size = (bytes + page - 1) / page * page;
    void* memory = large ? std::aligned_alloc(page, size) : std::malloc(bytes);
    if (!memory) throw std::bad_alloc();
    if (large) madvise(memory, size, MADV_HUGEPAGE);  // if refused, small pages will do
    return memory;
}

void free_raw(void* memory) {
    std::free(memory);
}

}  // namespace stage
