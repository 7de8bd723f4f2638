// Finds objects by ID without searching the document. An index belongs to one version of a document. Copies
// share their memory, and an edit changes only the affected entries.
#pragma once

#include <algorithm>

#include "stage-doc/edit/labels.h"
#include "stage-doc/edit/layer_changes.h"
#include "stage-doc/records/find.h"

namespace stage {

struct IdEntry {
    IdLabel label;
    std::string owner;      // the artboard for a layer, the layer for a part
    uint32_t position = 0;  // its position in its list when last noted, where the search begins
    bool operator==(const IdEntry&) const = default;
};

struct DocIndex {
    SharedMap<IdEntry> ids;       // except markers
    SharedMap<uint32_t> markers;  // IDs of markers; in old files, other objects may have the same ones
    SharedMap<uint32_t> users;    // how often layers and scenes refer to an ID
    SharedMap<uint32_t> origins;  // how many layers of an artboard have the same origin: see origin_key
};

DocIndex build_doc_index(const Project& project, const PartKindRegistry& registry);

struct IndexUpdate {
    DocIndex index;
    // Two objects share an ID, two layers of an artboard share an origin, or there is a reference to
    // something that doesn't exist.
    bool has_clash = false;
};
// Turns the index of `before` into that of `after`.
IndexUpdate update_doc_index(DocIndex index, const Project& before, const Project& after,
                             const LayerChanges& changes, const PartKindRegistry& registry);
// Call this if only the markers have changed.
void note_markers(DocIndex& index, const Project& project);

// Also compares the order.
template <class Record>
bool has_same_ids(const std::vector<Record>& a, const std::vector<Record>& b) {
    return std::ranges::equal(a, b, {}, &Record::id, &Record::id);
}

// What an ID refers to. If a marker and another object have it, returns the other object.
std::optional<IdLabel> id_label(const DocIndex& index, std::string_view id);
// Whether anything has that ID, including markers.
bool is_id_used(const DocIndex& index, std::string_view id);
uint32_t count_users(const DocIndex& index, std::string_view id);
std::string origin_key(std::string_view artboard, const MetaOrigin& origin);

struct LayerPlace {
    size_t artboard = 0, layer = 0;
    bool operator==(const LayerPlace&) const = default;
};
// Works even if the project has changed since the index was made, but then the search may take longer.
std::optional<LayerPlace> find_layer_place(const Project& project, const DocIndex& index,
                                           std::string_view id);
std::optional<PartLocation> find_part_place(const Project& project, const DocIndex& index,
                                            std::string_view id);
const Part& part_at(const Project& project, const PartLocation& location);

// Checks that every ID in `after` that is new or refers to something else may do so in this session.
Result<void, EditError> note_retired_ids(const DocIndex& before, const RetiredIds& retired,
                                         const DocIndex& after);
// Adds the IDs that no longer exist in `after`.
void retire_ids(RetiredIds& retired, const DocIndex& before, const DocIndex& after);

}  // namespace stage
