/*
 * Compares two states of a project and returns a flat list of changes, where a change is a field
 * name, an operation and, unless it concerns the project itself, the id of the object it belongs
 * to. Objects are matched by id instead of position, so moving one is reported as a move and not
 * as a removal plus a creation. Plain members are compared through the schema tables, while nested
 * lists, maps and orders have passes of their own. The passes append to one shared vector, so the
 * order in which diff_documents calls them is the order of the result.
 */
#include "stage-doc/session/changes.h"

#include <map>

#include "base/message.h"
#include "stage-doc/check/name_table.h"
#include "stage-doc/edit/layer_changes.h"
#include "stage-doc/records/parts.h"
#include "stage-doc/records/schema.h"

namespace stage {
namespace {

using Changes = std::vector<DocChange>;
using Target = std::optional<std::string_view>;

// Leaving out the target marks a change of the project as a whole, such as its width or the order
// of its scenes.
void add(Changes& changes, std::string field, Target target = {}, ChangeOp op = ChangeOp::Updated) {
    changes.push_back({std::move(field), std::nullopt, op});
    if (target) changes.back().target = *target;
}

// ---- Records with members

// The members whose change is reported by name alone: those in `first` in that order, then all others except
// those in `apart`, which have reports of their own.
struct Fields {
    const JsonRecord& record;
    std::vector<std::string_view> first, apart;

