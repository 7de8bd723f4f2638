// A counted reference to an object of the GPU library.
#pragma once

#include <utility>

#include "stage-gpu/webgpu.h"

namespace stage {

// Gives each listed kind of GPU object the same pair of overloads, gpu_keep and gpu_release,
// through which GpuHandle counts references without knowing the kind. A handle owns one reference
// or is empty.
#define STAGE_GPU_COUNTING(Name)                 \
    inline void gpu_keep(WGPU##Name object) {    \
        wgpu##Name##AddRef(object);              \
    }                                            \
    inline void gpu_release(WGPU##Name object) { \
        wgpu##Name##Release(object);             \
    }
STAGE_GPU_OBJECTS(STAGE_GPU_COUNTING)
#undef STAGE_GPU_COUNTING

template <class Object>
class GpuHandle {
  public:
    GpuHandle() = default;
    // Takes ownership of an object returned by a create function.
    explicit GpuHandle(Object object) : object_(object) {}
    GpuHandle(const GpuHandle& other) : object_(other.object_) {
        if (object_) gpu_keep(object_);
    }
    // The count stays the same, since the other handle is left empty.
    GpuHandle(GpuHandle&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    // The parameter is already a copy or was moved from, so swapping is enough, even for
    // self-assignment; its destructor releases the old object.
    GpuHandle& operator=(GpuHandle other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }
    ~GpuHandle() {
        if (object_) gpu_release(object_);
    }

    Object get() const { return object_; }
    operator Object() const { return object_; }

  private:
    Object object_ = nullptr;
};

}  // namespace stage
