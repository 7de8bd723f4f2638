/*
 * Checks the scaling of areas to views of equal and double size, the tolerance of one pixel at the
 * edges, and the refusal of areas beyond the limits.
 */
#include "platform/preview_area.h"

#include <gtest/gtest.h>

#include <limits>

namespace app {
namespace {

TEST(PreviewArea, FitsThePageToItsView) {
    const auto fit = [](PreviewArea area, double width, double height) {
        return fit_preview_area(area, width, height).value_or(PreviewPlace{});
    };
    EXPECT_EQ(fit({10, 20, 100, 50, 800, 600}, 800, 600), (PreviewPlace{10, 20, 100, 50}));
    EXPECT_EQ(fit({10, 20, 100, 50, 800, 600}, 1600, 1200), (PreviewPlace{20, 40, 200, 100}));
    // Both edges use up the slack: x is -1, and the right edge is -1 + 802 = 801, one beyond 800.
    EXPECT_EQ(fit({-1, 0, 802, 600, 800, 600}, 800, 600), (PreviewPlace{-1, 0, 802, 600}));
    constexpr double none = std::numeric_limits<double>::quiet_NaN();
    const PreviewArea refused[] = {{-1.5, 0, 10, 10, 800, 600},
                                   {0, 0, 0.5, 10, 800, 600},
                                   {0, 0, 803, 10, 800, 600},
                                   {0, 0, 10, 10, 70000, 600},
                                   {none, 0, 10, 10, 800, 600}};
    for (const PreviewArea& area : refused)
        EXPECT_EQ(fit_preview_area(area, 800, 600).error(), "디자인 표시 영역 오류");
}

}  // namespace
}  // namespace app
