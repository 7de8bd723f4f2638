/*
 * Compares a new version of a document with the one before it, puts the old layer objects back
 * wherever the content is equal, and adds up the memory that remains the new version's own. The
 * size_of overloads build on each other, from strings and values through keys and property maps to
 * whole layers. Each adds what lies outside the object itself, because the caller has already
 * counted the object with sizeof. The sums are estimates, which leave out the overhead of the
 * containers.
 */
#include "stage-doc/session/snapshot.h"

#include "base/match.h"
#include "stage-doc/edit/layer_changes.h"
#include "stage-doc/records/parts.h"

namespace stage {
namespace {

// A short string lives inside the string object, whose capacity is then that of an empty string.
// Such text counts as 0, since sizeof of its owner covers it.
uint64_t size_of(const std::string& text) {
    return text.capacity() > std::string().capacity() ? text.capacity() : 0;
}
uint64_t size_of(const PropValue& value) {
    return match(
        value, [](const std::string& text) { return size_of(text); },
        [](const PathValue& path) { return path.points.size() * sizeof(PathPoint); },
        [](const GradientValue& gradient) { return gradient.stops.size() * sizeof(GradientStop); },
        [](const auto&) -> uint64_t { return 0; });
}
uint64_t size_of(std::span<const Key> keys) {
    uint64_t size = keys.size_bytes();
    for (const Key& key : keys) size += size_of(key.value);
    return size;
}
uint64_t size_of(const PropMap& props, const ChannelMap& channels) {
    uint64_t size =
        props.size() * sizeof(PropMap::value_type) + channels.size() * sizeof(ChannelMap::value_type);
    for (const auto& [name, value] : props) size += size_of(name) + size_of(value);
    for (const auto& [name, channel] : channels) size += size_of(name) + size_of(channel.keys);
    return size;
}

uint64_t size_of(const DocLayer& layer) {
    uint64_t size = sizeof(DocLayer) + size_of(layer.name) + size_of(layer.props, layer.channels);
    for (const CharChannel& channel : layer.char_channels) size += sizeof(channel) + size_of(channel.keys);
    for (const TextStyleRange& style : layer.text_styles) size += sizeof(style) + size_of(style.props, {});
    for (const PartWalkEntry& entry : collect_layer_part_ids(layer)) {
        size += sizeof(Part) + size_of(entry.part->props, entry.part->channels);
    }
    if (layer.cloud) {
        size += layer.cloud->points.size() * sizeof(CloudPoint);
        for (const CloudLine& line : layer.cloud->lines)
            size += sizeof(line) + line.vertices.size() * sizeof(Vec3);
    }
    // Two string objects, the name and the text, plus their characters.
    for (const auto& [name, text] : layer.meta.data) size += 2 * sizeof(text) + name.size() + text.size();
    return size;
}

// Counts everything but the layers, since each version has its own copy of it.
uint64_t size_of_head(const Project& project) {
    uint64_t size = sizeof(Project) + project.fonts.size() * sizeof(DocFont) +
                    project.media.size() * sizeof(DocMedia) + project.scenes.size() * sizeof(DocScene) +
                    project.artboards.size() * sizeof(DocArtboard);
    for (const Marker& marker : project.annotations.markers) {
        size += sizeof(marker) + size_of(marker.label) + size_of(marker.notes) + size_of(marker.keywords);
    }
    return size + project.annotations.tags.size() * sizeof(Tag);
}

}  // namespace

uint64_t build_doc_snapshot(Project& next, const Project& previous) {
    std::vector<LayerReplacement> shared;
    uint64_t size = size_of_head(next);
    const LayerChanges changes = find_layer_changes(previous, next);
    const LayersById before(changes.before);
    for (const PlacedLayer& placed : changes.after) {
        const DocLayer& layer = **placed.layer;
        const PlacedLayer* old = before.find(layer.id);
        // Compares contents, so a layer that was rewritten without a real change is shared again
        // and costs nothing.
        if (old && **old->layer == layer) {
            // The subtraction gives the artboard's index, which requires that placed.artboard
            // points into next.artboards.
            shared.push_back({size_t(placed.artboard - next.artboards.data()), placed.position, *old->layer});
        } else {
            size += size_of(layer);
        }
    }
    // Waits until the loop is done, since `changes` refers to places inside `next` that this call
    // overwrites.
    replace_layers(next, std::move(shared));
    return size;
}

}  // namespace stage
