// Everything that a layer's drawing depends on, except for the values that are sampled for each frame.
#pragma once

#include "stage-doc/records/records.h"

namespace stage {

// Characters of a text that have their own animation.
struct AnimatedChars {
    std::string prop;
    uint32_t start = 0, end = 0;
    bool operator==(const AnimatedChars&) const = default;
};

// Leaves out the properties that all layers have, since they only move and fade the drawing.
struct LayerContentKey {
    LayerKind kind;
    PropMap props = {};
    std::vector<std::string> animated = {};
    std::vector<AnimatedChars> animated_chars = {};
    std::vector<TextStyleRange> text_styles = {};
    bool operator==(const LayerContentKey&) const = default;
};
LayerContentKey collect_part_props(const DocLayer& layer);

}  // namespace stage
