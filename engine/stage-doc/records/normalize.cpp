/*
 * Checks whether a layer is in canonical form, and sorts and trims it if not. The check and the
 * change use the same order and the same test for empty lists, so a normalized layer passes the
 * check.
 */
#include "stage-doc/records/normalize.h"

#include <algorithm>
#include <tuple>

namespace stage {
namespace {

auto channel_order(const CharChannel& channel) {
    return std::tuple(std::string_view(channel.prop), channel.start, channel.end);
}
bool is_empty_list(const PartLists::value_type& entry) {
    return entry.second.empty();
}

}  // namespace

bool is_normal_layer(const DocLayer& layer, bool drop_empty_part_lists) {
    return std::ranges::is_sorted(layer.char_channels, {}, channel_order) &&
           !(drop_empty_part_lists && std::ranges::any_of(layer.parts, is_empty_list));
}

void normalize_layer(DocLayer& layer, bool drop_empty_part_lists) {
    // Stable, so channels with equal prop, start and end keep their order.
    std::ranges::stable_sort(layer.char_channels, {}, channel_order);
    if (drop_empty_part_lists) std::erase_if(layer.parts, is_empty_list);
}

void normalize_doc_layers(std::vector<DocArtboard>& artboards, bool drop_empty_part_lists) {
    for (DocArtboard& artboard : artboards) {
        for (size_t i = 0; i < artboard.layers.size(); ++i) {
            if (is_normal_layer(*artboard.layers[i], drop_empty_part_lists)) continue;
            // Layers are shared and const, so a copy is changed; normal layers keep their pointer.
            auto layer = std::make_shared<DocLayer>(*artboard.layers[i]);
            normalize_layer(*layer, drop_empty_part_lists);
            artboard.layers.set(i, std::move(layer));
        }
    }
}

}  // namespace stage
