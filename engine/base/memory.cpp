#include "base/memory.h"

#include <sys/mman.h>

#include <cstdlib>
#include <new>

namespace stage {
namespace {

constexpr size_t large_page = 2 << 20;

}  // namespace

void* allocate_memory(size_t size) {
    const size_t unit = size < large_page ? 64 : large_page;
    const size_t whole = (size + unit - 1) / unit * unit;
    void* memory = whole < size ? nullptr : std::aligned_alloc(unit, whole);
    if (memory && unit == large_page)
        ::madvise(memory, whole, MADV_HUGEPAGE);  // if refused, small pages will do
    return memory;
}

}  // namespace stage

#ifndef __SANITIZE_ADDRESS__
// The library's `delete` is `free`.
void* operator new(size_t size) {
    for (;;) {
        if (void* memory =
                size < stage::large_page ? std::malloc(size ? size : 1) : stage::allocate_memory(size))
            return memory;
        const std::new_handler handler = std::get_new_handler();
        if (!handler) throw std::bad_alloc();
        handler();
    }
}
#endif
