/*
 * Picks passes and taps for a long smear and the rectangles to cover. straight_ways leaves the
 * cutting to cut_to_reach, and both fall back to all of the area when a rectangle can't be formed.
 */
#include "stage-fx/effects/taps.h"

#include <algorithm>
#include <cmath>

namespace stage {

int TapChain::samples() const {
    int product = 1;
    for (int i = 0; i < passes; ++i) product *= taps;
    return std::max(product, 2);
}

TapChain chain_taps(double samples, int max_passes) {
    const int wanted = int(std::clamp(samples, 2.0, std::pow(8, max_passes)));
    if (wanted <= 32) return {1, wanted};
    TapChain chain{2, 8};
    while (chain.samples() < wanted) ++chain.passes;
    // 100 samples need 3 passes, as 8 × 8 is only 64. Taps then rise from 2 to 5, since 4³ is 64
    // and 5³ is 125.
    for (chain.taps = 2; chain.samples() < wanted;) ++chain.taps;
    return chain;
}

PixelRect cut_to_reach(const PixelRect& next, double x, double y, const PixelRect& all) {
    const auto grown = grow(next, x, y, "");
    const PixelRect cut = grown ? irect_intersection(*grown, all) : all;
    return cut.empty() ? PixelRect{next.x, next.y, 1, 1} : cut;
}

PixelRect straight_ways(const PixelRect& picture, const PixelRect& seen, double x, double y,
                        const PixelRect& all) {
    const auto both = irect_union(picture, seen);
    return both ? cut_to_reach(*both, x, y, all) : all;
}

}  // namespace stage
