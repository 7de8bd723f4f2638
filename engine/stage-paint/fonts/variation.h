// How the numbers in a table change with the axes of a variable font.
#pragma once

#include <span>

#include "stage-paint/font_file.h"

namespace stage {

class VariationStore {
  public:
    VariationStore() = default;
    // `map` translates the indices used in a table to rows of the store. Without a map, they are row numbers
    // themselves.
    VariationStore(FontTable store, FontTable map, std::span<const int16_t> coords);

    // What to add to the number with this index, in that number's own unit.
    double delta(uint32_t index) const;

  private:
    double region_part(uint32_t region) const;

    FontTable store_, map_;
    std::span<const int16_t> coords_;
};

}  // namespace stage
