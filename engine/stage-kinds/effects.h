// The effects that a layer can carry: their parameters, presets, and the settings that change nothing.
#pragma once

#include <span>

#include "stage-core/value/prop_def.h"

namespace stage {

enum class EffectCategory : uint8_t {
    Blur,
    Light,
    Color,
    Distort,
    Generate,
    Stylize,
    Glass,
    Transition,
    Keying,
    Custom
};

struct EffectSetting {
    std::string_view name;  // of a parameter
    PropValue value;
};
using EffectSettings = std::vector<EffectSetting>;  // laid over the defaults

struct EffectPreset {
    std::string_view name;
    EffectSettings settings;
    // On what the preset is shown: a number for the picture, one for what lies behind it, and the moment.
    uint8_t subject = 0;
    uint8_t backdrop = 255;  // 255: nothing
    uint64_t frame = 0;
    double time = 0;
};

struct EffectDef {
    std::string_view kind;
    EffectCategory category = EffectCategory::Custom;
    std::string_view summary;  // one Korean sentence
    std::vector<PropDef> props = {};
    bool reads_backdrop = false;    // needs the picture behind the layer
    bool varies_with_time = false;  // moves without keys
    std::vector<EffectPreset> presets = {};
    std::vector<EffectSettings> neutral_settings = {};  // each of them leaves the layer as it is
};

// The effects of the catalogue in byte order, then the materials.
std::span<const EffectDef> all_effect_defs();
std::span<const EffectDef> catalogue_effect_defs();
std::span<const EffectDef> material_defs();

const EffectDef* find_effect_def(std::string_view kind);

// The names of the formulas by which effects blend two colours; shaders know them by their places here.
extern const std::span<const std::string_view> design_blend_names;
// 0, which is normal, for a name that isn't listed.
uint32_t design_blend_index(std::string_view name);

}  // namespace stage
