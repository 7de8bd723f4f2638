// What a lens, a film and an open shutter do to plain pictures in memory, as loops. optics.h and shutter.h do
// the same to pictures that may lie on a GPU.
#pragma once

#include <array>
#include <vector>

#include "stage-core/optics.h"

namespace stage {

// Half floats in the order R, G, B, A, premultiplied, in rows without padding.
struct HalfPixels {
    const uint16_t* texels = nullptr;
    uint32_t width = 0, height = 0;
};

// The parameter block of the shader.
struct FinishParams {
    float glow = 0, lens = 0, fringes = 0, grain = 0;
    struct {
        uint32_t x, y;
    } frame = {};
    uint32_t seed = 0, pad = 0;

    // Otherwise each pixel changes by itself.
    bool looks_around() const { return glow != 0 || lens != 0 || fringes != 0; }
};
FinishParams finish_params(const OpticsSettings& settings, uint64_t frame);

// How the glow is spread at each size of the picture: over so many taps on both sides of a texel.
struct GlowBlur {
    float sigma, taps;
};
GlowBlur glow_blur(const OpticsSettings& settings, bool final_quality);
// How far below and above the threshold the glow begins softly.
float glow_knee(float threshold);

// The bright parts of a picture, blurred, each time half as large.
struct GlowLevel {
    uint32_t width = 0, height = 0;
    std::vector<uint16_t> texels;
    HalfPixels pixels() const { return {texels.data(), width, height}; }
};

// A picture that is being finished.
struct Finishing {
    HalfPixels picture;
    FinishParams params;
    std::array<GlowLevel, 4> glow = {};  // if there is any
};
// The settings must be in range. Where they don't look around, the picture needs no texels: it can be
// finished row by row as it is drawn.
Finishing start_finishing(const HalfPixels& picture, const OpticsSettings& settings, uint64_t frame,
                          bool final_quality);
// Row y of the finished picture, from the same row of the given one. Any thread may call it.
void finish_row(const Finishing& work, const uint16_t* row, uint32_t y, uint16_t* to);

// The mean of several pictures, of which somebody hands over the same row one after the other.
class RowMean {
  public:
    explicit RowMean(uint32_t width);
    void add(const uint16_t* row);
    // Begins anew.
    void take(uint16_t* to);

  private:
    size_t channels_;
    std::vector<float> sums_;
    uint32_t count_ = 0;
};

}  // namespace stage
