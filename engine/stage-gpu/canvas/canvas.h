// Draws layers, bottom to top, onto one new picture of the frame's size: every canvas is made here.
#pragma once

#include "curve/affine.h"
#include "stage-core/names.h"
#include "stage-core/value/value.h"
#include "stage-gpu/canvas/compositor.h"

namespace stage {

struct CanvasLayer {
    Affine transform{};  // layer pixels to canvas pixels
    uint32_t width = 0, height = 0;
    Picture picture{};
    float opacity = 1;
    BlendMode blend = BlendMode::Normal;
};

struct BlendContext {
    uint64_t frame = 0;  // time stamp of the sample
    uint32_t seed = 0;
    float strength = 0;     // additive, with Normal only
    bool preserve = false;  // the result keeps the backdrop's alpha
};

struct CanvasSettings {
    uint32_t width = 0, height = 0;
    uint16_t x = 0,
             y = 0;     // of its corner, where it is a part of a larger canvas: noise is counted from there
    Rgba background{};  // sRGB, straight alpha
    Picture base{};  // in the working space and of the canvas's size; drawn first, in place of the background
    bool final_quality = true;  // exports filter scaled layers with more samples than previews
    BlendContext blend{};
};

Result<Picture, GpuResourceError> composite_layer_onto_canvas(const Compositor& compositor,
                                                              const CanvasSettings& settings,
                                                              std::span<const CanvasLayer> layers);

}  // namespace stage
