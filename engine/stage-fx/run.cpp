/*
 * Takes an effect from its definition to a drawn texture. plan_effect finds the implementation,
 * evaluates the parameters and settles the output rectangle; run_planned_effect then collects the
 * given textures, prepares the backdrop, records the passes and draws them. A PlannedEffect
 * carries the results of the first step to the second. foresee_effect plans built-in effects from
 * their definition and a rectangle alone, without a runtime. The first failure ends the work and
 * is returned as an EffectError.
 */
#include "stage-fx/run.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "stage-fx/shared/blur.h"
#include "stage-fx/shared/materials.h"

namespace stage {
namespace {

constexpr std::string_view custom_prefix = "shader:";

// Patterns can't follow a picture that has become flat or too large: there would be gaps between their cells.
Result<void, EffectError> check_grid(const Affine& m) {
    // This is the greatest factor by which the transform stretches any direction, its largest
    // singular value. Scaling by 0.5 and 0.25 gives (0.75 + 0.25) / 2 = 0.5, and a pure rotation
    // gives 1, which the limit allows despite rounding.
    const double largest = (std::hypot(m.a + m.d, m.b - m.c) + std::hypot(m.a - m.d, m.b + m.c)) / 2;
    if (is_finite(m) && std::abs(m.determinant()) >= 1e-8 && largest <= 1.000001) return {};
    return fail(EffectError::Invalid{"입자 격자 변환 오류"});
}

// Returns the overlap of both. Without one, only the size is 0, since effects still need a position.
PixelRect cut(const PixelRect& rect, const PixelRect& region) {
    const int32_t x = std::max(rect.x, region.x), y = std::max(rect.y, region.y);
    // The sizes are signed, since a gap makes them negative: columns 0 to 10 and a region from 20
    // give 10 - 20 = -10, which becomes 0 below instead of wrapping around.
    const int64_t width = std::min(rect.right(), region.right()) - x;
    const int64_t height = std::min(rect.bottom(), region.bottom()) - y;
    return {x, y, uint32_t(std::max<int64_t>(width, 0)), uint32_t(std::max<int64_t>(height, 0))};
}

Result<EffectPlan, EffectError> plan_effect_output(PlannedEffect& effect, uint32_t max_side) {
    const PixelRect input = effect.input.rect();
    EffectPlan plan = TRY(effect.builtin ? effect.builtin->plan(effect.params, input, effect.context)
                                         : plan_custom_effect(*effect.custom, input, effect.context));
    // The input itself will be the result, so neither the region nor the size limit applies.
    if (plan.pass_through) return plan;
    if (effect.context.region) {
        const PixelRect all = plan.output;
        plan.output = cut(all, *effect.context.region);
        effect.whole = plan.output == all;
    }
    // Nothing will be drawn, so run_planned_effect mustn't fail for want of a backdrop.
    if (plan.output.empty()) plan.backdrop.reset();
    // Checked after the cut, so a result that is too large as a whole can still be drawn in parts.
    if (std::max(plan.output.width, plan.output.height) > max_side)
        return fail(EffectError::TooLarge{plan.output.width, plan.output.height, max_side});
    return plan;
}

Result<PropValue, EffectError> evaluate_value(const PropDef& def, std::string_view node,
                                              const PropValue& given) {
    // A finite value of the right kind is clamped to the range instead of being refused. Otherwise
    // check_prop_value finds the reason; the last error is for a value that it accepts all the
    // same.
    if (value_kind(given) == def.kind && prop_value_is_finite(given))
        return clamp_prop_value_to_def(given, def.range);
    if (auto checked = check_prop_value(def, given); !checked)
        return fail(EffectError::Prop{std::string(node), checked.error()});
    return fail(EffectError::Invalid{fill("{}: 값을 읽지 못했다", def.name)});
}

Result<void, EffectError> check_choice(const PropDef& def, std::string_view node, const PropValue& value) {
    if (def.choices.empty()) return {};
    const std::string* text = std::get_if<std::string>(&value);
    if (!text) return fail(EffectError::Invalid{fill("{}: 선택지 속성은 글 값이다", def.name)});
    if (std::ranges::find(def.choices, *text) != def.choices.end()) return {};
    return fail(EffectError::BadChoice{
        std::string(node), std::string(def.name), *text, {def.choices.begin(), def.choices.end()}});
}

// Finds what implements the kind: a function of the catalogue or a shader.
Result<void, EffectError> resolve_kind(EffectRuntime& runtime, const EffectNodeDef& def,
                                       PlannedEffect& effect) {
    // Built-in functions come first, then materials, then shaders by name: shader:glow looks up
    // glow. After success builtin or custom is set, which plan_effect_output and record_passes
    // rely on.
    effect.builtin = find_builtin_effect(def.kind);
    if (effect.builtin) return {};
    const auto materials = material_defs();
    const auto material = std::ranges::find(materials, def.kind, &EffectDef::kind);
    if (material != materials.end())
        effect.custom = TRY(register_material(runtime, *material, def.props));
    else if (def.kind.starts_with(custom_prefix))
        effect.custom = find_custom_effect(runtime, std::string_view(def.kind).substr(custom_prefix.size()));
    if (!effect.custom) return fail(EffectError::UnknownKind{def.node, def.kind});
    return {};
}

// Frosted glass blurs the picture behind it, so it needs more of that picture.
Result<void, EffectError> add_frost(PlannedEffect& effect) {
    const double frost = effect.params.number("frost") * effect.context.scale;
    if (effect.custom->manifest.id != "liquid_glass" || !(frost > 0) || !effect.plan.backdrop) return {};
    // The area to blur is kept before the backdrop grows. A frost of 9 texels gives a blur size of
    // 3 and a reach of 9, so the blur can read three times its size past that area.
    effect.frost = Frost{*effect.plan.backdrop, frost / 3};
    const double reach = std::ceil(frost);
    effect.plan.backdrop = TRY(grow(*effect.plan.backdrop, reach, reach, "뒤 그림 사각형이 너무 크다"));
    return {};
}

// Collects the pictures of a run, in the order in which its passes know them.
struct GivenTextures {
    std::vector<EffectTexture> textures;

