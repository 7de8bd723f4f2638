// Finds objects by ID.
#pragma once

#include <span>

#include "stage-doc/records/records.h"

namespace stage {

// Where a part is, in the version of the document in which it was found.
struct PartLocation {
    std::vector<size_t> path;  // index in the list, then in the children of each part on the way down
    size_t artboard = 0;
    size_t layer = 0;
    PartList list = PartList::Effects;
    bool operator==(const PartLocation&) const = default;
};

// The first object with that ID in the order of the document, or nullptr or nothing if there is none.
const DocMedia* find_doc_media(std::span<const DocMedia> media, std::string_view id);
const DocArtboard* find_doc_artboard(std::span<const DocArtboard> artboards, std::string_view id);
const DocLayer* find_doc_layer(std::span<const DocArtboard> artboards, std::string_view id);
std::optional<PartLocation> locate_part(std::span<const DocArtboard> artboards, std::string_view id);
const Part* find_part(std::span<const DocArtboard> artboards, std::string_view id);

// Appends the indexes that lead down to the part. Returns false and appends nothing if there is no such part.
bool find_part_path(std::span<const Part> parts, std::string_view id, std::vector<size_t>& path);

// The list that contains a part: the layer's own list or the children of its parent.
const std::vector<Part>& part_siblings(const DocLayer& layer, const PartLocation& location);
std::vector<Part>& part_siblings(DocLayer& layer, const PartLocation& location);

// Returns nothing if the part is directly in the layer's list.
std::optional<PartLocation> parent_part_location(PartLocation location);

}  // namespace stage
