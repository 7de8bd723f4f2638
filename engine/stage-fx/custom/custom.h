// Effects whose shader a user or an agent wrote: one function that gives the colour of a point.
#pragma once

#include "stage-fx/runtime.h"

namespace stage {

struct ManifestProp {
    std::string name;
    ValueKind kind = ValueKind::Number;
    PropUnit unit = PropUnit::None;
    PropValue default_value = 0.0;
    std::optional<PropRange> range = {};
    std::vector<std::string> choices = {};
    bool operator==(const ManifestProp&) const = default;
};

struct CustomEffectManifest {
    std::string id;
    std::vector<ManifestProp> props = {};
    std::string code = {};  // WGSL with `fn effect(p: vec2f) -> vec4f`
    double outset = 0;      // in pixels: how far the result reaches beyond the input
    bool reads_backdrop = false;
    bool varies_with_time = false;
    PassLoop PassLoops::*loop = nullptr;  // of the program's own effects, see PassSpec
    bool operator==(const CustomEffectManifest&) const = default;
};

// Shared, and never moved: the views in `def` refer to the manifest.
struct CustomEffect {
    CustomEffectManifest manifest;
    std::string kind;                                    // shader:{id}
    std::vector<std::vector<std::string_view>> choices;  // of each property
    EffectDef def;
    std::string source;  // the code and what it needs to run
    mutable uint64_t last_use = 0;
};

// Checks, compiles and registers the effect, in place of an earlier one of the same id. An equal manifest
// costs nothing. The errors are for its author.
Result<std::shared_ptr<const CustomEffect>, EffectError> register_custom_effect(
    EffectRuntime& runtime, const CustomEffectManifest& manifest);
std::shared_ptr<const CustomEffect> find_custom_effect(EffectRuntime& runtime, std::string_view id);

Result<EffectPlan, EffectError> plan_custom_effect(const CustomEffect& effect, const PixelRect& input,
                                                   const EffectContext& context);
Result<PassImage, EffectError> record_custom_passes(const CustomEffect& effect, PassContext& run,
                                                    const PassImage& input, const EffectParams& params,
                                                    const EffectPlan& plan);

}  // namespace stage
