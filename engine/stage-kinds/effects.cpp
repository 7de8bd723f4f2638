#include "stage-kinds/effects.h"

#include <algorithm>

#include "stage-kinds/effects/tables.h"

namespace stage {
namespace {

constexpr size_t catalogue_size = 27;

std::vector<EffectDef> list_effects() {
    std::vector<EffectDef> effects;
    for (const auto& part : {blur_effects(), light_effects(), picture_effects()})
        effects.insert(effects.end(), part.begin(), part.end());
    std::ranges::sort(effects, {}, &EffectDef::kind);
    const std::vector<EffectDef> materials = material_effects();
    effects.insert(effects.end(), materials.begin(), materials.end());
    return effects;
}

}  // namespace

const std::span<const std::string_view> design_blend_names = rows::design_blends;

uint32_t design_blend_index(std::string_view name) {
    const auto at = std::ranges::find(design_blend_names, name);
    return at == design_blend_names.end() ? 0 : uint32_t(at - design_blend_names.begin());
}

std::span<const EffectDef> all_effect_defs() {
    static const std::vector<EffectDef> effects = list_effects();
    return effects;
}
std::span<const EffectDef> catalogue_effect_defs() {
    return all_effect_defs().first(catalogue_size);
}
std::span<const EffectDef> material_defs() {
    return all_effect_defs().subspan(catalogue_size);
}

const EffectDef* find_effect_def(std::string_view kind) {
    const auto effects = all_effect_defs();
    const auto at = std::ranges::find(effects, kind, &EffectDef::kind);
    return at == effects.end() ? nullptr : &*at;
}

}  // namespace stage
