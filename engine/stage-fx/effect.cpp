/*
 * Looks up effect parameters by name, and records passes without drawing them. The record
 * functions check a pass first, then add it to the run and return a PassImage, which later passes
 * can name as an input before any texels exist. A refused pass leaves the run's passes as they
 * were.
 */
#include "stage-fx/effect.h"

#include <algorithm>
#include <cmath>

namespace stage {
namespace {

// Null means that there is no such property or that it holds another type. `values` must have an
// entry for each of `props`, in the same order.
template <class T>
const T* find_value(const EffectParams& params, std::string_view name) {
    const auto& props = params.def->props;
    const auto at = std::ranges::find(props, name, &PropDef::name);
    return at == props.end() ? nullptr : std::get_if<T>(&params.values[at - props.begin()]);
}

template <class T>
T value_or_nothing(const EffectParams& params, std::string_view name, T nothing) {
    const T* value = find_value<T>(params, name);
    return value ? *value : nothing;
}

}  // namespace

double EffectParams::number(std::string_view name) const {
    return value_or_nothing(*this, name, 0.0);
}
bool EffectParams::flag(std::string_view name) const {
    return value_or_nothing(*this, name, false);
}
Rgba EffectParams::color(std::string_view name) const {
    return value_or_nothing(*this, name, Rgba{0, 0, 0, 0});
}
std::string_view EffectParams::text(std::string_view name) const {
    const std::string* value = find_value<std::string>(*this, name);
    return value ? std::string_view(*value) : std::string_view();
}

Vec4 color_param_linear(const EffectParams& params, std::string_view name) {
    const Rgba color = params.color(name);
    // With gamma set, colours stay encoded instead of becoming linear light. Alpha is only
    // clamped, never converted.
    const auto linear = [&](float value) {
        const float encoded = std::clamp(value, 0.0f, 1.0f);
        return params.gamma ? encoded : float(srgb_to_linear(encoded));
    };
    return {linear(color.r), linear(color.g), linear(color.b), std::clamp(color.a, 0.0f, 1.0f)};
}

const PassImage* PassContext::picture(std::string_view name) const {
    const auto at = std::ranges::find(pictures, name, &NamedImage::name);
    return at == pictures.end() ? nullptr : &at->image;
}

Result<PassImage, EffectError> record_effect_draws(PassContext& run, const PixelRect& target,
                                                   std::vector<PassDraw> draws) {
    // Drawing copies the inputs into arrays with max_pass_inputs places, so more would write past
    // their end.
    if (std::ranges::any_of(draws, [](const PassDraw& d) { return d.spec.inputs.size() > max_pass_inputs; }))
        return fail(EffectError::Gpu{"입력 텍스처는 4장까지다"});
    if (target.empty() || std::max(target.width, target.height) > run.max_side)
        return fail(EffectError::TooLarge{target.width, target.height, run.max_side});
    run.passes.push_back({target, std::move(draws)});
    // Ids below `given` belong to the pictures that the run starts with: with 2 of them, the first
    // pass makes picture 2.
    return PassImage{run.given + uint32_t(run.passes.size()) - 1, target};
}

Result<PassImage, EffectError> record_effect_pass(PassContext& run, const PixelRect& target, PassSpec spec) {
    return record_effect_draws(run, target, {{std::move(spec), target}});
}

Result<PassImage, EffectError> record_compute_pass(PassContext& run, const PixelRect& target, PassSpec spec,
                                                   uint32_t groups_x, uint32_t groups_y) {
    const PassImage image = TRY(record_effect_pass(run, target, std::move(spec)));
    // When shaders run, a groups_x above 0 is what marks a compute pass; at 0 it would be run as a
    // draw.
    run.passes.back().groups_x = groups_x;
    run.passes.back().groups_y = groups_y;
    return image;
}

Result<PixelRect, EffectError> grow(const PixelRect& rect, double x, double y, std::string_view message) {
    // No rectangle could hold a longer margin, and larger numbers can't be converted to integers.
    constexpr double longest = 4294967296.0;
    // Written as a negation so that NaN, for which both comparisons are false, fails too.
    // Fractions are cut off below: a margin of 2.9 grows the rectangle by 2.
    if (!(x <= longest && y <= longest)) return fail(EffectError::Invalid{std::string(message)});
    const auto grown = irect_outset(rect, int64_t(x), int64_t(y), int64_t(x), int64_t(y));
    if (!grown) return fail(EffectError::Invalid{std::string(message)});
    return *grown;
}

}  // namespace stage
