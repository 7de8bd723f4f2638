// Applies the effects of lens, film and shutter to pictures in memory, in loops on the processor. optics.h
// and shutter.h do the same for pictures that may be on a GPU.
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

// The parameters of the shader.
struct FinishParams {
    float glow = 0, lens = 0, fringes = 0, grain = 0;
    struct {
        uint32_t x, y;
    } frame = {};
    uint32_t seed = 0, pad = 0;

    // If false, each pixel changes independently of the others.
    bool looks_around() const { return glow != 0 || lens != 0 || fringes != 0; }
};
FinishParams finish_params(const OpticsSettings& settings, uint64_t frame);

// How the glow is blurred at each size of the picture, with `taps` texels on each side.
struct GlowBlur {
    float sigma, taps;
};
GlowBlur glow_blur(const OpticsSettings& settings, bool final_quality);
// The range below and above the threshold in which the glow sets in gradually.
float glow_knee(float threshold);

// The bright parts of a picture, blurred; each level is half as large as the one before.
struct GlowLevel {
    uint32_t width = 0, height = 0;
    std::vector<uint16_t> texels;
    HalfPixels pixels() const { return {texels.data(), width, height}; }
};

// A picture that is being finished.
struct Finishing {
    HalfPixels picture;
    FinishParams params;
    std::array<GlowLevel, 4> glow = {};  // empty without a glow
};
// The settings must be within their range. If pixels don't depend on each other, the picture may be empty:
// then it can be finished row by row while it is drawn.
Finishing start_finishing(const HalfPixels& picture, const OpticsSettings& settings, uint64_t frame,
                          bool final_quality);
// Writes row y of the finished picture, given the same row of the original. Any thread may call this.
void finish_row(const Finishing& work, const uint16_t* row, uint32_t y, uint16_t* to);

// Averages several pictures. They are passed in row by row, each picture's row after another.
class RowMean {
  public:
    explicit RowMean(uint32_t width);
    void add(const uint16_t* row);
    // Returns the result and starts over.
    void take(uint16_t* to);

  private:
    size_t channels_;
    std::vector<float> sums_;
    uint32_t count_ = 0;
};

}  // namespace stage
