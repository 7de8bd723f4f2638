// Long smears as chains of passes with few taps each.
#pragma once

#include "stage-fx/effect.h"

namespace stage {

// Each pass reads the one before it, and its taps lie `taps` times further apart.
struct TapChain {
    int passes = 1;
    int taps = 2;  // of each pass

    int samples() const;  // taps to the power of passes, at least 2
};

// As many samples as are wanted, or as can be had: one pass of up to 32 taps, or several of up to 8.
TapChain chain_taps(double samples, int max_passes = 4);

// What a pass must cover so that the next can read that far around its own rectangle. `all` is as far as the
// picture reaches; outside of it there is nothing to draw, but a pass needs at least one texel.
PixelRect cut_to_reach(const PixelRect& next, double x, double y, const PixelRect& all);

// The part of `all` that counts when a picture spreads in straight lines: what lies between it and the part
// that is seen. Its passes may stray from there by so many texels.
PixelRect straight_ways(const PixelRect& picture, const PixelRect& seen, double x, double y,
                        const PixelRect& all);

}  // namespace stage
