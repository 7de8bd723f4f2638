// The effects for layers: their parameters and presets, and the settings with which they change nothing.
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
using EffectSettings = std::vector<EffectSetting>;  // all other parameters have their defaults

struct EffectPreset {
    std::string_view name;
    EffectSettings settings;
    // An example of the preset: numbers of a sample picture and of the one behind it, and the moment.
    uint8_t subject = 0;
    uint8_t backdrop = 255;  // 255: nothing
    uint64_t frame = 0;
    double time = 0;
};

struct EffectDef {
    std::string_view kind;
    EffectCategory category = EffectCategory::Custom;
    std::string_view summary;  // one sentence in Korean
    std::vector<PropDef> props = {};
    bool reads_backdrop = false;    // needs the picture behind the layer
    bool varies_with_time = false;  // moves even without keys
    std::vector<EffectPreset> presets = {};
    std::vector<EffectSettings> neutral_settings = {};  // with any of these, the layer stays unchanged
};

// The effects of the catalogue in byte order, followed by the materials.
std::span<const EffectDef> all_effect_defs();
std::span<const EffectDef> catalogue_effect_defs();
std::span<const EffectDef> material_defs();

const EffectDef* find_effect_def(std::string_view kind);

// The names of the formulas with which effects blend two colours. Shaders use their positions in this list.
extern const std::span<const std::string_view> design_blend_names;
// Returns 0, which is "normal", for names that aren't in the list.
uint32_t design_blend_index(std::string_view name);

}  // namespace stage
