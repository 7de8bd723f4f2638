// Running one effect of a layer.
#pragma once

#include "stage-core/value/key.h"
#include "stage-fx/runtime.h"

namespace stage {

struct NamedTexture {
    std::string name;
    EffectTexture texture;
};

// What an effect may read besides its input.
struct EffectInputs {
    std::vector<NamedTexture> pictures = {};
    std::optional<EffectTexture> backdrop = {};  // the picture behind the layer
};

struct EffectNodeDef {
    std::string node;  // names the effect in errors
    std::string kind;  // of the catalogue, a material, or "shader:{id}" for a registered one
    const PropMap& props;
};

// The picture behind the layer is blurred before the effect sees it.
struct Frost {
    PixelRect region;
    double size;  // of a Gaussian, in texels
};

// An effect whose values are checked and whose result has its place. It can be run once its inputs are there.
struct PlannedEffect {
    std::string node;
    const BuiltinEffect* builtin = nullptr;
    std::shared_ptr<const CustomEffect> custom = {};  // instead of a builtin one
    EffectTexture input;
    EffectContext context;
    EffectParams params;
    EffectPlan plan;  // backdrop: the part of the picture behind the layer that must be supplied
    std::optional<Frost> frost = {};
    bool whole = true;  // context.region leaves nothing of the output out
};

// `grid`: see EffectParams.
Result<PlannedEffect, EffectError> plan_effect(EffectRuntime& runtime, const EffectTexture& input,
                                               const EffectNodeDef& def, const EffectContext& context,
                                               const std::optional<Affine>& grid = {});
// The same without a device, for an effect of the catalogue on a picture that lies there. None where it can't
// be known.
std::optional<EffectPlan> foresee_effect(const EffectNodeDef& def, const PixelRect& input);
Result<EffectTexture, EffectError> run_planned_effect(EffectRuntime& runtime, const PlannedEffect& effect,
                                                      const EffectInputs& inputs);

// All of it at once.
Result<EffectTexture, EffectError> run_effect_plan(EffectRuntime& runtime, const EffectTexture& input,
                                                   const EffectNodeDef& def, const EffectInputs& inputs,
                                                   const EffectContext& context,
                                                   const std::optional<Affine>& grid = {});

// The values of an effect's parameters, taken from a layer's part: numbers are clamped, texts must be
// choices.
Result<EffectParams, EffectError> evaluate_effect_params(const EffectDef& def, std::string_view node,
                                                         const PropMap& props);

// A lost device, "texels_per_pixel은 …", "시각이 …"
Result<void, EffectError> check_effect_run(const EffectRuntime& runtime, const EffectContext& context);

}  // namespace stage
