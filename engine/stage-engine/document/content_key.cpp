/*
 * Reduces a layer to a comparable key by filtering its fixed values, its channels and its
 * character channels.
 */
#include "stage-engine/document/content_key.h"

#include "stage-kinds/layer_props.h"

namespace stage {

LayerContentKey collect_part_props(const DocLayer& layer) {
    // A group has exactly the properties that all layers have in common.
    auto is_common = [](std::string_view name) { return find_layer_prop_def(LayerType::Group, name); };
    LayerContentKey key = {.kind = layer.kind, .text_styles = layer.text_styles};
    for (const auto& [name, value] : layer.props) {
        if (!is_common(name)) key.props.insert_or_assign(name, value);
    }
    for (const auto& [name, channel] : layer.channels) {
        // Records the name but not the keys, so layers whose keyframes differ still compare equal.
        // A channel without keys counts as absent.
        if (!channel.keys.empty() && !is_common(name)) key.animated.push_back(name);
    }
    for (const CharChannel& channel : layer.char_channels) {
        if (!channel.keys.empty()) key.animated_chars.push_back({channel.prop, channel.start, channel.end});
    }
    return key;
}

}  // namespace stage
