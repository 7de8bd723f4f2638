// Keeps the last picture of a canvas with glass or similar effects. It can't be divided into tiles, because
// what it shows depends on what lies behind.
#pragma once

#include "design/preview/tiles.h"

namespace app::preview {

class Composite {
  public:
    // Reuses the last picture if the view moved by whole pixels, and draws only what is new.
    Drawn<Pixels> draw(DrawingTools& tools, const CanvasPicture& picture);

    // Notes what changed since the last picture.
    void invalidate(const Changed& changed);
    void clear() { last_ = {}, changed_.clear(); }

    uint64_t bytes() const { return last_ ? last_->byte_count() : 0; }
    size_t reused = 0, redrawn = 0;  // in the last frame: reused is 1 or 0, redrawn counts pieces

  private:
    std::optional<std::vector<stage::PixelRect>> find_pieces(const CanvasPicture& picture) const;

    std::optional<Pixels> last_;
    Affine view_;
    std::vector<Box> changed_;
};

}  // namespace app::preview
