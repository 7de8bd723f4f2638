// How the numbers of a table change with a variable font's axes.
#pragma once

#include <span>

#include "stage-paint/font_file.h"

namespace stage {

class VariationStore {
  public:
    VariationStore() = default;
    // `map` leads from the indices that a table uses to the rows of the store; without one they are rows.
    VariationStore(FontTable store, FontTable map, std::span<const int16_t> coords);

    // What is added to the number with that index, in the number's own unit.
    double delta(uint32_t index) const;

  private:
    double region_part(uint32_t region) const;

    FontTable store_, map_;
    std::span<const int16_t> coords_;
};

}  // namespace stage
