// Calculates where a page shows the picture of its canvas.
#pragma once

#include <array>
#include <string>

#include "base/result.h"

namespace app {

// Left, top, width and height in the page, followed by the page's width and height, in the page's own pixels.
using PreviewArea = std::array<double, 6>;

struct PreviewPlace {
    double x = 0, y = 0, width = 0, height = 0;
    bool operator==(const PreviewPlace&) const = default;
};
// Converts the area for a view of this size.
stage::Result<PreviewPlace, std::string> fit_preview_area(const PreviewArea& area, double width,
                                                          double height);

}  // namespace app