    // The result points into record.members, so that list has to outlive it and stay unchanged.
    // Names in `first` must exist in the record, because the search result is dereferenced without
    // a test.
    std::vector<const JsonMember*> list() const {
        auto is_in = [](const auto& names, std::string_view name) {
            return std::ranges::find(names, name) != names.end();
        };
        std::vector<const JsonMember*> members;
        for (std::string_view name : first) {
            members.push_back(&*std::ranges::find(record.members, name, &JsonMember::name));
        }
        for (const JsonMember& member : record.members) {
            // A member named in neither list is still reported, so a new schema member is covered
            // without an edit here. One that gets its own pass must be added to `apart`, or it
            // would be reported twice.
            if (!is_in(first, member.name) && !is_in(apart, member.name)) members.push_back(&member);
        }
        return members;
    }
};

// Has no usable default: Fields holds a reference, so calling add_fields for a record type without
// a specialization fails to compile.
template <class Record>
const Fields fields_of;
template <>
const Fields fields_of<Project> = {
    project_record,
    {"format", "width", "height", "fps", "background", "annotations", "soundtrack", "overlay", "camera"},
    {"fonts", "media", "scenes", "artboards"}};
template <>
const Fields fields_of<DocMedia> = {media_record, {}, {"id"}};
template <>
const Fields fields_of<DocScene> = {scene_record, {"name", "range", "artboard"}, {"id"}};
template <>
const Fields fields_of<DocArtboard> = {artboard_record, {}, {"id", "layers"}};
// Of the members set apart, `id` is the key used for matching, `parts` is handled by diff_parts
// and the rest by add_layer.
template <>
const Fields fields_of<DocLayer> = {
    layer_record,
    {"name", "kind", "range", "parent", "locked", "visible", "blend", "clips", "adjustment", "transform_3d",
     "cloud", "motion_links", "meta", "isolate", "continuous_raster"},
    {"id", "props", "channels", "char_channels", "text_styles", "parts"}};
template <>
const Fields fields_of<Part> = {part_record, {"kind", "name"}, {"id", "props", "channels", "children"}};

template <class Record>
void add_fields(Changes& changes, Target target, const Record& before, const Record& after) {
    // Built once per record type, on the first call, and reused for later comparisons.
    static const std::vector<const JsonMember*> members = fields_of<Record>.list();
    for (const JsonMember* member : members) {
        if (!member->same(&before, &after)) add(changes, std::string(member->name), target);
    }
}

// ---- Lists of records

// Tells whether the names that are in both lists have a different order. Names are unique within a list.
bool is_reordered(std::span<const std::string_view> before, std::span<const std::string_view> after) {
    if (std::ranges::equal(before, after)) return false;
    // Keeps the names that `others` also has, in the order of `names`. With before = a b c and
    // after = c a d, the two calls give a c and c a, so the order changed. With after = a c d both
    // give a c, so adding or removing names alone does not count.
    auto common = [](std::span<const std::string_view> names, std::span<const std::string_view> others) {
        NameTable known(others.size());
        for (std::string_view name : others) known.put(name);
        std::vector<std::string_view> out;
        std::ranges::copy_if(names, std::back_inserter(out), [&](auto name) { return known.contains(name); });
        return out;
    };
    return common(before, after) != common(after, before);
}

// The views point into the records, which must stay alive and unmoved while the result is used.
template <class Record>
std::vector<std::string_view> names_of(const std::vector<Record>& records, std::string Record::*name) {
    std::vector<std::string_view> names;
    for (const Record& record : records) names.push_back(record.*name);
    return names;
}

// Reports removed records first, then updated and created ones. `same_object(before, after)` is called for
// each one that stayed.
template <class Record>
void add_records(Changes& changes, std::string_view object, const std::vector<Record>& before,
                 const std::vector<Record>& after, auto&& same_object) {
    NameTable old_numbers = numbers_by_id(before), new_numbers = numbers_by_id(after);
    for (const Record& record : before) {
        if (!new_numbers.contains(record.id)) add(changes, std::string(object), record.id, ChangeOp::Removed);
    }
    for (const Record& record : after) {
        // The number found is the position in `before`, which may differ from the position in
        // `after`.
        if (auto old = old_numbers.find(record.id)) {
            add_fields(changes, record.id, before[*old], record);
            same_object(record);
        } else {
            add(changes, std::string(object), record.id, ChangeOp::Created);
        }
    }
}

// Fonts are matched by family, as they are looked up by that name here and not by an id. The maps
// are sorted, so removals come out by family name, followed by additions and path changes by
// family name.
void add_fonts(Changes& changes, const std::vector<DocFont>& before, const std::vector<DocFont>& after) {
    if (before == after) return;
    std::map<std::string_view, std::string_view> olds, news;
    for (const DocFont& font : before) olds[font.family] = font.path;
    for (const DocFont& font : after) news[font.family] = font.path;
    auto field = [](std::string_view family) { return fill("fonts.{}", family); };
    for (auto [family, path] : olds) {
        if (!news.contains(family)) add(changes, field(family), {}, ChangeOp::Removed);
    }
    for (auto [family, path] : news) {
        auto old = olds.find(family);
        if (old == olds.end()) {
            add(changes, field(family), {}, ChangeOp::Created);
        } else if (old->second != path) {
            add(changes, field(family));
        }
    }
    if (is_reordered(names_of(before, &DocFont::family), names_of(after, &DocFont::family))) {
        add(changes, "fonts");
    }
}

void add_media(Changes& changes, const std::vector<DocMedia>& before, const std::vector<DocMedia>& after) {
    if (before == after) return;
    add_records(changes, "media", before, after, [](auto&) {});
    // The order is reported without a target, which tells it apart from a "media" entry for one
    // created or removed record.
    if (is_reordered(names_of(before, &DocMedia::id), names_of(after, &DocMedia::id))) add(changes, "media");
}

void add_scenes(Changes& changes, const std::vector<DocScene>& before, const std::vector<DocScene>& after) {
    if (before == after) return;
    add_records(changes, "scene", before, after, [](auto&) {});
    if (is_reordered(names_of(before, &DocScene::id), names_of(after, &DocScene::id))) add(changes, "scenes");
}

void add_artboards(Changes& changes, const std::vector<DocArtboard>& before,
                   const std::vector<DocArtboard>& after, const LayerChanges& layers) {
    if (is_reordered(names_of(before, &DocArtboard::id), names_of(after, &DocArtboard::id))) {
        add(changes, "artboards");
    }
    add_records(changes, "artboard", before, after, [&](const auto& artboard) {
        // Compares addresses, not ids. `after` must therefore be the very list that
        // find_layer_changes saw, and the record must arrive here by reference; a copy would match
        // nothing.
        bool reordered = std::ranges::find(layers.reordered, &artboard) != layers.reordered.end();
        if (reordered) add(changes, "layers", artboard.id);
    });
}

// ---- Properties

// Reports the names of all entries that differ, in order.
template <class Map>
void add_entries(Changes& changes, std::string_view pattern, std::string_view target, const Map& before,
                 const Map& after) {
    // Walks two maps sorted by key in step. For before {a:1, c:3} and after {a:2, b:5} it reports
    // a because the values differ, then b because it sorts before c, then c once `after` has run
    // out. Entries that were added or removed are also reported as Updated.
    auto old = before.begin(), now = after.begin();
    while (old != before.end() || now != after.end()) {
        // The end tests come first so that neither iterator is dereferenced past its map.
        if (now == after.end() || (old != before.end() && old->first < now->first)) {
            add(changes, fill(pattern, (old++)->first), target);
        } else if (old == before.end() || now->first < old->first) {
            add(changes, fill(pattern, (now++)->first), target);
        } else {
            if (!(old->second == now->second)) add(changes, fill(pattern, now->first), target);
            ++old, ++now;
        }
    }
}

template <class Owner>
void diff_prop_maps(Changes& changes, const Owner& before, const Owner& after) {
    add_entries(changes, "props.{}", after.id, before.props, after.props);
    add_entries(changes, "channels.{}", after.id, before.channels, after.channels);
}

void add_char_channels(Changes& changes, const DocLayer& before, const DocLayer& after) {
    if (before.char_channels == after.char_channels) return;
    using Range = std::tuple<std::string_view, uint32_t, uint32_t>;
    auto range_of = [](const CharChannel& channel) {
        return Range(channel.prop, channel.start, channel.end);
    };
    // Slot 0 holds the keys from before and slot 1 those from after; a slot stays null if that
    // side lacks the range.
    std::map<Range, std::array<const std::vector<Key>*, 2>> keys;
    for (const CharChannel& channel : before.char_channels) keys[range_of(channel)][0] = &channel.keys;
    for (const CharChannel& channel : after.char_channels) keys[range_of(channel)][1] = &channel.keys;
    for (const auto& [range, sides] : keys) {
        // The range is part of the identity, so stretching a channel from 0..5 to 0..6 gives two
        // entries, one for the old range and one for the new.
        if (sides[0] && sides[1] && *sides[0] == *sides[1]) continue;
        auto [prop, start, end] = range;
        add(changes, fill("chars.{}[{}..{}]", prop, start, end), after.id);
    }

    // Compares the order of the ranges found on both sides, so an added or removed channel does
    // not count as a new order. The lookups below insert nothing, since the loops above have
    // already entered these ranges.
    std::vector<Range> olds, news;
    for (const CharChannel& channel : before.char_channels) {
        if (keys[range_of(channel)][1]) olds.push_back(range_of(channel));
    }
    for (const CharChannel& channel : after.char_channels) {
        if (keys[range_of(channel)][0]) news.push_back(range_of(channel));
    }
    if (olds != news) add(changes, "char_channels", after.id);
}

// ---- Layers

void add_layer(Changes& changes, const PlacedLayer& old, const PlacedLayer& now) {
    const DocLayer &before = **old.layer, &after = **now.layer;
    // The two artboards belong to different project states, so they are compared by id and not by
    // address.
    if (old.artboard->id != now.artboard->id) add(changes, "artboard", after.id);
    add_fields(changes, after.id, before, after);
    diff_prop_maps(changes, before, after);
    add_char_channels(changes, before, after);
    if (before.text_styles != after.text_styles) add(changes, "text_styles", after.id);
}

// Looks layers up by id whatever artboard they are on, so a layer that moved reaches add_layer and
// is reported there as an "artboard" change.
void diff_layer(Changes& changes, const LayersById& before, const LayersById& after) {
    for (const PlacedLayer& placed : before.all()) {
        const std::string& id = (*placed.layer)->id;
        if (!after.find(id)) add(changes, "layer", id, ChangeOp::Removed);
    }
    for (const PlacedLayer& placed : after.all()) {
        const std::string& id = (*placed.layer)->id;
        if (const PlacedLayer* old = before.find(id)) {
            add_layer(changes, *old, placed);
        } else {
            add(changes, "layer", id, ChangeOp::Created);
        }
    }
}

// ---- Parts

struct PlacedPart {
    std::string_view layer;
    PartWalkEntry entry;

