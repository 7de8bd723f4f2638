/*
 * Finds a built-in effect by its exact kind in a constant table expanded from STAGE_EFFECTS; null
 * if none matches.
 */
#include <algorithm>

#include "stage-fx/effects/effects.h"

namespace stage {

const BuiltinEffect* find_builtin_effect(std::string_view kind) {
#define EFFECT(kind) &kind##_effect,
    static constexpr const BuiltinEffect* catalogue[] = {STAGE_EFFECTS};
#undef EFFECT
    const auto at = std::ranges::find(catalogue, kind, &BuiltinEffect::kind);
    return at == std::end(catalogue) ? nullptr : *at;
}

}  // namespace stage
