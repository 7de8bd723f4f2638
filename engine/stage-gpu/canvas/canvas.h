// Draws layers from bottom to top onto a new picture. All canvases are made here.
#pragma once

#include "curve/affine.h"
#include "stage-core/names.h"
#include "stage-core/value/value.h"
#include "stage-gpu/canvas/compositor.h"

namespace stage {

struct CanvasLayer {
    Affine transform{};  // from layer pixels to canvas pixels
    uint32_t width = 0, height = 0;
    Picture picture{};
    float opacity = 1;
    BlendMode blend = BlendMode::Normal;
};

struct BlendContext {
    uint64_t frame = 0;  // when the sample was taken
    uint32_t seed = 0;
    float strength = 0;     // additive, only for Normal
    bool preserve = false;  // the result keeps the backdrop's alpha
};

struct CanvasSettings {
    uint32_t width = 0, height = 0;
    uint16_t x = 0,
             y = 0;     // of the corner, if this is part of a larger canvas; noise is counted from there
    Rgba background{};  // sRGB, straight alpha
    Picture base{};     // in the working space and as large as the canvas; replaces the background
    bool final_quality = true;  // exports take more samples of scaled layers than previews do
    BlendContext blend{};
};

Result<Picture, GpuResourceError> composite_layer_onto_canvas(const Compositor& compositor,
                                                              const CanvasSettings& settings,
                                                              std::span<const CanvasLayer> layers);

}  // namespace stage
