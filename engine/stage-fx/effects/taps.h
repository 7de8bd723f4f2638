// Computes long smears in several passes with few taps each.
#pragma once

#include "stage-fx/effect.h"

namespace stage {

// Each pass reads the one before it, with its taps `taps` times farther apart.
struct TapChain {
    int passes = 1;
    int taps = 2;  // in each pass

    int samples() const;  // `taps` to the power of `passes`, but at least 2
};

// Provides as many samples as requested, if possible: with one pass of up to 32 taps, or several of up to 8.
TapChain chain_taps(double samples, int max_passes = 4);

// The area that a pass must cover so that the next one can read this far around its own rectangle. There is
// nothing to draw outside `all`, but every pass needs at least one texel.
PixelRect cut_to_reach(const PixelRect& next, double x, double y, const PixelRect& all);

// The part of `all` that matters if a picture spreads in straight lines: the area between the picture and the
// visible part. Passes may deviate by x and y texels.
PixelRect straight_ways(const PixelRect& picture, const PixelRect& seen, double x, double y,
                        const PixelRect& all);

}  // namespace stage
