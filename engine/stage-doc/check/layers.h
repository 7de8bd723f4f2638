// Checks everything on an artboard.
#pragma once

#include <functional>

#include "stage-core/part/node.h"
#include "stage-doc/check/issue.h"
#include "stage-doc/records/records.h"

namespace stage {

// What the rules for a layer need to know about the rest of the document.
struct LayerSurroundings {
    const PartKindRegistry& registry;
    std::span<const DocFont> fonts;
    std::function<bool(std::string_view)> is_media, is_artboard;
    std::function<bool(std::string_view)> is_layer;  // on any artboard
};

void check_document_layers(Issues& issues, const LayerSurroundings& around, const DocArtboard& artboard);

void check_artboard_size(Issues& issues, const DocArtboard& artboard);
// Checks the rules that don't involve other layers. `check_others` is called in between, where the document
// check runs those that do.
void check_layer(Issues& issues, const LayerSurroundings& around, const DocLayer& layer,
                 bool repeats_origin = false, const std::function<void()>& check_others = {});

// Checks where parts of this kind may stand. The errors are the texts to show.
Result<void, std::string> check_part_list(const PartKindDef& kind, PartList list);
Result<void, std::string> check_part_layer(const PartKindDef& kind, LayerType layer);
void check_layer_part_tree(Issues& issues, const PartKindRegistry& registry, LayerType layer, PartList list,
                           std::span<const Part> parts, uint32_t depth);
void check_cloud(Issues& issues, const DocLayer& layer);

}  // namespace stage
