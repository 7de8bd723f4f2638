// The rules for draw lists. The whole list is checked before anything is drawn.
#pragma once

#include "stage-paint/fonts/font_cache.h"

namespace stage {

// Remembers which pictures are known to be premultiplied, by the object that holds their pixels.
class CheckedPictures {
  public:
    void drop_unused();
    bool check(const SharedBytes& pixels);

  private:
    std::vector<std::weak_ptr<const std::vector<uint8_t>>> known_;
};

// Returns the first error.
Result<void, PaintError> check_draw_list(const DrawList& list, FontCache& fonts, CheckedPictures& pictures);

// There must be at least two, in ascending order from 0 to 1, and all their numbers must be finite.
Result<void, PaintError> check_gradient_stops(const std::vector<PaintStop>& stops);

}  // namespace stage
