// Finding things by their IDs, without searching the document. The index belongs to one version of a document;
// copies share their memory, and an edit changes only what it touches.
#pragma once

#include "stage-doc/edit/labels.h"
#include "stage-doc/records/find.h"

namespace stage {

struct IdEntry {
    IdLabel label;
    std::string owner;      // the artboard of a layer, the layer of a part
    uint32_t position = 0;  // where it stood in its list when it was noted: the search begins there
    uint32_t users = 0;     // how often layers and scenes refer to it
    bool operator==(const IdEntry&) const = default;
};

struct DocIndex {
    SharedMap<IdEntry> ids;         // without markers
    SharedMap<uint32_t> markers;    // how many have that ID
    SharedMap<uint32_t> origins;    // how many layers of an artboard have that origin: see origin_key
};

// Every part's kind must be in the registry.
DocIndex build_doc_index(const Project& project, const PartKindRegistry& registry);

// What an ID names. A marker gives way to another object with its ID, as old files may have it.
std::optional<IdLabel> id_label(const DocIndex& index, std::string_view id);
// Whether anything, markers included, has that ID.
bool is_id_used(const DocIndex& index, std::string_view id);
std::string origin_key(std::string_view artboard, const MetaOrigin& origin);

struct LayerPlace {
    size_t artboard = 0, layer = 0;
    bool operator==(const LayerPlace&) const = default;
};
// The project may have changed since the index was made: what it says is only where the search begins.
std::optional<LayerPlace> find_layer_place(const Project& project, const DocIndex& index, std::string_view id);
std::optional<PartLocation> find_part_place(const Project& project, const DocIndex& index,
                                            std::string_view id);

}  // namespace stage
