// Names used in documents, commands and messages, each list in the order of its type.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

namespace stage {

// The values serve as indexes into the names below, so a type added here needs its name at the
// same place there. Too many names don't compile, but one too few leaves an empty name at the end.
enum class LayerType : uint8_t { Shape, Solid, Cloud, Text, Media, Group, Artboard };
inline constexpr std::array<std::string_view, 7> layer_type_names = {"shape", "solid", "cloud",   "text",
                                                                     "media", "group", "artboard"};
// The order in which messages list them, and in which they are numbered elsewhere.
inline constexpr std::array<LayerType, 7> listed_layer_types = {
    LayerType::Shape,    LayerType::Text,  LayerType::Media, LayerType::Group,
    LayerType::Artboard, LayerType::Solid, LayerType::Cloud};

enum class ShapeKind : uint8_t { Rect, Ellipse };
inline constexpr std::array<std::string_view, 2> shape_kind_names = {"rect", "ellipse"};

// Both the order and the number of names must follow this type, since part_list_name indexes the
// array directly.
enum class PartList : uint8_t { Effects, Shapes, Masks, Animators, Modifiers };
inline constexpr std::array<std::string_view, 5> part_list_names = {"effects", "shapes", "masks", "animators",
                                                                    "modifiers"};

// A mode inserted in the middle renumbers all those after it, so its name must be inserted at the
// same position. Multiply is 1 and finds "multiply" at index 1; LinearDodgeClamped is 40, the last
// of 41.
enum class BlendMode : uint8_t {
    Normal,
    Multiply,
    Screen,
    Overlay,
    Add,
    Dissolve,
    Darken,
    ColorBurn,
    LinearBurn,
    DarkerColor,
    Lighten,
    ColorDodge,
    LinearDodge,
    LighterColor,
    SoftLight,
    HardLight,
    LinearLight,
    VividLight,
    PinLight,
    HardMix,
    Difference,
    Exclusion,
    Subtract,
    Divide,
    Hue,
    Saturation,
    Color,
    Luminosity,
    StencilAlpha,
    StencilLuma,
    SilhouetteAlpha,
    SilhouetteLuma,
    AlphaAdd,
    DancingDissolve,
    ClassicColorBurn,
    ClassicColorDodge,
    ClassicDifference,
    LuminescentPremul,
    SoftLightW3c,
    SoftLightFigma,
    LinearDodgeClamped,
};
// Names are compared exactly when they are looked up, so changing the spelling of one means the
// old spelling is no longer found.
inline constexpr std::array<std::string_view, 41> blend_mode_names = {
    "normal",
    "multiply",
    "screen",
    "overlay",
    "add",
    "dissolve",
    "darken",
    "color_burn",
    "linear_burn",
    "darker_color",
    "lighten",
    "color_dodge",
    "linear_dodge",
    "lighter_color",
    "soft_light",
    "hard_light",
    "linear_light",
    "vivid_light",
    "pin_light",
    "hard_mix",
    "difference",
    "exclusion",
    "subtract",
    "divide",
    "hue",
    "saturation",
    "color",
    "luminosity",
    "stencil_alpha",
    "stencil_luma",
    "silhouette_alpha",
    "silhouette_luma",
    "alpha_add",
    "dancing_dissolve",
    "classic_color_burn",
    "classic_color_dodge",
    "classic_difference",
    "luminescent_premul",
    "soft_light_w3c",
    "soft_light_figma",
    "linear_dodge_clamped",
};

// The values of a picture that decide how much of another one is visible.
enum class MatteMode : uint8_t { Alpha, AlphaInverted, Luma, LumaInverted };
inline constexpr std::array<std::string_view, 4> matte_mode_names = {"alpha", "alpha_inverted", "luma",
                                                                     "luma_inverted"};

// Stencils cut what is below them, even where they show nothing themselves.
constexpr bool is_stencil(BlendMode mode) {
    // The two silhouette modes don't count as stencils here.
    return mode == BlendMode::StencilAlpha || mode == BlendMode::StencilLuma;
}

// The index isn't checked, so the value must be one of the enumerators. A number from outside has
// to be compared with the size of the list before it is cast to the type.
constexpr std::string_view layer_type_name(LayerType type) {
    return layer_type_names[size_t(type)];
}
constexpr std::string_view part_list_name(PartList list) {
    return part_list_names[size_t(list)];
}
// The result refers to a string literal, so it stays valid for the whole run of the program.
constexpr std::string_view blend_mode_name(BlendMode mode) {
    return blend_mode_names[size_t(mode)];
}

// Example: find_name<BlendMode>(blend_mode_names, "normal").
template <class Enum>
constexpr std::optional<Enum> find_name(std::span<const std::string_view> names, std::string_view name) {
    // The position in the list becomes the value: "screen" is at index 2, which is
    // BlendMode::Screen. Nothing ties the list to the type, so passing the names of another type
    // compiles and yields a wrong value. Upper and lower case differ, and an unknown name gives
    // nullopt.
    auto at = std::ranges::find(names, name);
    return at == names.end() ? std::nullopt : std::optional(Enum(at - names.begin()));
}

}  // namespace stage
