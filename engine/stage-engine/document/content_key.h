// What a layer's drawing depends on, beside the values that are sampled anew for each frame.
#pragma once

#include "stage-doc/records/records.h"

namespace stage {

// Characters of a text that have a curve of their own.
struct AnimatedChars {
    std::string prop;
    uint32_t start = 0, end = 0;
    bool operator==(const AnimatedChars&) const = default;
};

// Properties that all layers have only place the drawing and fade it: they aren't here.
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
