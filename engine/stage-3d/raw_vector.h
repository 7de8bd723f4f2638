// Vectors for many megabytes, whose new elements aren't initialised. Whoever resizes them fills them, on all
// cores.
#pragma once

#include <cstddef>
#include <memory>
#include <new>
#include <type_traits>
#include <vector>

namespace stage {

template <class T>
struct RawAllocator {
    using value_type = T;

    RawAllocator() = default;
    template <class U>
    RawAllocator(const RawAllocator<U>&) {}
    bool operator==(const RawAllocator&) const = default;

    T* allocate(size_t count) { return static_cast<T*>(::operator new(count * sizeof(T))); }
    void deallocate(T* memory, size_t) { ::operator delete(memory); }

    template <class U>
    void construct(U*) {
        static_assert(std::is_trivially_copyable_v<U>);
    }
    template <class U, class... Values>
    requires(sizeof...(Values) > 0) void construct(U* at, Values&&... values) {
        std::construct_at(at, std::forward<Values>(values)...);
    }
};
// resize() leaves new elements uninitialised; push_back and insert work as usual.
template <class T>
using RawVector = std::vector<T, RawAllocator<T>>;

}  // namespace stage
