/*
 * Joins the separate effect tables into one list and answers lookups from it. The catalogue's
 * effects come first, sorted by kind, and the materials follow, with a stored count marking the
 * border between them. The public functions return the whole list, either side of the border, or a
 * single effect, all without copying. The list is built once on first use and never changed, so
 * these spans and pointers stay valid. Blend names have their own lookup, which turns a name into
 * its position.
 */
#include "stage-kinds/effects.h"

#include <algorithm>

#include "stage-kinds/effects/tables.h"

namespace stage {
namespace {

// A single vector holds both groups so that each of them, and the two together, can be returned as
// one contiguous span.
struct Effects {
    std::vector<EffectDef> all;
    // Also the index of the first material, so the catalogue is [0, catalogue) and the materials
    // are the rest.
    size_t catalogue = 0;  // the first so many belong to the catalogue
};

// The lambda lets the list be filled and sorted while it is still mutable and then kept as a
// constant. Nothing may be added later, since a reallocation would invalidate the spans already
// handed out.
const Effects& effects() {
    static const Effects effects = [] {
        Effects made;
        std::vector<EffectDef>& all = made.all;
        // The order of the three tables doesn't matter, because the sort below mixes them:
        // backdrop_blur from the picture table ends up before bilateral_blur from the blur table.
        for (const auto& part : {blur_effects(), light_effects(), picture_effects()})
            all.insert(all.end(), part.begin(), part.end());
        // Sorting and counting must both happen before the materials are appended. Otherwise the
        // materials would be sorted in among the catalogue's effects and the count would include
        // them.
        std::ranges::sort(all, {}, &EffectDef::kind);
        made.catalogue = all.size();
        const std::vector<EffectDef> materials = material_effects();
        // Materials keep the order of their own table, where liquid_gradient stands before
        // liquid_glass, so the list as a whole isn't sorted.
        all.insert(all.end(), materials.begin(), materials.end());
        return made;
    }();
    return effects;
}

}  // namespace

const std::span<const std::string_view> design_blend_names = rows::design_blends;

// The result alone doesn't tell an unknown name from the first one in the list, so a caller that
// needs the difference must check the name itself.
uint32_t design_blend_index(std::string_view name) {
    const auto at = std::ranges::find(design_blend_names, name);
    return at == design_blend_names.end() ? 0 : uint32_t(at - design_blend_names.begin());
}

std::span<const EffectDef> all_effect_defs() {
    return effects().all;
}
std::span<const EffectDef> catalogue_effect_defs() {
    // This and material_defs cut at the same index, so together they cover the list without gap or
    // overlap.
    return all_effect_defs().first(effects().catalogue);
}
std::span<const EffectDef> material_defs() {
    return all_effect_defs().subspan(effects().catalogue);
}

// Searches one by one through both groups. A binary search over the whole list would be wrong,
// since only the catalogue's part is sorted. If a kind appeared twice, the first would be found,
// so the catalogue goes before the materials. Returns null for an unknown kind.
const EffectDef* find_effect_def(std::string_view kind) {
    const auto effects = all_effect_defs();
    const auto at = std::ranges::find(effects, kind, &EffectDef::kind);
    return at == effects.end() ? nullptr : &*at;
}

}  // namespace stage
