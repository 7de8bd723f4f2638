#include "base/memory.h"

#include <sys/mman.h>
#include <unistd.h>

#include <cstdlib>
#include <new>

namespace stage {
namespace {

constexpr size_t large_page = 2 << 20;

}  // namespace

void* allocate_memory(size_t size) {
    void* memory = nullptr;
    const bool is_large = size >= large_page;
    if (::posix_memalign(&memory, is_large ? large_page : 64, size ? size : 1) != 0) return nullptr;
    // The rest beyond whole large pages stays on small ones, or it could take twice the memory. If the system
    // refuses large pages, small ones will do.
    if (is_large) ::madvise(memory, size / large_page * large_page, MADV_HUGEPAGE);
    return memory;
}

uint64_t machine_memory() {
    return uint64_t(::sysconf(_SC_PHYS_PAGES)) * uint64_t(::sysconf(_SC_PAGESIZE));
}

}  // namespace stage

#ifndef __SANITIZE_ADDRESS__
// The standard library's `delete` calls `free`.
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
