// The effects for layers: their parameters and presets, and the settings with which they change nothing.
#pragma once

#include <span>

#include "stage-core/value/prop_def.h"

namespace stage {

// The effects' groups in the library, whose names are in registry.cpp.
enum class EffectCategory : uint8_t { Blur, Light, Color, Waves, Material, Other };

struct EffectSetting {
    std::string_view name;  // of a parameter
    PropValue value;
};
using EffectSettings = std::vector<EffectSetting>;  // all other parameters have their defaults

// The kinds of pictures that presets are made for.
enum class PresetSample : uint8_t { Logo = 0, Photo = 1, Stripes = 2, Panel = 4, Glyph = 5, Nothing = 255 };

struct EffectPreset {
    std::string_view name;
    EffectSettings settings;
    // With this layer, this picture behind it, and at this moment the preset shows what it does.
    PresetSample subject = PresetSample::Logo;
    PresetSample backdrop = PresetSample::Nothing;
    uint64_t frame = 0;
    double time = 0;
};

struct EffectDef {
    std::string_view kind;
    EffectCategory category = EffectCategory::Other;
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
