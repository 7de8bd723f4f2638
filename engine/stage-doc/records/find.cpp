#include "stage-doc/records/find.h"

namespace stage {

const DocLayer* find_doc_layer(std::span<const DocArtboard> artboards, std::string_view id) {
    for (const DocArtboard& artboard : artboards) {
        for (const LayerPtr& layer : artboard.layers) {
            if (layer->id == id) return layer.get();
        }
    }
    return nullptr;
}

bool find_part_path(std::span<const Part> parts, std::string_view id, std::vector<size_t>& path) {
    for (size_t i = 0; i < parts.size(); ++i) {
        path.push_back(i);
        if (parts[i].id == id || find_part_path(parts[i].children, id, path)) return true;
        path.pop_back();
    }
    return false;
}

std::optional<PartLocation> locate_part(std::span<const DocArtboard> artboards, std::string_view id) {
    PartLocation at;
    for (at.artboard = 0; at.artboard < artboards.size(); ++at.artboard) {
        const SharedList<LayerPtr>& layers = artboards[at.artboard].layers;
        for (at.layer = 0; at.layer < layers.size(); ++at.layer) {
            for (const auto& [list, parts] : layers[at.layer]->parts) {
                at.list = list;
                if (find_part_path(parts, id, at.path)) return at;
            }
        }
    }
    return {};
}

const Part* find_part(std::span<const DocArtboard> artboards, std::string_view id) {
    std::optional<PartLocation> at = locate_part(artboards, id);
    if (!at) return nullptr;
    const std::vector<Part>* parts = &artboards[at->artboard].layers[at->layer]->parts.at(at->list);
    const Part* part = nullptr;
    for (size_t index : at->path) {
        part = &(*parts)[index];
        parts = &part->children;
    }
    return part;
}

std::optional<PartLocation> parent_part_location(PartLocation location) {
    if (location.path.size() < 2) return {};
    location.path.pop_back();
    return location;
}

}  // namespace stage
