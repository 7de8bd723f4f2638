// Everything that a draw list must keep to. The whole list is checked before anything is drawn.
#pragma once

#include "stage-paint/fonts/font_cache.h"

namespace stage {

// Pictures that were found premultiplied, by the object that holds their pixels.
class CheckedPictures {
  public:
    void drop_unused();
    bool check(const SharedBytes& pixels);

  private:
    std::vector<std::weak_ptr<const std::vector<uint8_t>>> known_;
};

// Gives the first fault.
Result<void, PaintError> check_draw_list(const DrawList& list, FontCache& fonts, CheckedPictures& pictures);

// Two or more, in ascending order within 0 to 1, and all their numbers finite.
Result<void, PaintError> check_gradient_stops(const std::vector<PaintStop>& stops);

}  // namespace stage
