// Keeps drawings from frame to frame, so that only what has changed is drawn again.
#pragma once

#include "curve/affine.h"
#include "stage-core/pixels.h"
#include "stage-gpu/picture.h"

namespace stage {

struct DrawnLayer {
    Picture picture{};  // null if there is nothing to see
    // Where its upper left corner is: in the content, or on the canvas if all transforms have been applied.
    int32_t x = 0, y = 0;
    bool on_canvas = false;
    // The part of the layer's grid that it was drawn for, or nothing if it is complete. See regions.h.
    std::optional<PixelRect> region = {};
    Point texel{1, 1};  // its size in the layer's pixels, which is larger in drafts
    // No texture could hold it at full size. Should the layer grow on the canvas, it has to be drawn again.
    bool coarse = false;
};

// Held by code that wants to reuse a drawing. The drawing may be gone by then.
struct KeptDrawing {
    DrawnLayer drawn;
    bool gone = false;
    uint64_t used = 0;
    std::shared_ptr<void> counted = {};
};
using KeptPtr = std::shared_ptr<KeptDrawing>;

// All drawings of a renderer share a limited amount of memory. Every pass draws the same layers in the same
// order, so what was used longest ago is exactly what is needed next. That's why only drawings that a whole
// pass didn't use are dropped from the oldest on. Drawings that don't fit are drawn again in every pass, and
// never replace others.
class KeptDrawings {
  public:
    // Call this before all layers are drawn once more.
    void begin_pass();
    KeptPtr keep(StageGpu& gpu, DrawnLayer drawn);
    // Returns null if there is no drawing, or if it is gone.
    const DrawnLayer* use(const KeptPtr& kept);

  private:
    void make_room(const GpuPool& pool);
    std::pair<int, int64_t> turn_to_go(const KeptPtr& kept) const;

    std::vector<std::weak_ptr<KeptDrawing>> all_;
    size_t purge_at_ = 1024;
    uint64_t uses_ = 0;
    uint64_t this_pass_ = 0, last_pass_ = 0;  // the number of uses before them
};

}  // namespace stage
