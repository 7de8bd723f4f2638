/*
 * Turns a manifest written by an author into a registered effect, and later plans and records its
 * passes. Registration builds the complete record first, then checks it, compiles it where a
 * shader is needed, and only at the end puts it into the runtime, so a refused manifest leaves the
 * earlier effect registered. The runtime holds the shared state: the registered effects by ID, the
 * texts that the compiler refused, and a clock that orders effects by use. Planning and recording
 * only read the finished record.
 */
#include "stage-fx/custom/custom.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "base/match.h"
#include "base/message.h"
#include "stage-core/id.h"
#include "stage-fx/custom/check.h"
#include "stage-fx/custom/wrap.h"

namespace stage {
namespace {

constexpr size_t max_code_bytes = 65536;
constexpr double max_outset = 2048;  // pixels
constexpr size_t max_props = 32;
// Each edit of a shader's text makes a new effect, and only the latest ones stay compiled.
constexpr size_t max_kept_effects = 64;

// The trial compile and the recorded pass must both use this name, and the joined source has to
// define it. The author's own function is called `effect`.
constexpr std::string_view entry_point = "fx_custom";

using Checked = Result<void, std::string>;

Checked check_manifest(const CustomEffectManifest& manifest) {
    if (auto id = check_id(manifest.id); !id) return fail(fill("id: {}", fmt_id_error(id.error())));
    if (manifest.code.size() > max_code_bytes)
        return fail(fill("조각이 {}바이트다. {}바이트까지 받는다", manifest.code.size(), max_code_bytes));
    // Written as a negated range so that NaN, for which both comparisons are false, is refused
    // too.
    if (!(manifest.outset >= 0 && manifest.outset <= max_outset))
        return fail(fill("outset은 0~{}이어야 한다: {}", max_outset, manifest.outset));
    if (manifest.props.size() > max_props) return fail(fill("속성은 {}개까지다", max_props));
    return {};
}

// Text is allowed only as a choice from a fixed list, and a list only for text.
Checked check_prop_kind(const ManifestProp& prop) {
    if (!prop.choices.empty()) {
        if (prop.kind == ValueKind::Text) return {};
        return fail(fill("{}: 선택지는 글 속성에만 쓴다", prop.name));
    }
    if (prop.kind == ValueKind::Text)
        return fail(fill("{}: 글 속성은 선택지(choices)가 있어야 한다", prop.name));
    if (prop.kind == ValueKind::Path || prop.kind == ValueKind::Gradient)
        return fail(fill("{}: 사용자 셰이더는 경로와 그러데이션 속성을 지원하지 않는다", prop.name));
    return {};
}

// The definition borrows from `prop` and `choices` instead of owning them, so both must outlive
// it.
PropDef prop_def(const ManifestProp& prop, std::span<const std::string_view> choices) {
    PropDef def;
    def.name = prop.name;
    def.label = prop.name;
    def.kind = prop.kind;
    def.unit = prop.unit;
    def.default_value = prop.default_value;
    def.range = prop.range;
    def.choices = choices;
    return def;
}

// The definition is checked twice: first without its choices, so that other faults are named
// first, then complete, once the default is known to be in the list.
Checked check_prop(const ManifestProp& prop, const PropDef& def) {
    TRY(check_prop_kind(prop));
    // A default that isn't among the choices has its own message.
    PropDef any = def;
    any.choices = {};
    TRY(check_prop_def(any));
    const std::string* text = std::get_if<std::string>(&prop.default_value);
    if (text && std::ranges::find(prop.choices, *text) == prop.choices.end())
        return fail(fill("{}: 기본값이 선택지에 없다", prop.name));
    return check_prop_def(def);
}

// Makes the record of an effect that hasn't been checked yet.
std::shared_ptr<CustomEffect> make_effect(const CustomEffectManifest& manifest) {
    auto effect = std::make_shared<CustomEffect>();
    effect->manifest = manifest;
    effect->kind = fill("shader:{}", manifest.id);
    // Refers to the copy inside the effect, not to the parameter. Views taken from the parameter
    // would dangle once the caller's manifest is gone.
    const std::vector<ManifestProp>& props = effect->manifest.props;
    // A property without choices gets an empty list, so that the index is the same in both vectors
    // below.
    for (const ManifestProp& prop : props)
        effect->choices.emplace_back(prop.choices.begin(), prop.choices.end());
    effect->def = {.kind = effect->kind,
                   .summary = "AI가 쓴 셰이더",
                   .reads_backdrop = manifest.reads_backdrop,
                   .varies_with_time = manifest.varies_with_time};
    for (size_t i = 0; i < props.size(); ++i)
        effect->def.props.push_back(prop_def(props[i], effect->choices[i]));
    // The code comes first, which keeps the author's line numbers right. The newline keeps a line
    // comment at the end of the code from swallowing the wrapper.
    effect->source = manifest.code + "\n" + build_custom_wrapper(props, manifest.reads_backdrop);
    return effect;
}

Checked check_effect(const CustomEffect& effect) {
    TRY(check_manifest(effect.manifest));
    std::set<std::string> fields;
    for (size_t i = 0; i < effect.def.props.size(); ++i) {
        const ManifestProp& prop = effect.manifest.props[i];
        // Names are compared as they appear in the shader: `mix.amount` and `mix_amount` differ in
        // the manifest but become the same field.
        if (!fields.insert(shader_field(prop.name)).second)
            return fail(fill("{}: 같은 이름의 속성이 두 번 있다", prop.name));
        TRY(check_prop(prop, effect.def.props[i]));
    }
    return check_shader_subset(effect.manifest.code);
}

// If the compiler reports an error, it is the author's.
EffectError shader_fault(const EffectError& error) {
    const auto* gpu = std::get_if<EffectError::Gpu>(&error.what);
    return gpu ? EffectError(EffectError::Shader{gpu->message}) : error;
}

// A refused text is remembered with its fault and answered from there. An edited text under the
// same ID differs in its source and is compiled again.
Result<void, EffectError> compile(EffectRuntime& runtime, const CustomEffect& effect) {
    const auto known = runtime.refused.find(effect.kind);
    if (known != runtime.refused.end() && known->second.source == effect.source)
        return fail(known->second.fault);

    const auto compiled = effect_pipeline(runtime, effect.kind, effect.source, entry_point);
    if (compiled) return {};
    forget_shader_kind(runtime, effect.kind);
    EffectError fault = shader_fault(compiled.error());
    // Only the text itself stays wrong, while memory may be free again.
    const auto* gpu = std::get_if<EffectError::Gpu>(&compiled.error().what);
    if (gpu && gpu->validation) {
        // Emptying the whole map keeps it bounded; the price is one more compilation for each text
        // that was forgotten.
        if (runtime.refused.size() >= max_kept_effects) runtime.refused.clear();
        runtime.refused.insert_or_assign(effect.kind, RefusedShader{effect.source, fault});
    }
    return fail(std::move(fault));
}

// Drops at most one effect, which is enough because a registration adds at most one.
void drop_oldest(EffectRuntime& runtime) {
    if (runtime.custom.size() <= max_kept_effects) return;
    const auto oldest = std::ranges::min_element(
        runtime.custom, {}, [](const auto& registered) { return registered.second->last_use; });
    // Must come before the erase, which invalidates the iterator and may destroy the effect that
    // holds the string.
    forget_shader_kind(runtime, oldest->second->kind);
    runtime.custom.erase(oldest);
}

}  // namespace

std::shared_ptr<const CustomEffect> find_custom_effect(EffectRuntime& runtime, std::string_view id) {
    const auto found = runtime.custom.find(id);
    if (found == runtime.custom.end()) return nullptr;
    // Finding an effect counts as using it, so those that are looked up often outlast idle ones.
    found->second->last_use = ++runtime.clock;
    return found->second;
}

Result<std::shared_ptr<const CustomEffect>, EffectError> register_custom_effect(
    EffectRuntime& runtime, const CustomEffectManifest& manifest) {
    if (auto known = find_custom_effect(runtime, manifest.id); known && known->manifest == manifest)
        return known;

    const std::shared_ptr<CustomEffect> effect = make_effect(manifest);
    // Nothing in the runtime has been replaced up to here, so the earlier effect also keeps its
    // shader if a check fails.
    if (auto checked = check_effect(*effect); !checked) return fail(EffectError::Shader{checked.error()});

    // Effects with their own processor loop are exempt from the cost limits.
    if (runtime.gpu->software && !manifest.loop)
        if (auto cheap = check_software_cost(manifest.code); !cheap)
            return fail(EffectError::Shader{cheap.error()});

    // Old and new text share the kind, so the old shader has to go before the new one is compiled.
    // If that fails, the old effect is still registered, and its passes carry the source needed to
    // compile it again.
    forget_shader_kind(runtime, effect->kind);
    // A shader isn't needed if a loop on the processor draws the effect.
    if (!(runtime.on_cpu && manifest.loop)) TRY(compile(runtime, *effect));
    // Takes the newest time before anything is dropped, so the new effect can't be the oldest one.
    effect->last_use = ++runtime.clock;
    runtime.custom.insert_or_assign(manifest.id, effect);
    drop_oldest(runtime);
    return effect;
}

Result<EffectPlan, EffectError> plan_custom_effect(const CustomEffect& effect, const PixelRect& input,
                                                   const EffectContext& context) {
    // Rounded up to whole pixels, so that the margin is never too narrow: 10 at scale 2 gives 20
    // on each side, and 0.3 gives 1.
    const double outset = std::ceil(effect.manifest.outset * context.scale);
    const PixelRect output = TRY(grow(input, outset, outset, "결과 사각형이 너무 크다"));
    EffectPlan plan{.output = output};
    // The backdrop is needed under the whole result, including the margin, not only under the
    // input.
    if (effect.manifest.reads_backdrop) plan.backdrop = output;
    return plan;
}

Result<PassImage, EffectError> record_custom_passes(const CustomEffect& effect, PassContext& run,
                                                    const PassImage& input, const EffectParams& params,
                                                    const EffectPlan& plan) {
    // The order matters: the effect's own input comes first, the backdrop second.
    std::vector<PassImage> inputs = {input};
    if (effect.manifest.reads_backdrop) {
        if (!run.backdrop) return fail(EffectError::MissingInput{run.node, "backdrop"});
        inputs.push_back(*run.backdrop);
    }
    return record_effect_pass(run, plan.output,
                              {.shader = effect.kind,
                               .source = effect.source,
                               .entry = entry_point,
                               .inputs = std::move(inputs),
                               .params = pack_custom_params(params),
                               .loop = effect.manifest.loop});
}

}  // namespace stage
