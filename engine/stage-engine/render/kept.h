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

// All drawings of a renderer share one budget. Those that nobody has used for the longest time go first.
class KeptDrawings {
  public:
    KeptPtr keep(StageGpu& gpu, DrawnLayer drawn);
    // Null when there is none, or when it is gone.
    const DrawnLayer* use(const KeptPtr& kept);

  private:
    void make_room(const std::atomic<uint64_t>& kept_bytes);

    std::vector<std::weak_ptr<KeptDrawing>> all_;
    size_t purge_at_ = 1024;
    uint64_t uses_ = 0;
};

}  // namespace stage
