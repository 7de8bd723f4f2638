/*
 * Keeps an index of a document: an entry for each object with an ID, the marker IDs, how often
 * each ID is referred to, and how often each origin occurs. build_doc_index makes it from scratch;
 * update_doc_index applies only the differences between two states and reports suspected clashes.
 * The place functions use the stored owners and positions as hints and search the project itself,
 * so they also work while a command has moved things. The last part compares two indexes to find
 * IDs that were given up or taken again.
 */
#include "stage-doc/edit/index.h"

#include <unordered_map>

#include "stage-doc/check/name_table.h"
#include "stage-doc/records/parts.h"

namespace stage {
namespace {

using Entries = std::vector<SharedMap<IdEntry>::Entry>;

// ---- Everything that has an ID

template <class Record>
void add_records(Entries& entries, const std::vector<Record>& records, ObjectKind kind) {
    // The position in the list is stored as a starting point for later searches. These records
    // have no owner.
    for (size_t i = 0; i < records.size(); ++i) {
        entries.push_back({records[i].id, {.label = {kind}, .owner = {}, .position = uint32_t(i)}});
    }
}

void add_layer(Entries& entries, const PlacedLayer& placed) {
    const DocLayer& layer = **placed.layer;
    entries.push_back({layer.id,
                       {.label = {ObjectKind::Layer, layer_type(layer.kind)},
                        .owner = placed.artboard->id,
                        .position = uint32_t(placed.position)}});
}

// A part with an unknown kind still gets an entry, with an empty kind name. The position stays 0
// because find_part_place searches the layer's part lists itself.
void add_parts(Entries& entries, const DocLayer& layer, const PartKindRegistry& registry) {
    for (const PartWalkEntry& found : collect_layer_part_ids(layer)) {
        const PartKindDef* kind = find_part_kind(registry, found.part->kind);
        IdLabel label = {ObjectKind::Part, {}, kind ? kind->name : std::string_view()};
        entries.push_back({found.part->id, {.label = label, .owner = layer.id, .position = 0}});
    }
}

// ---- References

using Counts = std::unordered_map<std::string, int>;

// Counts references, not referring layers: a layer that has the same layer as parent and as mask
// adds 2. A step of -1 takes an old state back out.
void count_uses(Counts& counts, const DocLayer& layer, int step) {
    if (layer.parent) counts[*layer.parent] += step;
    if (layer.mask) counts[layer.mask->layer] += step;
    for (const Clip& clip : layer.clips) counts[clip.layer] += step;
    if (auto* kind = std::get_if<layer_kind::Media>(&layer.kind)) counts[kind->media] += step;
    if (auto* kind = std::get_if<layer_kind::Artboard>(&layer.kind)) counts[kind->artboard] += step;
}
void count_uses(Counts& counts, std::span<const DocScene> scenes, int step) {
    for (const DocScene& scene : scenes) counts[scene.artboard] += step;
}
void count_origin(Counts& counts, const PlacedLayer& placed, int step) {
    const auto& origin = (*placed.layer)->meta.origin;
    if (origin) counts[origin_key(placed.artboard->id, *origin)] += step;
}

SharedMap<uint32_t> map_of(const Counts& counts) {
    std::vector<SharedMap<uint32_t>::Entry> entries;
    for (const auto& [name, count] : counts) entries.push_back({name, uint32_t(count)});
    return SharedMap<uint32_t>(std::move(entries));
}
// Applies the sums of both states. A count that drops to 0 is erased, so that contains() means
// "has a user": 2 with a change of -2 disappears, a missing name with +1 becomes 1. The old state
// must have been counted before, or the sum would fall below zero.
void add_counts(SharedMap<uint32_t>& map, const Counts& counts) {
    for (const auto& [name, change] : counts) {
        if (change == 0) continue;
        const uint32_t* before = map.get(name);
        uint32_t count = uint32_t(int(before ? *before : 0) + change);
        count > 0 ? map.set(name, count) : map.erase(name);
    }
}

// Only the names matter here; the value 1 lets markers use the same map type.
SharedMap<uint32_t> marker_map(std::span<const Marker> markers) {
    std::vector<SharedMap<uint32_t>::Entry> entries;
    for (const Marker& marker : markers) entries.push_back({marker.id, 1});
    return SharedMap<uint32_t>(std::move(entries));
}

// Removes entries that are gone and adds new ones. Returns true if an ID is used twice.
bool replace_entries(SharedMap<IdEntry>& ids, const Entries& before, Entries after) {
    bool has_clash = false;
    NameTable olds(before.size()), news(after.size());
    for (const auto& entry : before) olds.put(entry.name);
    // put returns a value if the name is already in the table, so two new entries with the same ID
    // are a clash.
    for (const auto& entry : after) has_clash |= news.put(entry.name).has_value();
    for (const auto& entry : before) {
        if (!news.contains(entry.name)) ids.erase(entry.name);
    }
    for (auto& entry : after) {
        const IdEntry* known = ids.get(entry.name);
        // An ID that is known but not among the old entries belongs to an object that this change
        // doesn't touch, so the new one collides with it.
        has_clash |= known && !olds.contains(entry.name);
        if (!known || !(*known == entry.value)) ids.set(entry.name, std::move(entry.value));
    }
    return has_clash;
}

}  // namespace

// Origin S, D, N on board-1 gives "board-1\nS\nD\nN", and a part P adds "\nP". The artboard is
// included, so the same origin may occur on two artboards. A missing part and an empty one give
// different keys, as the empty one still adds the separator.
std::string origin_key(std::string_view artboard, const MetaOrigin& origin) {
    // The members contain no control characters, so "\n" can separate them.
    std::string key(artboard);
    for (std::string_view text :
         {std::string_view(origin.source), std::string_view(origin.doc), std::string_view(origin.node)}) {
        key.append("\n").append(text);
    }
    return origin.part ? key + "\n" + *origin.part : key;
}

// Markers get a map of their own, so a marker that shares its ID with another object doesn't
// replace that object's entry.
DocIndex build_doc_index(const Project& project, const PartKindRegistry& registry) {
    Entries entries;
    Counts uses, origins;
    add_records(entries, project.media, ObjectKind::Media);
    add_records(entries, project.scenes, ObjectKind::Scene);
    add_records(entries, project.artboards, ObjectKind::Artboard);
    count_uses(uses, project.scenes, 1);
    for (const DocArtboard& artboard : project.artboards) {
        PlacedLayer placed = {nullptr, &artboard, 0};
        for (const LayerPtr& layer : artboard.layers) {
            placed.layer = &layer;
            add_layer(entries, placed);
            add_parts(entries, *layer, registry);
            count_uses(uses, *layer, 1);
            count_origin(origins, placed, 1);
            ++placed.position;
        }
    }
    return {.ids = SharedMap<IdEntry>(std::move(entries)),
            .markers = marker_map(project.annotations.markers),
            .users = map_of(uses),
            .origins = map_of(origins)};
}

// Takes the old state of whatever changed out of the index and puts the new state in. `index` must
// describe `before`, and `changes` must hold the layers that differ between the two projects.
// has_clash means that something may be wrong; it doesn't say what.
IndexUpdate update_doc_index(DocIndex index, const Project& before, const Project& after,
                             const LayerChanges& changes, const PartKindRegistry& registry) {
    Entries olds, news;
    Counts uses, origins;
    auto add_changed = [&](const auto& old_records, const auto& new_records, ObjectKind kind) {
        if (has_same_ids(old_records, new_records)) return;
        add_records(olds, old_records, kind);
        add_records(news, new_records, kind);
    };
    add_changed(before.media, after.media, ObjectKind::Media);
    add_changed(before.scenes, after.scenes, ObjectKind::Scene);
    add_changed(before.artboards, after.artboards, ObjectKind::Artboard);
    // A scene can switch to another artboard while all IDs stay the same, so this compares whole
    // scenes. Scenes that didn't change cancel out to 0.
    if (before.scenes != after.scenes) {
        count_uses(uses, before.scenes, -1);
        count_uses(uses, after.scenes, 1);
    }
    auto add_layers = [&](Entries& entries, std::span<const PlacedLayer> layers, int step) {
        for (const PlacedLayer& placed : layers) {
            add_layer(entries, placed);
            add_parts(entries, **placed.layer, registry);
            count_uses(uses, **placed.layer, step);
            count_origin(origins, placed, step);
        }
    };
    // A layer that was changed but kept its parent adds -1 and +1, so the parent's count isn't
    // touched.
    add_layers(olds, changes.before, -1);
    add_layers(news, changes.after, 1);

    IndexUpdate update;
    // The tests below read the updated maps, so IDs, users and origins must all be brought up to
    // date first.
    update.has_clash = replace_entries(index.ids, olds, std::move(news));
    add_counts(index.users, uses);
    add_counts(index.origins, origins);
    if (!has_same_ids(before.annotations.markers, after.annotations.markers)) {
        index.markers = marker_map(after.annotations.markers);
    }
    // Something new refers to an ID that doesn't exist.
    for (const auto& [id, change] : uses) update.has_clash |= change > 0 && !index.ids.contains(id);
    // The reverse case: an ID has gone, but something still refers to it.
    for (const auto& entry : olds) {
        update.has_clash |= !index.ids.contains(entry.name) && index.users.contains(entry.name);
    }
    // A layer gained an origin that another layer on the same artboard also has. After a positive
    // change the count is at least 1, so the key is always found.
    for (const auto& [key, change] : origins) update.has_clash |= change > 0 && *index.origins.get(key) > 1;
    update.index = std::move(index);
    return update;
}

// Needed when markers are removed after update_doc_index has already taken them in.
void note_markers(DocIndex& index, const Project& project) {
    index.markers = marker_map(project.annotations.markers);
}

// If a marker shares its ID with another object, the label is that of the other object.
std::optional<IdLabel> id_label(const DocIndex& index, std::string_view id) {
    if (const IdEntry* entry = index.ids.get(id)) return entry->label;
    if (index.markers.contains(id)) return IdLabel{ObjectKind::Marker};
    return std::nullopt;
}

bool is_id_used(const DocIndex& index, std::string_view id) {
    return index.ids.contains(id) || index.markers.contains(id);
}

// No entry means no users, since counts of 0 are never kept.
uint32_t count_users(const DocIndex& index, std::string_view id) {
    const uint32_t* count = index.users.get(id);
    return count ? *count : 0;
}

// ---- Places

namespace {

constexpr size_t nowhere = SIZE_MAX;

// Searches outward from `hint`.
template <class List, class Matches>
size_t search_around(const List& list, size_t hint, Matches&& matches) {
    // Tests the hint first and then takes turns on both sides: in a list of 5, hint 3 gives the
    // order 3, 2, 4, 1, 0. A hint past the end is cut to the size, so hint 9 starts with 4 and
    // goes down. An empty list gives nowhere.
    const size_t size = list.size();
    size_t up = std::min(hint, size), down = up;
    auto up_at = list.begin() + ptrdiff_t(up), down_at = up_at;
    while (up < size || down > 0) {
        if (up < size) {
            if (matches(*up_at)) return up;
            ++up, ++up_at;
        }
        if (down > 0) {
            --down, --down_at;
            if (matches(*down_at)) return down;
        }
    }
    return nowhere;
}

// Goes through all artboards from the front, for layers about which the index has no usable hint.
std::optional<LayerPlace> search_layer(const Project& project, std::string_view id) {
    for (size_t i = 0; i < project.artboards.size(); ++i) {
        size_t layer = search_around(project.artboards[i].layers, 0, [&](auto& at) { return at->id == id; });
        if (layer != nowhere) return LayerPlace{i, layer};
    }
    return std::nullopt;
}

}  // namespace

std::optional<LayerPlace> find_layer_place(const Project& project, const DocIndex& index,
                                           std::string_view id) {
    // The index may be older than the project, so its owner and position are only hints. If the
    // layer isn't where they point, for example because it moved to another artboard, the whole
    // project is searched.
    const IdEntry* entry = index.ids.get(id);
    if (!entry) return search_layer(project, id);
    // An ID that the index knows as something else is refused without a search.
    if (entry->label.kind != ObjectKind::Layer) return std::nullopt;
    const IdEntry* owner = index.ids.get(entry->owner);
    size_t artboard = search_around(project.artboards, owner ? owner->position : 0,
                                    [&](const DocArtboard& at) { return at.id == entry->owner; });
    if (artboard == nowhere) return search_layer(project, id);
    size_t layer = search_around(project.artboards[artboard].layers, entry->position,
                                 [&](const LayerPtr& at) { return at->id == id; });
    if (layer == nowhere) return search_layer(project, id);
    return LayerPlace{artboard, layer};
}

// Works like find_layer_place: first the lists of the layer that owned the part according to the
// index, then all artboards.
std::optional<PartLocation> find_part_place(const Project& project, const DocIndex& index,
                                            std::string_view id) {
    const IdEntry* entry = index.ids.get(id);
    if (!entry) return locate_part(project.artboards, id);
    if (entry->label.kind != ObjectKind::Part) return std::nullopt;
    if (auto place = find_layer_place(project, index, entry->owner)) {
        PartLocation at = {{}, place->artboard, place->layer, {}};
        for (const auto& [list, parts] : project.artboards[at.artboard].layers[at.layer]->parts) {
            at.list = list;
            // Fills in at.path, the positions that lead down to the part, so `at` is complete when
            // it is returned.
            if (find_part_path(parts, id, at.path)) return at;
        }
    }
    return locate_part(project.artboards, id);
}

// The last step of the path is the position among the siblings, so the path must not be empty. The
// result refers into the layer and must not be used after that layer has been replaced and
// released.
const Part& part_at(const Project& project, const PartLocation& location) {
    const DocLayer& layer = *project.artboards[location.artboard].layers[location.layer];
    return part_siblings(layer, location)[location.path.back()];
}

// ---- Retired IDs

namespace {

// Calls visit(id) for each ID whose entry is missing or different in the other index.
template <class Visit>
void visit_changed_ids(const DocIndex& index, const DocIndex& other, Visit&& visit) {
    // Visits only IDs that `index` has, so the order of the two arguments decides whether new or
    // lost IDs are found. An ID that is in both maps can be visited twice.
    index.ids.for_each_difference(other.ids, [&](const auto& entry) { visit(entry.name); });
    index.markers.for_each_difference(other.markers, [&](const auto& entry) { visit(entry.name); });
}

}  // namespace

// Checks each ID that is new in `after` or has a different entry there, and passes on what it
// meant before, if anything. The first error is kept, and later IDs can't overwrite it.
Result<void, EditError> note_retired_ids(const DocIndex& before, const RetiredIds& retired,
                                         const DocIndex& after) {
    Result<void, EditError> result;
    visit_changed_ids(after, before, [&](const std::string& id) {
        IdLabel now = *id_label(after, id);
        // A marker keeps its ID when another object that shared it is gone.
        bool is_left_over = now.kind == ObjectKind::Marker && before.markers.contains(id);
        if (result && !is_left_over) result = check_id_label(id, id_label(before, id), retired, now);
    });
    return result;
}

// Retires an ID only if neither an object nor a marker has it any more, so a layer that just moved
// keeps its ID. The last label is stored, and note_retired_ids hands it to the check when the ID
// turns up again.
void retire_ids(RetiredIds& retired, const DocIndex& before, const DocIndex& after) {
    visit_changed_ids(before, after, [&](const std::string& id) {
        if (!is_id_used(after, id)) retired.set(id, *id_label(before, id));
    });
}

}  // namespace stage
