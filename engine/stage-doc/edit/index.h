// Finding things by their IDs without searching the document. An index belongs to one version of a document;
// copies share their memory, and an edit changes only what it touches.
#pragma once

#include <algorithm>

#include "stage-doc/edit/labels.h"
#include "stage-doc/edit/layer_changes.h"
#include "stage-doc/records/find.h"

namespace stage {

struct IdEntry {
    IdLabel label;
    std::string owner;      // the artboard of a layer, the layer of a part
    uint32_t position = 0;  // where it stood in its list when it was noted: the search begins there
    bool operator==(const IdEntry&) const = default;
};

struct DocIndex {
    SharedMap<IdEntry> ids;       // without markers
    SharedMap<uint32_t> markers;  // the IDs of markers, which old files may share with other things
    SharedMap<uint32_t> users;    // how often layers and scenes refer to an ID
    SharedMap<uint32_t> origins;  // how many layers of an artboard have the same origin: see origin_key
};

DocIndex build_doc_index(const Project& project, const PartKindRegistry& registry);

struct IndexUpdate {
    DocIndex index;
    // Two things have one ID, two layers of an artboard one origin, or something is referred to that isn't
    // there.
    bool has_clash = false;
};
// The index of `after` from that of `before`.
IndexUpdate update_doc_index(DocIndex index, const Project& before, const Project& after,
                             const LayerChanges& changes, const PartKindRegistry& registry);
// After a change of the markers alone.
void note_markers(DocIndex& index, const Project& project);

// In the same order too.
template <class Record>
bool has_same_ids(const std::vector<Record>& a, const std::vector<Record>& b) {
    return std::ranges::equal(a, b, {}, &Record::id, &Record::id);
}

// What an ID names. Where a marker has it too, the other thing.
std::optional<IdLabel> id_label(const DocIndex& index, std::string_view id);
// Whether anything, markers included, has that ID.
bool is_id_used(const DocIndex& index, std::string_view id);
uint32_t count_users(const DocIndex& index, std::string_view id);
std::string origin_key(std::string_view artboard, const MetaOrigin& origin);

struct LayerPlace {
    size_t artboard = 0, layer = 0;
    bool operator==(const LayerPlace&) const = default;
};
// The project may have changed since the index was made: then the search may take longer, but it finds.
std::optional<LayerPlace> find_layer_place(const Project& project, const DocIndex& index,
                                           std::string_view id);
std::optional<PartLocation> find_part_place(const Project& project, const DocIndex& index,
                                            std::string_view id);
const Part& part_at(const Project& project, const PartLocation& location);

// Whether the IDs that are new in `after`, or name something else there, may do so in this session.
Result<void, EditError> note_retired_ids(const DocIndex& before, const RetiredIds& retired,
                                         const DocIndex& after);
// Adds those that are gone in `after`.
void retire_ids(RetiredIds& retired, const DocIndex& before, const DocIndex& after);

}  // namespace stage