    std::string_view parent() const { return entry.parent ? std::string_view(entry.parent->id) : ""; }
};

// Lists the parts of one side in walk order, with an index from part id to position. It holds
// views and pointers into the document, which must outlive it.
struct PartSide {
    std::vector<PlacedPart> parts;
    NameTable numbers;

    // Leaves out layers that are the same on the other side.
    PartSide(const LayersById& side, const LayersById& other) {
        for (const PlacedLayer& placed : side.all()) {
            const DocLayer& layer = **placed.layer;
            const PlacedLayer* same = other.find(layer.id);
            // Comparing the handles first avoids a full comparison when both sides share the
            // layer. The test gives the same answer from either side, so a skipped layer is
            // missing from both and its parts are not taken for removed or created.
            if (same && (*same->layer == *placed.layer || **same->layer == layer)) continue;
            for (const PartWalkEntry& entry : collect_layer_part_ids(layer)) {
                // Must run before the push, while the size is still the position the new entry
                // will get.
                numbers.put(entry.part->id, uint32_t(parts.size()));
                parts.push_back({layer.id, entry});
            }
        }
    }
    const PlacedPart* find(std::string_view id) const {
        auto number = numbers.find(id);
        return number ? &parts[*number] : nullptr;
    }
};

// A move can touch the layer, the list and the parent independently, so one part may yield up to
// three entries before its own members are compared.
void add_part(Changes& changes, const PlacedPart& old, const PlacedPart& now) {
    const Part &before = *old.entry.part, &after = *now.entry.part;
    if (old.layer != now.layer) add(changes, "layer", after.id);
    if (old.entry.list != now.entry.list) add(changes, "list", after.id);
    if (old.parent() != now.parent()) add(changes, "parent", after.id);
    add_fields(changes, after.id, before, after);
    diff_prop_maps(changes, before, after);
}

// Identifies a list of parts, or the children of one part.
using Siblings = std::tuple<std::string_view, PartList, std::string_view>;  // layer, list, parent

// Unlike is_reordered, this also reports groups that gained or lost a member. If a child moves
// from parent p to parent q in the same layer, both groups differ and "children" is reported for p
// and for q.
void add_sibling_orders(Changes& changes, const PartSide& before, const PartSide& after) {
    std::map<Siblings, std::array<std::vector<std::string_view>, 2>> groups;
    auto gather = [&](const PartSide& side, size_t number) {
        for (const PlacedPart& part : side.parts) {
            // Creates the group on first sight with both slots empty, so a group known to one side
            // is compared with an empty list.
            groups[{part.layer, part.entry.list, part.parent()}][number].push_back(part.entry.part->id);
        }
    };
    gather(before, 0);
    gather(after, 1);
    for (const auto& [siblings, ids] : groups) {
        if (ids[0] == ids[1]) continue;
        auto [layer, list, parent] = siblings;
        // Without a parent the group is a top-level list of the layer, so the layer becomes the
        // target.
        if (parent.empty()) {
            add(changes, fill("parts.{}", part_list_name(list)), layer);
        } else {
            add(changes, "children", parent);
        }
    }
}

void diff_parts(Changes& changes, const PartSide& before, const PartSide& after) {
    for (const PlacedPart& part : before.parts) {
        const std::string& id = part.entry.part->id;
        if (!after.find(id)) add(changes, "part", id, ChangeOp::Removed);
    }
    for (const PlacedPart& part : after.parts) {
        const std::string& id = part.entry.part->id;
        if (const PlacedPart* old = before.find(id)) {
            add_part(changes, *old, part);
        } else {
            add(changes, "part", id, ChangeOp::Created);
        }
    }
    add_sibling_orders(changes, before, after);
}

}  // namespace

std::vector<DocChange> diff_documents(const Project& before, const Project& after) {
    Changes changes;
    // Comes first because add_artboards needs the reordered artboards and the layer passes need
    // both layer sets.
    const LayerChanges layers = find_layer_changes(before, after);
    add_fields(changes, {}, before, after);
    add_fonts(changes, before.fonts, after.fonts);
    add_media(changes, before.media, after.media);
    add_scenes(changes, before.scenes, after.scenes);
    add_artboards(changes, before.artboards, after.artboards, layers);
    const LayersById old_layers(layers.before), new_layers(layers.after);
    diff_layer(changes, old_layers, new_layers);
    // Each side is built with the other as its reference, which lets it drop unchanged layers.
    // Both temporaries live until the call returns.
    diff_parts(changes, {old_layers, new_layers}, {new_layers, old_layers});
    return changes;
}

}  // namespace stage
