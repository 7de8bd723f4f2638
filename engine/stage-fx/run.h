// Runs a single effect of a layer.
#pragma once

#include "stage-core/value/key.h"
#include "stage-fx/runtime.h"

namespace stage {

struct NamedTexture {
    std::string name;
    EffectTexture texture;
};

// What an effect may read in addition to its input.
struct EffectInputs {
    std::vector<NamedTexture> pictures = {};
    std::optional<EffectTexture> backdrop = {};  // the picture behind the layer
};

struct EffectNodeDef {
    std::string node;  // the effect's name in errors
    std::string kind;  // from the catalogue, a material, or "shader:{id}" for a registered one
    const PropMap& props;
};

// Blurs the picture behind the layer before the effect reads it.
struct Frost {
    PixelRect region;
    double size;  // of a Gaussian, in texels
};

// An effect with checked parameters and a known output area. It can be run as soon as its inputs are
// available.
struct PlannedEffect {
    std::string node;
    const BuiltinEffect* builtin = nullptr;
    std::shared_ptr<const CustomEffect> custom = {};  // set instead of a builtin effect
    EffectTexture input;
    EffectContext context;
    EffectParams params;
    EffectPlan plan;  // `backdrop` is the part of the picture behind the layer that must be provided
    std::optional<Frost> frost = {};
    bool whole = true;  // context.region doesn't cut anything off
};

// For `grid`, see EffectParams.
Result<PlannedEffect, EffectError> plan_effect(EffectRuntime& runtime, const EffectTexture& input,
                                               const EffectNodeDef& def, const EffectContext& context,
                                               const std::optional<Affine>& grid = {});
// The same without a device, for an effect of the catalogue and a picture in this area. Returns nothing if it
// can't be predicted.
std::optional<EffectPlan> foresee_effect(const EffectNodeDef& def, const PixelRect& input);
Result<EffectTexture, EffectError> run_planned_effect(EffectRuntime& runtime, const PlannedEffect& effect,
                                                      const EffectInputs& inputs);

// Plans and runs an effect in one call.
Result<EffectTexture, EffectError> run_effect_plan(EffectRuntime& runtime, const EffectTexture& input,
                                                   const EffectNodeDef& def, const EffectInputs& inputs,
                                                   const EffectContext& context,
                                                   const std::optional<Affine>& grid = {});

// Reads the values of an effect's parameters from a layer's part. Numbers are clamped, and texts must be
// among the choices.
Result<EffectParams, EffectError> evaluate_effect_params(const EffectDef& def, std::string_view node,
                                                         const PropMap& props);

// Reports a lost device, "texels_per_pixel은 …" or "시각이 …".
Result<void, EffectError> check_effect_run(const EffectRuntime& runtime, const EffectContext& context);

}  // namespace stage
