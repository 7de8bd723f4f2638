#include "stage-fx/effects/taps.h"

#include <algorithm>

namespace stage {

int TapChain::samples() const {
    int product = 1;
    for (int i = 0; i < passes; ++i) product *= taps;
    return std::max(product, 2);
}

TapChain chain_taps(double samples) {
    constexpr int most_samples = 4096;
    const int wanted = int(std::clamp(samples, 2.0, double(most_samples)));
    if (wanted <= 32) return {1, wanted};
    TapChain chain{wanted <= 64 ? 2 : wanted <= 512 ? 3 : 4, 2};
    while (chain.samples() < wanted) ++chain.taps;
    return chain;
}

PixelRect cut_to_reach(const PixelRect& next, double x, double y, const PixelRect& all) {
    const auto grown = grow(next, x, y, "");
    const PixelRect cut = grown ? irect_intersection(*grown, all) : all;
    return cut.empty() ? PixelRect{next.x, next.y, 1, 1} : cut;
}

}  // namespace stage
