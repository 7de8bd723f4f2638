/*
 * Compares two versions of a project by the pointers to their layers, not by the layers' contents.
 * Artboards are paired by ID; for each pair, the differing stretches of the shared lists are
 * trimmed, checked for a new order, and cleared of layers that merely moved. The results point
 * into both projects. Replacing layers is a separate step that writes them back, grouped by
 * artboard.
 */
#include "stage-doc/edit/layer_changes.h"

#include <unordered_set>

#include "stage-doc/check/name_table.h"

namespace stage {
namespace {

// Stores the address of the pointer inside the artboard's list, not a copy of it, so the list must
// stay unchanged while the result is used.
void add_layers(std::vector<PlacedLayer>& out, const DocArtboard& artboard, size_t begin, size_t end) {
    auto at = artboard.layers.begin() + ptrdiff_t(begin);
    for (size_t i = begin; i < end; ++i, ++at) out.push_back({&*at, &artboard, i});
}

// Changing one layer copies its whole block, so most layers in it are still the same.
ListDifference without_same_ends(ListDifference part, const SharedList<LayerPtr>& before,
                                 const SharedList<LayerPtr>& after) {
    // These names refer to the members of `part`, so moving them changes what is returned.
    auto& [old_begin, old_end, new_begin, new_end] = part;
    auto old_at = before.begin() + ptrdiff_t(old_begin), new_at = after.begin() + ptrdiff_t(new_begin);
    // If A B C D became A X C D, this loop moves both beginnings to 1 and the next one moves both
    // ends to 2, leaving B against X.
    for (; old_begin < old_end && new_begin < new_end && *old_at == *new_at; ++old_at, ++new_at) {
        ++old_begin, ++new_begin;
    }
    while (old_begin < old_end && new_begin < new_end && before[old_end - 1] == after[new_end - 1]) {
        --old_end, --new_end;
    }
    return part;
}

// The IDs on one side that the other side has too.
std::vector<std::string_view> common_ids(std::span<const PlacedLayer> layers, const NameTable& others) {
    std::vector<std::string_view> out;
    for (const PlacedLayer& placed : layers) {
        if (others.contains((*placed.layer)->id)) out.push_back((*placed.layer)->id);
    }
    return out;
}

void add_changes(LayerChanges& changes, const DocArtboard& before, const DocArtboard& after) {
    std::vector<ListDifference> parts = SharedList<LayerPtr>::differences(before.layers, after.layers);
    std::vector<PlacedLayer> olds, news;
    for (ListDifference& part : parts) {
        // Written back into `parts`, because the loop over them below takes its counts from the
        // trimmed ranges.
        part = without_same_ends(part, before.layers, after.layers);
        add_layers(olds, before, part.old_begin, part.old_end);
        add_layers(news, after, part.new_begin, part.new_end);
    }
    if (olds.empty() && news.empty()) return;

    // Everything between two parts is shared, so a new order of layers shows up within the parts.
    NameTable old_ids(olds.size()), new_ids(news.size());
    for (const PlacedLayer& placed : olds) old_ids.put((*placed.layer)->id);
    for (const PlacedLayer& placed : news) new_ids.put((*placed.layer)->id);
    size_t old_at = 0, new_at = 0;
    for (const ListDifference& part : parts) {
        size_t old_count = part.old_end - part.old_begin, new_count = part.new_end - part.new_begin;
        // Added and removed layers are left out, so they don't count as a new order. The ID tables
        // cover all parts, so a layer that went from one part to another makes the two lists
        // differ.
        if (common_ids(std::span(olds).subspan(old_at, old_count), new_ids) !=
            common_ids(std::span(news).subspan(new_at, new_count), old_ids)) {
            changes.reordered.push_back(&after);
            break;
        }
        old_at += old_count;
        new_at += new_count;
    }

    // A layer with the same pointer on both sides has only moved. One that was also edited has a
    // new pointer and stays in both lists.
    std::unordered_set<const DocLayer*> old_layers, same;
    for (const PlacedLayer& placed : olds) old_layers.insert(placed.layer->get());
    for (const PlacedLayer& placed : news) {
        if (old_layers.contains(placed.layer->get())) same.insert(placed.layer->get());
    }
    auto add = [&](std::vector<PlacedLayer>& out, std::span<const PlacedLayer> layers) {
        for (const PlacedLayer& placed : layers) {
            if (!same.contains(placed.layer->get())) out.push_back(placed);
        }
    };
    add(changes.before, olds);
    add(changes.after, news);
}

}  // namespace

LayerChanges find_layer_changes(const Project& before, const Project& after) {
    LayerChanges changes;
    const NameTable old_numbers = numbers_by_id(before.artboards),
                    new_numbers = numbers_by_id(after.artboards);

    // Layers of removed artboards come first, then the others in the order of the later version. The earlier
    // lists are met in another order, so they are sorted at the end.
    for (const DocArtboard& artboard : after.artboards) {
        // Each pair is compared on its own, so a layer that went to another artboard is listed
        // both before and after.
        if (auto old = old_numbers.find(artboard.id)) {
            add_changes(changes, before.artboards[*old], artboard);
        } else {
            add_layers(changes.after, artboard, 0, artboard.layers.size());
        }
    }
    for (const DocArtboard& artboard : before.artboards) {
        if (!new_numbers.contains(artboard.id)) {
            add_layers(changes.before, artboard, 0, artboard.layers.size());
        }
    }
    // Sorting by address gives the document's order only while the artboards lie in one array. The
    // sort must be stable to keep the layers of each artboard in order.
    std::ranges::stable_sort(changes.before, {}, &PlacedLayer::artboard);
    return changes;
}

void replace_layers(Project& project, std::vector<LayerReplacement> replacements) {
    // The inner loop advances `at` past all neighbouring replacements for one artboard, so that
    // its list is set once for the whole group.
    for (auto at = replacements.begin(); at != replacements.end();) {
        std::vector<std::pair<size_t, LayerPtr>> layers;
        const size_t artboard = at->artboard;
        for (; at != replacements.end() && at->artboard == artboard; ++at) {
            layers.emplace_back(at->position, std::move(at->layer));
        }
        project.artboards[artboard].layers.set(std::move(layers));
    }
}

}  // namespace stage
