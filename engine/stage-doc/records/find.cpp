/*
 * Searches media, artboards, layers and parts one after another by ID, without an index to keep up
 * to date. For parts the search yields a location made of positions; part_siblings walks down it
 * again to the list that holds the part, and find_part takes the element from there.
 */
#include "stage-doc/records/find.h"

#include <algorithm>

namespace stage {

const DocMedia* find_doc_media(std::span<const DocMedia> media, std::string_view id) {
    auto at = std::ranges::find(media, id, &DocMedia::id);
    return at == media.end() ? nullptr : &*at;
}
const DocArtboard* find_doc_artboard(std::span<const DocArtboard> artboards, std::string_view id) {
    auto at = std::ranges::find(artboards, id, &DocArtboard::id);
    return at == artboards.end() ? nullptr : &*at;
}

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
        // The index goes on before the search below it and comes off after a miss, so a failed
        // search leaves `path` as it was.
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
    return &part_siblings(*artboards[at->artboard].layers[at->layer], *at)[at->path.back()];
}

const std::vector<Part>& part_siblings(const DocLayer& layer, const PartLocation& location) {
    const std::vector<Part>* parts = &layer.parts.at(location.list);
    // The last index is the place within the list, so the walk leaves it out: {1, 0, 0} goes to
    // part 1, then to its child 0, and returns that one's children. The path must not be empty.
    for (size_t index : std::span(location.path).first(location.path.size() - 1)) {
        parts = &(*parts)[index].children;
    }
    return *parts;
}
std::vector<Part>& part_siblings(DocLayer& layer, const PartLocation& location) {
    // Casting const away is allowed here because the caller's layer isn't const.
    return const_cast<std::vector<Part>&>(part_siblings(std::as_const(layer), location));
}

std::optional<PartLocation> parent_part_location(PartLocation location) {
    if (location.path.size() < 2) return {};
    location.path.pop_back();
    return location;
}

}  // namespace stage