    PassImage add(const EffectTexture& texture) {
        textures.push_back(texture);
        return {uint32_t(textures.size()) - 1, texture.rect()};
    }
};

// Another picture of the layer's graph may replace the backdrop. Beyond its border there must be nothing,
// since effects would repeat its edge.
Result<PassImage, EffectError> cover_with_nothing(PassContext& run, const PassImage& backdrop,
                                                  const PixelRect& needed) {
    const auto all = irect_union(backdrop.rect, needed);
    if (!all || std::max(all->width, all->height) > run.max_side) return backdrop;
    return pad_region(run, backdrop, *all, EdgeRule::Transparent);
}

Result<PassImage, EffectError> record_passes(PassContext& run, const PassImage& input,
                                             const PlannedEffect& effect) {
    const PixelRect& output = effect.plan.output;
    // A texture can't have a size of 0, so an empty result becomes a single texel at the planned
    // position, with nothing drawn into it.
    if (output.empty()) return record_effect_draws(run, {output.x, output.y, 1, 1}, {});
    const PassImage result =
        TRY(effect.builtin ? effect.builtin->record(run, input, effect.params, effect.plan)
                           : record_custom_passes(*effect.custom, run, input, effect.params, effect.plan));
    // The plan is known before anything is drawn, so an effect must keep to its rectangle.
    if (result.rect == output) return result;
    return fail(
        EffectError::Invalid{fill("{}: 효과가 계획과 다른 사각형을 냈다({} ≠ {})", effect.params.def->kind,
                                  debug_pixel_rect(result.rect), debug_pixel_rect(output))});
}

}  // namespace

Result<void, EffectError> check_effect_run(const EffectRuntime& runtime, const EffectContext& context) {
    if (auto loss = gpu_loss(*runtime.gpu)) return fail(EffectError::Gpu{*loss});
    if (!(std::isfinite(context.scale) && context.scale > 0))
        return fail(
            EffectError::Invalid{fill("texels_per_pixel은 0보다 큰 유한한 수여야 한다: {}", context.scale)});
    if (!std::isfinite(context.time)) return fail(EffectError::Invalid{"시각이 유한하지 않다"});
    return {};
}

Result<EffectParams, EffectError> evaluate_effect_params(const EffectDef& def, std::string_view node,
                                                         const PropMap& props) {
    // The values have the same order as def.props, one for each. Given properties that the
    // definition doesn't have are ignored.
    EffectParams params{.def = &def};
    params.values.reserve(def.props.size());
    for (const PropDef& prop : def.props) {
        const PropValue* given = props.get(prop.name);
        params.values.push_back(given ? TRY(evaluate_value(prop, node, *given)) : prop.default_value);
        TRY(check_choice(prop, node, params.values.back()));
    }
    return params;
}

Result<PlannedEffect, EffectError> plan_effect(EffectRuntime& runtime, const EffectTexture& input,
                                               const EffectNodeDef& def, const EffectContext& context,
                                               const std::optional<Affine>& grid) {
    if (grid) TRY(check_grid(*grid));
    TRY(check_effect_run(runtime, context));
    TRY(check_effect_texture(input, "입력"));

    // The steps below depend on one another: the kind decides which table evaluates the
    // properties, the plan needs the parameters, and the frost needs the plan's backdrop.
    PlannedEffect effect{.node = def.node, .input = input, .context = context, .params = {}, .plan = {}};
    TRY(resolve_kind(runtime, def, effect));
    // Each built-in kind needs a definition in the catalogue, as the result is dereferenced
    // without a check.
    const EffectDef& table = effect.custom ? effect.custom->def : *find_effect_def(def.kind);
    effect.params = TRY(evaluate_effect_params(table, def.node, def.props));
    effect.params.grid = grid;
    effect.params.gamma = input.picture.representation() == PixelRepresentation::SrgbPremul16F;
    effect.plan = TRY(plan_effect_output(effect, runtime.gpu->limits.maxTextureDimension2D));
    if (effect.custom) TRY(add_frost(effect));
    return effect;
}

std::optional<EffectPlan> foresee_effect(const EffectNodeDef& def, const PixelRect& input) {
    const BuiltinEffect* builtin = find_builtin_effect(def.kind);
    if (!builtin) return std::nullopt;
    const auto params = evaluate_effect_params(*find_effect_def(def.kind), def.node, def.props);
    if (!params) return std::nullopt;
    // Calls the function directly with a default context, so no region cuts the output and no size
    // limit applies.
    auto plan = builtin->plan(*params, input, {});
    if (!plan) return std::nullopt;
    // An effect that changes nothing needs no texels around its output, though its plan may say
    // so: texture with radius 0 reports 1.
    if (plan->pass_through) plan->reads = 0;
    return *std::move(plan);
}

Result<EffectTexture, EffectError> run_planned_effect(EffectRuntime& runtime, const PlannedEffect& effect,
                                                      const EffectInputs& inputs) {
    if (effect.plan.pass_through) return effect.input;
    if (effect.plan.backdrop && !inputs.backdrop)
        return fail(EffectError::MissingInput{effect.node, "backdrop"});

    PassContext run{.context = effect.context,
                    .node = effect.node,
                    .max_side = runtime.gpu->limits.maxTextureDimension2D};
    // The input is number 0, the backdrop follows if there is one, then the other pictures.
    GivenTextures given;
    const PassImage input = given.add(effect.input);
    if (inputs.backdrop) {
        TRY(check_effect_texture(*inputs.backdrop, "뒤 그림"));
        run.backdrop = given.add(*inputs.backdrop);
    }
    for (const auto& [name, texture] : inputs.pictures) {
        TRY(check_effect_texture(texture, "다른 레이어 그림"));
        run.pictures.push_back({name, given.add(texture)});
    }
    // Numbers below this belong to given textures. It is set before padding and frost, which can
    // already record passes.
    run.given = uint32_t(given.textures.size());
    if (run.backdrop && effect.plan.backdrop)
        run.backdrop = TRY(cover_with_nothing(run, *run.backdrop, *effect.plan.backdrop));
    // Frost exists only with a planned backdrop, and a missing one was refused above, so
    // run.backdrop is set. The blur brings it from the grown area back to the one that the effect
    // planned at first.
    if (effect.frost)
        run.backdrop = TRY(blur_region(run, *run.backdrop, effect.frost->region, BlurKernel::Gaussian,
                                       EdgeRule::Clamp, effect.frost->size, effect.frost->size));

    const PassImage result = TRY(record_passes(run, input, effect));
    return draw_passes(runtime, run, given.textures, result);
}

Result<EffectTexture, EffectError> run_effect_plan(EffectRuntime& runtime, const EffectTexture& input,
                                                   const EffectNodeDef& def, const EffectInputs& inputs,
                                                   const EffectContext& context,
                                                   const std::optional<Affine>& grid) {
    return run_planned_effect(runtime, TRY(plan_effect(runtime, input, def, context, grid)), inputs);
}

}  // namespace stage
