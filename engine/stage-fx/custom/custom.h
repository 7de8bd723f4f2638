// Effects whose shaders were written by users or agents: a single function that returns the colour of a
// point.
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
    double outset = 0;      // in pixels: how far the result extends beyond the input
    bool reads_backdrop = false;
    bool varies_with_time = false;
    PassLoop PassLoops::*loop = nullptr;  // for the program's own effects, see PassSpec
    bool operator==(const CustomEffectManifest&) const = default;
};

// Shared and never moved, since the views in `def` refer to the manifest.
struct CustomEffect {
    CustomEffectManifest manifest;
    std::string kind;                                    // shader:{id}
    std::vector<std::vector<std::string_view>> choices;  // for each property
    EffectDef def;
    std::string source;  // the code, and everything needed to run it
    mutable uint64_t last_use = 0;
};

// Checks, compiles and registers the effect. It replaces an earlier one with the same ID; if the manifest is
// the same, this costs nothing. The errors are meant for the author.
Result<std::shared_ptr<const CustomEffect>, EffectError> register_custom_effect(
    EffectRuntime& runtime, const CustomEffectManifest& manifest);
std::shared_ptr<const CustomEffect> find_custom_effect(EffectRuntime& runtime, std::string_view id);

Result<EffectPlan, EffectError> plan_custom_effect(const CustomEffect& effect, const PixelRect& input,
                                                   const EffectContext& context);
Result<PassImage, EffectError> record_custom_passes(const CustomEffect& effect, PassContext& run,
                                                    const PassImage& input, const EffectParams& params,
                                                    const EffectPlan& plan);

}  // namespace stage
