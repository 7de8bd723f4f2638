// Finds the layers in which two versions of a document differ. The time depends on how much has changed:
// blocks of layers that both versions share are skipped.
#pragma once

#include "stage-doc/check/name_table.h"
#include "stage-doc/records/records.h"

namespace stage {

struct PlacedLayer {
    const LayerPtr* layer = nullptr;
    const DocArtboard* artboard = nullptr;
    size_t position = 0;  // on the artboard
};

struct LayerChanges {
    // In the order of the document. Layers that only moved within their artboard are in neither list.
    std::vector<PlacedLayer> before, after;
    // Artboards of the later version on which the remaining layers have a different order.
    std::vector<const DocArtboard*> reordered;
};
// Valid as long as neither project changes. IDs must be unique within each.
LayerChanges find_layer_changes(const Project& before, const Project& after);

// Replaces layers in the project. The replacements must be in the project's order.
struct LayerReplacement {
    size_t artboard = 0, position = 0;
    LayerPtr layer;
};
void replace_layers(Project& project, std::vector<LayerReplacement> replacements);

// Finds layers by ID in one of its lists.
class LayersById {
  public:
    explicit LayersById(std::span<const PlacedLayer> layers) : layers_(layers), numbers_(layers.size()) {
        for (size_t i = 0; i < layers.size(); ++i) numbers_.put((*layers[i].layer)->id, uint32_t(i));
    }
    std::span<const PlacedLayer> all() const { return layers_; }
    const PlacedLayer* find(std::string_view id) const {
        auto number = numbers_.find(id);
        return number ? &layers_[*number] : nullptr;
    }

  private:
    std::span<const PlacedLayer> layers_;
    NameTable numbers_;
};

}  // namespace stage
