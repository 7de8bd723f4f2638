// An effect turns its parameters and the place of a picture into a list of GPU passes. Everything here is
// plain data: what an effect does can be tested without a GPU, and `run.h` carries it out.
//
// All rectangles lie on the layer's grid: one texel of a working texture each, in which a document pixel
// measures EffectContext::scale. Pictures are premultiplied linear light in half floats.
#pragma once

#include <cstring>

#include "curve/affine.h"
#include "stage-core/pixels.h"
#include "stage-fx/error.h"
#include "stage-fx/loops/loops.h"
#include "stage-fx/loops/params.h"
#include "stage-kinds/effects.h"

namespace stage {

// The frame that is drawn.
struct EffectContext {
    uint64_t frame = 0;
    double time = 0;  // seconds
    float scale = 1;  // texels per document pixel: every length in pixels is multiplied by it
    std::optional<PixelRect> region = {};  // the part that will be seen; none: all of it
    bool may_wait = false;  // loops may draw the picture when somebody needs it, on that thread
};

// The parameters of one effect at one time, checked and clamped.
struct EffectParams {
    const EffectDef* def = nullptr;
    std::vector<PropValue> values = {};  // one for each of def->props
    // The transform that the picture has already been through, in document pixels: patterns follow it.
    std::optional<Affine> grid = {};
    // The pictures hold sRGB-encoded values instead of linear light.
    bool gamma = false;

    // 0, false, transparent black or "" where there is no such value.
    double number(std::string_view name) const;
    bool flag(std::string_view name) const;
    Rgba color(std::string_view name) const;
    std::string_view text(std::string_view name) const;
};

struct EffectPlan {
    PixelRect output;
    bool pass_through = false;               // these settings leave the picture as it is: nothing to do
    std::optional<PixelRect> backdrop = {};  // of the picture behind the layer that the effect reads
    // How many texels around its output the effect reads of its input: cut off there, the input gives the
    // same, and a transparent one gives nothing. None: all of it counts, like its corner or its size.
    std::optional<double> reads = {};
};

// A picture during recording. Passes make new ones and never change one. Its place may be moved freely: that
// only tells the next pass where to find it.
struct PassImage {
    uint32_t id = 0;
    PixelRect rect;
};

constexpr size_t max_pass_inputs = 4;

// One draw over a whole new picture.
struct PassSpec {
    std::string_view shader;  // compiled once under this name
    std::string_view source;  // WGSL without the common functions; must outlive the run
    std::string_view entry;
    std::vector<PassImage> inputs;
    std::vector<std::byte> params = {};   // see `pack`
    std::vector<float> weights = {};      // the array W
    PassLoop PassLoops::*loop = nullptr;  // that draws the same on the processor
};

// A draw of which only a part is wanted.
struct PassDraw {
    PassSpec spec;
    PixelRect area;
};

struct RecordedPass {
    PixelRect target;             // transparent where nothing is drawn
    std::vector<PassDraw> draws;  // one over the other
    // With groups, the one draw is a compute shader that writes every texel of `out`.
    uint32_t groups_x = 0, groups_y = 0;
};

// A picture that the layer's effect graph names, like "source".
struct NamedImage {
    std::string name;
    PassImage image;
};

// What an effect records into, and what it may read besides its input.
struct PassContext {
    EffectContext context;
    std::string node;  // names the effect in errors
    uint32_t max_side = 8192;
    std::optional<PassImage> backdrop = {};
    std::vector<NamedImage> pictures = {};

    uint32_t given = 1;  // pictures that exist before the first pass: 0 is the effect's input
    std::vector<RecordedPass> passes = {};

    const PassImage* picture(std::string_view name) const;
};

// Gives the picture that the pass draws, which covers `target`.
Result<PassImage, EffectError> record_effect_pass(PassContext& run, const PixelRect& target, PassSpec spec);
// The same for several draws into one picture; without any it is transparent.
Result<PassImage, EffectError> record_effect_draws(PassContext& run, const PixelRect& target,
                                                   std::vector<PassDraw> draws);
// The same by a compute shader, which can reuse for a texel what it has read for the last one.
Result<PassImage, EffectError> record_compute_pass(PassContext& run, const PixelRect& target, PassSpec spec,
                                                   uint32_t groups_x, uint32_t groups_y);

// An effect of the catalogue. Its parameters, presets and neutral settings are the EffectDef of that kind.
struct BuiltinEffect {
    std::string_view kind;
    Result<EffectPlan, EffectError> (*plan)(const EffectParams& params, const PixelRect& input,
                                            const EffectContext& context);
    // Called when the plan has something to do. The result must cover plan.output.
    Result<PassImage, EffectError> (*record)(PassContext& run, const PassImage& input,
                                             const EffectParams& params, const EffectPlan& plan);
};
const BuiltinEffect* find_builtin_effect(std::string_view kind);

// Parameter blocks are structs with the members of the shader's `struct Params` in the same order.
template <class Block>
std::vector<std::byte> pack(const Block& block) {
    std::vector<std::byte> bytes(sizeof(Block));
    std::memcpy(bytes.data(), &block, sizeof(Block));
    return bytes;
}

// A colour parameter with straight alpha, as the pictures hold colours: in linear light, unless `gamma`.
Vec4 color_param_linear(const EffectParams& params, std::string_view name);

constexpr double radians_per_degree = 0.017453292519943295;

// The rectangle with that many texels more on each side, or the error `message` where they can't be counted.
Result<PixelRect, EffectError> grow(const PixelRect& rect, double x, double y, std::string_view message);

}  // namespace stage
