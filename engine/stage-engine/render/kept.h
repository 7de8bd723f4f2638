// What a renderer keeps from frame to frame, so that only what changed is drawn again.
#pragma once

#include "curve/affine.h"
#include "stage-core/pixels.h"
#include "stage-gpu/picture.h"

namespace stage {

struct DrawnLayer {
    Picture picture{};  // none: there is nothing to see
    // Where its upper left corner lies: in the content, or on the canvas with all transforms done.
    int32_t x = 0, y = 0;
    bool on_canvas = false;
    // The part of the layer's grid that it was drawn for; none: all of it. See regions.h.
    std::optional<PixelRect> region = {};
    Point texel{1, 1};  // its size in the layer's pixels: drafts have larger ones
};

// Whoever wants a drawing again holds one of these. It can be gone by then.
struct KeptDrawing {
    DrawnLayer drawn;
    bool gone = false;
    uint64_t used = 0;
    std::shared_ptr<void> counted = {};
};
using KeptPtr = std::shared_ptr<KeptDrawing>;

// All drawings of a renderer share one budget. One pass after the other draws the same layers in the same
// order, so what was used the longest time ago is just what is needed next: only drawings that a whole pass
// could do without go in that order. What doesn't fit is drawn again in each pass, and drives out nothing
// else.
class KeptDrawings {
  public:
    // All layers are about to be drawn once more.
    void begin_pass();
    KeptPtr keep(StageGpu& gpu, DrawnLayer drawn);
    // Null when there is none, or when it is gone.
    const DrawnLayer* use(const KeptPtr& kept);

  private:
    void make_room(const GpuPool& pool);
    std::pair<int, int64_t> turn_to_go(const KeptPtr& kept) const;

    std::vector<std::weak_ptr<KeptDrawing>> all_;
    size_t purge_at_ = 1024;
    uint64_t uses_ = 0;
    uint64_t this_pass_ = 0, last_pass_ = 0;  // the uses before them
};

}  // namespace stage
