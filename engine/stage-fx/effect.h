// An effect turns its parameters and the position of a picture into a list of GPU passes. Everything here is
// plain data, so the work of an effect can be tested without a GPU. `run.h` executes it.
//
// All rectangles are on the layer's grid, where each unit is one texel of a working texture. A document pixel
// is EffectContext::scale texels wide. Pictures use premultiplied linear light in half floats.
#pragma once

#include <cstring>

#include "curve/affine.h"
#include "stage-core/limits.h"
#include "stage-core/pixels.h"
#include "stage-fx/error.h"
#include "stage-fx/loops/loops.h"
#include "stage-fx/loops/params.h"
#include "stage-kinds/effects.h"

namespace stage {

// The frame being drawn.
struct EffectContext {
    uint64_t frame = 0;
    double time = 0;  // seconds
    float scale = 1;  // texels per document pixel; all lengths in pixels are multiplied by it
    std::optional<PixelRect> region = {};  // the part that will be visible; nothing: all of it
    bool may_wait = false;  // loops may wait until somebody needs the picture, and then run in that thread
};

// The parameters of an effect at one moment, checked and clamped.
struct EffectParams {
    const EffectDef* def = nullptr;
    std::vector<PropValue> values = {};  // one for each of def->props
    // The transform that has already been applied to the picture, in document pixels. Patterns follow it.
    std::optional<Affine> grid = {};
    // The pictures have sRGB-encoded values instead of linear light.
    bool gamma = false;

    // These return 0, false, transparent black or "" if there is no such value.
    double number(std::string_view name) const;
    bool flag(std::string_view name) const;
    Rgba color(std::string_view name) const;
    std::string_view text(std::string_view name) const;
};

struct EffectPlan {
    PixelRect output;
    bool pass_through = false;               // nothing changes with these settings, so skip the effect
    std::optional<PixelRect> backdrop = {};  // the part of the picture behind the layer that the effect reads
    // How many texels around its output the effect reads. If the input is cut off there, the result stays the
    // same, and where the input is transparent up to there, so is the result. Nothing if the whole input
    // matters, for example its corner or its size.
    std::optional<double> reads = {};
};

// A picture while recording. Passes make new pictures and never change existing ones. Its position may be
// changed freely, which only tells the next pass where to find it.
struct PassImage {
    uint32_t id = 0;
    PixelRect rect;
};

constexpr size_t max_pass_inputs = 4;

// A draw that covers a whole new picture.
struct PassSpec {
    std::string_view shader;  // compiled once under this name
    std::string_view source;  // WGSL without the common functions; must outlive the run
    std::string_view entry;
    std::vector<PassImage> inputs;
    std::vector<std::byte> params = {};   // see `pack`
    std::vector<float> weights = {};      // the array W
    PassLoop PassLoops::*loop = nullptr;  // draws the same on the processor
};

// A draw of which only a part is needed.
struct PassDraw {
    PassSpec spec;
    PixelRect area;
};

struct RecordedPass {
    PixelRect target;             // transparent where nothing is drawn
    std::vector<PassDraw> draws;  // drawn on top of each other
    // If there are groups, the only draw is a compute shader that writes every texel of `out`.
    uint32_t groups_x = 0, groups_y = 0;
};

// A picture with a name in the layer's effect graph, such as "source".
struct NamedImage {
    std::string name;
    PassImage image;
};

// Where an effect is recorded, and what it may read in addition to its input.
struct PassContext {
    EffectContext context;
    std::string node;  // the effect's name in errors
    uint32_t max_side = max_texture_side;
    std::optional<PassImage> backdrop = {};
    std::vector<NamedImage> pictures = {};

    uint32_t given = 1;  // pictures that exist before the first pass; 0 is the effect's input
    std::vector<RecordedPass> passes = {};

    const PassImage* picture(std::string_view name) const;
};

// Returns the picture that the pass draws, which covers `target`.
Result<PassImage, EffectError> record_effect_pass(PassContext& run, const PixelRect& target, PassSpec spec);
// The same with several draws into one picture. Without any, it is transparent.
Result<PassImage, EffectError> record_effect_draws(PassContext& run, const PixelRect& target,
                                                   std::vector<PassDraw> draws);
// The same with a compute shader, which can reuse what it has read for neighbouring texels.
Result<PassImage, EffectError> record_compute_pass(PassContext& run, const PixelRect& target, PassSpec spec,
                                                   uint32_t groups_x, uint32_t groups_y);

// An effect of the catalogue. Its parameters, presets and neutral settings are in the EffectDef of the same
// kind.
struct BuiltinEffect {
    std::string_view kind;
    Result<EffectPlan, EffectError> (*plan)(const EffectParams& params, const PixelRect& input,
                                            const EffectContext& context);
    // Called if the plan says that there is something to do. The result must cover plan.output.
    Result<PassImage, EffectError> (*record)(PassContext& run, const PassImage& input,
                                             const EffectParams& params, const EffectPlan& plan);
};
const BuiltinEffect* find_builtin_effect(std::string_view kind);

// Parameters are structs with the same members, in the same order, as `struct Params` in the shader.
template <class Block>
std::vector<std::byte> pack(const Block& block) {
    std::vector<std::byte> bytes(sizeof(Block));
    std::memcpy(bytes.data(), &block, sizeof(Block));
    return bytes;
}

// A colour parameter with straight alpha, in the pictures' own space: linear light, unless `gamma` is set.
Vec4 color_param_linear(const EffectParams& params, std::string_view name);

constexpr double radians_per_degree = 0.017453292519943295;

// Extends the rectangle by this many texels on each side. Fails with `message` if that is out of range.
Result<PixelRect, EffectError> grow(const PixelRect& rect, double x, double y, std::string_view message);

}  // namespace stage
