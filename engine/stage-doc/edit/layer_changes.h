// Which layers two versions of a document don't share. It costs what changed: blocks of layers that both hold
// aren't looked into.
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
    // In the order of the document. A layer that only moved on its artboard is in neither list.
    std::vector<PlacedLayer> before, after;
    // Artboards, of the later version, on which the layers that stayed have another order.
    std::vector<const DocArtboard*> reordered;
};
// Valid as long as both projects stay unchanged. IDs must be unique in each.
LayerChanges find_layer_changes(const Project& before, const Project& after);

// Puts layers in the places of others that stand in the project, given in its order.
struct LayerReplacement {
    size_t artboard = 0, position = 0;
    LayerPtr layer;
};
void replace_layers(Project& project, std::vector<LayerReplacement> replacements);

// Finds the layers of one of its lists by ID.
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
