/*
 * Checks that an area lies within its page, then scales it from the page's pixels to a view of the
 * given size.
 */
#include "platform/preview_area.h"

#include <algorithm>
#include <cmath>

namespace app {

using namespace stage;

Result<PreviewPlace, std::string> fit_preview_area(const PreviewArea& area, double width, double height) {
    const auto [x, y, w, h, page_width, page_height] = area;
    constexpr double most = 65536, slack = 1;  // pages round their positions
    // A NaN fails this comparison, so it is refused before the later checks and the divisions use
    // it.
    const bool good = std::ranges::all_of(area, [](double v) { return std::abs(v) <= most; }) &&
                      std::min({w, h, page_width, page_height}) >= 1 && std::min(x, y) >= -slack &&
                      x + w <= page_width + slack && y + h <= page_height + slack;
    if (!good) return fail(std::string("디자인 표시 영역 오류"));
    const double across = width / page_width, down = height / page_height;
    return PreviewPlace{x * across, y * down, w * across, h * down};
}

}  // namespace app
